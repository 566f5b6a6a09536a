// Puts the titles of further languages into the bundled content, and the ideas among them where the generator knows them
// again: `node tools/run.mjs tools/contentTexts.ts`. With the code of a language it prints what that one still lacks, as a
// file to fill in.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import ideas from '../server/generator/words/ideas.json'
import { wholeKey, withFurther } from './content/furtherTitles'

type Texts = Record<string, string>

/** Words to put on pictures come in all languages already. */
const isOwn = (value: unknown): value is Texts =>
  typeof value === 'object' && value !== null && 'en' in value && 'de' in value && 'fr' in value

const files = readdirSync('public', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.json') && !file.endsWith('stickers/words.json'))
  .map((file) => `public/${file}`)
const [code] = process.argv.slice(2)
const found = new Map<string, Texts[]>()

for (const file of files) {
  const text = readFileSync(file, 'utf8')
  const json = JSON.parse(text, (_key, value) => {
    if (!isOwn(value)) return value
    const same = found.get(value.en!) ?? []
    if (!same.some((one) => wholeKey(one) === wholeKey(value))) found.set(value.en!, [...same, value])
    return withFurther(value)
  })
  const indent = /^[{[]\n( +)/.exec(text)?.[1]?.length
  const printed = (value: unknown) => JSON.stringify(value, null, indent) + (text.endsWith('\n') ? '\n' : '')
  if (!code && printed(json) !== printed(JSON.parse(text))) writeFileSync(file, printed(json))
}

if (!code) {
  const further = Object.keys(ideas).map((english) => [english, Object.values(withFurther({ en: english })).slice(1)])
  const listed = further.map(([english, others]) => [english, [...new Set(others)].join('|')])
  writeFileSync('server/generator/words/furtherIdeas.json', `${JSON.stringify(Object.fromEntries(listed), null, 2)}\n`)
}

if (code) {
  const path = `tools/content/titles/${code}.json`
  const own: Texts = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {}
  const absent = [...found].flatMap(([english, all]) =>
    all.flatMap((texts) => {
      const key = all.length > 1 ? wholeKey(texts) : english
      // The first languages and the names of emoji come with the content. A text that has only found its way here by the
      // English word may mean something else.
      const isThere = own[key] || (texts[code] && texts[code] !== own[english])
      return isThere ? [] : [key]
    }),
  )
  console.log(JSON.stringify(Object.fromEntries(absent.map((key) => [key, ''])), null, 2))
}
