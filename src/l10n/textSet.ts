import type { en } from './en'

export type Module = keyof typeof en

/** A text whose wording depends on a count: the form for the count takes the place of the value in `text`. */
export interface PluralText {
  readonly one: string
  readonly other: string
  readonly text: string
}
/** The texts of one language as data. A text that is absent shows in the language it is laid over. */
export type Texts = { readonly [M in Module]?: { readonly [key: string]: string | PluralText } }

type Roles<S> = S extends `${string}<${infer Role}>${infer Rest}` ? Role | Roles<Rest> : never
type Text<S> = S extends string
  ? [Roles<S>] extends [never]
    ? string
    : (values: Record<Roles<S>, string | number>) => string
  : (values: { count: number }) => string

/** The texts of one module, ready to show: a constant text is a string, one with values a function that takes them. */
export type TextSet<M extends Module> = { readonly [K in keyof (typeof en)[M]]: Text<(typeof en)[M][K]> }

type Plain<M extends Module> = {
  [K in keyof TextSet<M>]: TextSet<M>[K] extends string ? K : never
}[keyof TextSet<M>]
/** A text without values by its module and key, for records that are plain data: "common.glasses". */
export type TextName = { [M in Module]: `${M}.${Plain<M> & string}` }[Module]

const role = /<(\w+)>/g

// A replacing function, since a replacing text would expand a "$&" that somebody has in their name.
const fill = (text: string, values: Record<string, string | number>) =>
  text.replace(role, (_, name: string) => String(values[name]))

function readyText(text: string | PluralText): unknown {
  if (typeof text === 'string') {
    return text.search(role) < 0 ? text : (values: Record<string, string | number>) => fill(text, values)
  }
  return ({ count }: { count: number }) => {
    // Exactly 1, in every language: the one form names the digit 1, which a Russian 21 would turn into a wrong number.
    const phrase = count === 1 ? text.one : fill(text.other, { count })
    return text.text.replace(role, () => phrase)
  }
}

/** One module's texts from the given layers, of which a later one wins. */
export function makeTextSet<M extends Module>(module: M, layers: readonly Texts[]): TextSet<M> {
  const texts = Object.assign({}, ...layers.map((layer) => layer[module]))
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, readyText(text as string)])) as TextSet<M>
}
