// Writes the looks of the photo editor's filters, a colour table each, and the list of its effects: `node tools/run.mjs tools/colourLooks.ts`.
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { clamp } from '@/platform/numbers'
import { sectionsOf, texts, updatedAt, writeJson } from './content/catalogue'
import { effects, groups } from './content/colourLooks'
import { gradedColour } from './content/grading'

const folder = 'public/packages/gui_editor/assets/filters'
/** Steps of each channel. Between them the card mixes, and nobody sees a difference to a finer table. */
const size = 13

mkdirSync(folder, { recursive: true })
// Those of the old cameras are `tools/cameras.ts`'s.
for (const file of readdirSync(folder)) if (!file.startsWith('camera_')) rmSync(`${folder}/${file}`)

const steps = Array.from({ length: size }, (_, at) => at / (size - 1))
const sections = Object.entries(groups).map(([name, { title, looks }]) => {
  const cards = Object.entries(looks).map(([look, grading]) => {
    const file = `${look.toLowerCase().replaceAll(' ', '_')}.cube`
    const rows = steps.flatMap((blue) =>
      steps.flatMap((green) =>
        steps.map((red) =>
          gradedColour([red, green, blue], grading)
            .map((value) => clamp(value).toFixed(3))
            .join(' '),
        ),
      ),
    )
    writeFileSync(`${folder}/${file}`, `TITLE "${look}"\nLUT_3D_SIZE ${size}\n${rows.join('\n')}\n`)
    return [file, { name: texts(`${look} (filter)`), attachments: [file] }] as const
  })
  return [name, { title, cards: Object.fromEntries(cards) }] as const
})
writeJson(`${folder}/config.json`, { updatedAt, ...sectionsOf(Object.fromEntries(sections)) })

const shaders = Object.entries(effects).map(([name, { title, names }]) => {
  const cards = Object.entries(names).map(([file, name]) => [`glsl/${file}.glsl`, { name: texts(name) }] as const)
  return [name, { title, cards: Object.fromEntries(cards) }] as const
})
writeJson('public/packages/gui_editor/assets/effects/config.json', {
  updatedAt,
  ...sectionsOf(Object.fromEntries(shaders)),
})
