// Writes the texts that move and the lists of them and of all fonts: `node tools/run.mjs tools/movingTexts.ts`.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { sectionsOf, texts, updatedAt, writeJson } from './content/catalogue'
import { movingTexts } from './content/movingTexts'

const folder = 'public/packages/gui_editor_video/assets/lottie_texts'
mkdirSync(folder, { recursive: true })
for (const { file, preset } of movingTexts) writeFileSync(`${folder}/${file}.json`, `${JSON.stringify(preset)}\n`)

const cards = movingTexts.map(({ file, name, preset }) => {
  const shown = { aspectRatio: preset.w / preset.h, defaultDurationSec: 3 }
  return [`${file}.json`, { name: texts(name), ...shown, attachments: [`${file}.json`] }]
})
writeJson(`${folder}/config.json`, {
  updatedAt,
  ...sectionsOf({ All: { title: 'All', cards: Object.fromEntries(cards) } }),
})

const fontGroups = {
  clear: { title: 'Clear (fonts)', families: ['Lexend', 'BebasNeue', 'Anton', 'Oswald', 'Comfortaa', 'Righteous'] },
  handwritten: {
    title: 'Handwritten (fonts)',
    families: ['Pacifico', 'Caveat', 'DancingScript', 'AmaticSC', 'PermanentMarker', 'Satisfy', 'GreatVibes'],
  },
  elegant: { title: 'Elegant (fonts)', families: ['PlayfairDisplay', 'AbrilFatface', 'Cinzel', 'SpecialElite'] },
  playful: {
    title: 'Playful (fonts)',
    families: ['Fredoka', 'Baloo2', 'Lobster', 'Shrikhand', 'Bangers', 'Monoton', 'PressStart2P'],
  },
} as const

const overlays = 'public/packages/gui_editor/assets/text_overlay'
/** Each family of the styles, with the name that it has there in every language. */
const { styles } = JSON.parse(readFileSync(`${overlays}/styles.json`, 'utf8')) as {
  styles: { name: string; values: { Fontname: string } }[]
}
const families = new Set(styles.map(({ name }) => name))
const languages = Object.keys(texts('All'))
const fontCard = (family: string) => {
  if (!families.delete(family)) throw new Error(`${family} is no family of the styles, or stands in two groups`)
  const { Fontname } = styles.find(({ name }) => name === family)!.values
  const name = Object.fromEntries(languages.map((language) => [language, Fontname]))
  return [`fonts/${family}.ttf`, { name, attachments: [`font:${family}`] }]
}
const fontSections = Object.entries(fontGroups).map(([group, { title, families }]) => [
  group,
  { title, cards: Object.fromEntries(families.map(fontCard)) },
])
if (families.size) throw new Error(`No group has ${[...families]}`)
writeJson(`${overlays}/config.json`, { updatedAt, ...sectionsOf(Object.fromEntries(fontSections)) })
