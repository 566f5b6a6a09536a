// How long each face tool of the photo editor takes, on the small copy that follows a finger and on 12 megapixels.
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { blurFace } from '@/engine/vision/face/blur'
import { isMeasured, type MeasuredFace } from '@/engine/vision/face/geometry'
import { withEyeColor } from '@/engine/vision/face/irisColor'
import { bustOf, relit } from '@/engine/vision/face/light'
import { madeUp } from '@/engine/vision/face/makeUp'
import { sculpted } from '@/engine/vision/face/sculpt'
import { withWhiterTeeth } from '@/engine/vision/face/whitening'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import type { Pixels } from '@/platform/codec'

const photo = join(
  dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
  'demo/sample1.jpg',
)
const models = openVisionModels(visionFilesIn('public'))
const breathe = async () => {}

const tools: Record<string, (picture: Pixels, face: MeasuredFace) => unknown> = {
  'finding faces': (picture) => models.findFaces(picture),
  'hair, hands and glasses before a face': (picture, face) => models.findSurface(picture, face),
  sculpt: (picture, face) =>
    sculpted(picture, face, { faceHorSize: -50, eyesSize: 50, rotationHorizontal: 50 }, breathe),
  makeUp: (picture, face) => madeUp(picture, face, { sets: { look: 3, strength: 1 } }, breathe),
  eye: (picture, face) => withEyeColor(picture, face, [60, 120, 190], 1),
  teethWhiten: (picture, face) => withWhiterTeeth(picture, face, 1),
  lighting: async (picture, face) =>
    relit(picture, face, await bustOf(picture, face, models, breathe), face.box, 1, breathe),
  faceBlur: (picture, face) => blurFace({ ...picture, data: picture.data.slice() }, face, 1),
  'bokeh, which people stay sharp': (picture, face) => models.findPerson(picture, [face]),
}

const times = new Map(Object.keys(tools).map((name) => [name, [] as number[]]))
for (const [width, height] of [
  [1633, 1225],
  [4000, 3000],
] as const) {
  // A portrait: the face takes a third of the picture.
  const head = sharp(photo).extract({ left: 1240, top: 40, width: 640, height: 480 })
  const { data } = await head.resize(width, height).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  const picture: Pixels = { width, height, data: new Uint8ClampedArray(data) }
  const found = (await models.findFaces(picture)).find(isMeasured)!
  const face = { ...found, surface: await models.findSurface(picture, found) }
  for (const [name, tool] of Object.entries(tools)) {
    await tool(picture, face)
    const start = performance.now()
    await tool(picture, face)
    times.get(name)!.push(Math.round(performance.now() - start))
  }
}
for (const [name, [small, whole]] of times)
  console.log(`${name}: ${small} ms on the small copy, ${whole} ms on 12 megapixels`)
