// Writes what the old cameras are made of, a colour table and a picture each: `node tools/run.mjs tools/cameras.ts [part of an id]`.
import { mkdirSync, writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { bodies } from './content/cameras/bodies'
import { filmed } from './content/cameras/film'
import { films } from './content/cameras/films'
import { writeJson } from './content/catalogue'

const cameras = 'public/packages/funnel_vintagecam/assets/cameras'
const tables = 'public/packages/gui_editor/assets/filters'
const tableOf = (id: string) => `camera_${id.replaceAll('-', '_')}.cube`
/** Steps of each channel: films are steeper than the editor's filters, which need fewer. */
const size = 17

mkdirSync(cameras, { recursive: true })
const offered = (mode: 'photo' | 'video') =>
  Object.entries(films)
    .filter(([, { takes = 'photo' }]) => takes === mode)
    .map(([id, { name }]) => ({ id, name, cube: tableOf(id) }))
writeJson(`${cameras}/config.json`, { photo: offered('photo'), video: offered('video') })

const [part = ''] = process.argv.slice(2)
const steps = Array.from({ length: size }, (_, at) => at / (size - 1))
for (const [id, film] of Object.entries(films).filter(([id]) => id.includes(part))) {
  const rows = steps.flatMap((blue) =>
    steps.flatMap((green) =>
      steps.map((red) =>
        filmed([red, green, blue], film)
          .map((value) => value.toFixed(3))
          .join(' '),
      ),
    ),
  )
  writeFileSync(`${tables}/${tableOf(id)}`, `LUT_3D_SIZE ${size}\n${rows.join('\n')}\n`)
}

/** Sharp in the largest tile of a phone. */
const width = 360
for (const [id, svg] of Object.entries(bodies).filter(([id]) => id.includes(part)))
  await sharp(Buffer.from(svg()), { density: 200 })
    .resize({ width })
    .png({ palette: true, quality: 95, effort: 9, dither: 0.7 })
    .toFile(`${cameras}/${id}.png`)
