import { readdirSync, readFileSync } from 'node:fs'

/**
 * Further languages of the titles, a file for each: translations by the English text. What is one word in English alone
 * stands there as "English|French|Russian", whose forms tell what is meant.
 */
const folder = 'tools/content/titles'
const languages = readdirSync(folder).map((file): [string, Record<string, string>] => [
  file.replace('.json', ''),
  JSON.parse(readFileSync(`${folder}/${file}`, 'utf8')),
])

type Texts = Readonly<Record<string, string>>

export const wholeKey = ({ en, fr, ru }: Texts): string => [en, fr, ru].join('|')

/** A text with all further languages that have it. */
export const withFurther = (texts: Texts): Record<string, string> => ({
  ...texts,
  ...Object.fromEntries(
    languages.flatMap(([code, titles]) => {
      const text = titles[wholeKey(texts)] ?? titles[texts.en!]
      return text ? [[code, text]] : []
    }),
  ),
})
