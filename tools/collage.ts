// Makes the layouts, frame styles and backgrounds of collages: `node tools/run.mjs tools/collage.ts`.
import { mkdirSync, writeFileSync } from 'node:fs'
import { collageBackgrounds } from './content/collage/backgrounds'
import { collageLayouts } from './content/collage/layouts'
import { frameStyles, writeTextures } from './content/collage/styles'

const folder = 'public/packages/gui_collage/assets'
// Has to come before any writing, since writing a file makes no folder; folders that exist already
// are kept.
for (const name of ['collage', 'frame', 'background']) mkdirSync(`${folder}/${name}`, { recursive: true })

/**
 * One layout to a line, so that a changed layout shows as one changed line; the commas between
 * them keep the whole valid JSON.
 */
const layouts = collageLayouts.map((layout) => JSON.stringify(layout)).join(',\n')
writeFileSync(`${folder}/collage/config.json`, `{"version":1,"collages":[\n${layouts}\n]}\n`)

await writeTextures(`${folder}/frame`)
writeFileSync(`${folder}/frame/config.json`, `${JSON.stringify({ styles: frameStyles }, null, 1)}\n`)

for (const [name, drawing] of Object.entries(collageBackgrounds))
  writeFileSync(`${folder}/background/${name}.svg`, drawing)
/**
 * Built from the same keys as the files above, so each entry names a drawing that was written.
 */
const backgrounds = Object.keys(collageBackgrounds).map((name) => ({ file: `${name}.svg` }))
writeFileSync(`${folder}/background/config.json`, `${JSON.stringify({ backgrounds })}\n`)
