// Draws the pictures of the starter templates: `node tools/run.mjs tools/template-posters.ts`.
import { mkdirSync } from 'node:fs'
import { interleaved } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { cityStage } from '@server/generator/scenes/city'
import { daylightOf } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import { landscapeStage } from '@server/generator/scenes/landscape'
import { seaStage } from '@server/generator/scenes/sea'
import type { Stage } from '@server/generator/scenes/stage'
import sharp from 'sharp'

const folder = 'public/assets/templates'
/**
 * Drawn at this size and halved when saved, so the files are 360 by 640.
 */
const [width, height] = [720, 1280]

/**
 * The key names the file and is also what the seed is made from. Renaming a template therefore
 * changes the seed of its scene, while running the script again uses the same one.
 */
const stages: Record<string, (seed: number) => Stage> = {
  golden_hour: (seed) => landscapeStage('hills', daylightOf('sunset', 'clear', 0.2), seed),
  city_lights: (seed) => cityStage(daylightOf('night', 'clear', 0), seed),
  first_snow: (seed) => landscapeStage('snow', daylightOf('day', 'snow', 0), seed),
  sea_breeze: (seed) => seaStage(daylightOf('day', 'clear', 0.3), seed),
  mountain_air: (seed) => landscapeStage('mountains', daylightOf('dawn', 'clear', -0.3), seed),
  desert_road: (seed) => landscapeStage('desert', daylightOf('sunset', 'clear', -0.2), seed),
}

// sharp does not create folders when it writes a file.
mkdirSync(folder, { recursive: true })
for (const [id, stageOf] of Object.entries(stages)) {
  const seed = seedOf(id)
  // The scene and its finishing get the same seed.
  const picture = finished(await stageOf(seed).frame(width, height, 0), seed)
  // Raw pixels carry no size of their own: the width, height and three channels given here must
  // match what `interleaved` was asked for.
  await sharp(interleaved(picture, 3), { raw: { width, height, channels: 3 } })
    .resize(width / 2)
    .webp({ quality: 82 })
    .toFile(`${folder}/${id}.webp`)
  console.log(id)
}
