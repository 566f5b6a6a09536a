import { useValue } from '@/platform/notifier'
import { activeLanguage, textSetFor } from './languages'
import type { Module, TextName, TextSet } from './textSet'

/** The texts of a module in the language in force; the component draws again when the language changes. */
export function useTexts<M extends Module>(module: M): TextSet<M> {
  return textSetFor(module, useValue(activeLanguage))
}

/** The same outside components. Ask again for each use instead of keeping the answer: the language may change. */
export const textsOf = <M extends Module>(module: M): TextSet<M> => textSetFor(module, activeLanguage.value)

/** The text that a record names, in the language in force. */
export function textNamed(name: TextName): string {
  const [module, key] = name.split('.') as [Module, string]
  return (textsOf(module) as Readonly<Record<string, unknown>>)[key] as string
}
