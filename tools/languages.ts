import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { en } from '../src/l10n/en.ts'

type Texts = Readonly<Record<string, Readonly<Record<string, unknown>>>>

/** A few texts may have come since the last translation: they show in English for a while. */
const enough = 0.95

const namesOf = (texts: Texts): string[] =>
  Object.entries(texts).flatMap(([module, set]) => Object.keys(set).map((key) => `${module}.${key}`))

/** The languages that the app's own texts are there in. All others would be a patchwork of English and their own. */
export function completeLanguages(folder: string): string[] {
  const all = namesOf(en)
  const textsOf = (code: string) => namesOf(JSON.parse(readFileSync(join(folder, `${code}.json`), 'utf8')) as Texts)
  const codes = readdirSync(folder).map((file) => file.replace('.json', ''))
  const isComplete = (code: string) => {
    const own = new Set([...textsOf(code), ...(code === 'zh_Hans' ? textsOf('zh') : [])])
    return all.filter((name) => own.has(name)).length >= all.length * enough
  }
  return ['en', ...codes.filter(isComplete)].sort()
}

const moduleName = 'virtual:complete-languages'

/** Lets the app know which languages it can offer. */
export const languages = (folder: string): Plugin => ({
  name: 'languages',
  resolveId: (id) => (id === moduleName ? `\0${id}` : undefined),
  load: (id) => (id === `\0${moduleName}` ? `export default ${JSON.stringify(completeLanguages(folder))}` : undefined),
})
