import { beforeAll, expect, test } from 'vitest'
import { newItem, plainTransform, type TimelineItem, type VideoProjectDocument, wholeCrop } from '@/engine/film/film'
import { sceneOf } from '@/engine/film/filmScene'
import { Stage } from '@/engine/film/stage'
import { openMedia } from '@/engine/media/mediaFile'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { openFiles } from '@/platform/browser/files'

const side = 100
const colors = { red: '#c33', blue: '#33c', green: '#0f0', black: '#000', grey: '#888', white: '#fff' } as const
type Color = keyof typeof colors

/** A square picture: four quarters, row by row. */
async function picture(...quarters: Color[]): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d')!
  for (const [at, color] of quarters.entries()) {
    context.fillStyle = colors[color]
    context.fillRect(((at % 2) * side) / 2, (Math.floor(at / 2) * side) / 2, side / 2, side / 2)
  }
  return canvas.convertToBlob()
}

const item = (clipId: string, rest: Partial<TimelineItem> = {}): TimelineItem =>
  newItem({
    clipId,
    label: '',
    startSec: 0,
    durationSec: 4,
    fps: 30,
    isImage: true,
    imageSourcePath: 'corner.png',
    ...rest,
  })
const clip = (rest: Partial<TimelineItem>) => ({ videoClips: [item('a', rest)] })
const transform = (changes: Partial<typeof plainTransform>) => clip({ transform: { ...plainTransform, ...changes } })
const animated = (file: string) => ({
  animations: { startFilePath: file, startDurationSec: 2, endDurationSec: 0, comboStartSec: 0, comboEndSec: 0 },
})
const above = (rest: Partial<TimelineItem>) => ({
  videoClips: [item('a', { imageSourcePath: 'blue.png' })],
  videoOverlayClips: [
    item('b', {
      mediaOverlayPath: 'corner.png',
      place: { posX: 0, posY: 0, sizeW: 0.5, sizeH: 0.5, rotation: 0 },
      ...rest,
    }),
  ],
})
const crossing = (shaderPath: string) => ({
  videoClips: [
    item('a', {
      imageSourcePath: 'red.png',
      durationSec: 2,
      transition: { shaderPath, durationSec: 2, uniforms: { edge: 0.5 } },
    }),
    item('b', { imageSourcePath: 'blue.png', startSec: 0 }),
  ],
})

beforeAll(async () => {
  const files = await openFiles()
  // Red only in the upper left.
  await files.write('corner.png', await picture('red', 'green', 'green', 'green'))
  await files.write('matte.png', await picture('white', 'black', 'black', 'black'))
  for (const color of ['red', 'blue', 'white'] as const)
    await files.write(`${color}.png`, await picture(color, color, color, color))
  // Both count y upwards.
  await files.write(
    'wipe.glsl',
    'uniform float edge;\nvec4 transition(vec2 p) { return p.y > edge ? getToColor(p) : getFromColor(p); }',
  )
  await files.write('up.glsl', 'vec4 animate(vec2 uv) { return getVideoColor(uv - vec2(0.0, 0.5)); }')
  await files.write('down.glsl', 'vec4 animate(vec2 uv) { return getVideoColor(uv + vec2(0.0, 1.0)); }')
  await files.write('broken.glsl', 'this is no shader')
})

/** Colours in the upper left, upper right, lower left and lower right. */
test.each<[string, Partial<VideoProjectDocument>, [Color, Color, Color, Color]]>([
  ['a clip as it is', clip({}), ['red', 'green', 'green', 'green']],
  ['mirrored', transform({ mirrored: true }), ['green', 'red', 'green', 'green']],
  ['turned clockwise', transform({ rotation: Math.PI / 2 }), ['green', 'red', 'green', 'green']],
  [
    'cropped to its corner',
    transform({ crop: { ...wholeCrop, right: 0.5, bottom: 0.5 } }),
    ['red', 'red', 'red', 'red'],
  ],
  ['small, at the lower right', transform({ scale: 0.5, dx: 0.25, dy: 0.25 }), ['black', 'black', 'black', 'red']],
  ['half gone', clip({ imageSourcePath: 'white.png', opacity: 53.33 }), ['grey', 'grey', 'grey', 'grey']],
  [
    'cut out before a colour',
    clip({ cutOut: { mattePath: 'matte.png', replaceColor: 0x3333cc } }),
    ['red', 'blue', 'blue', 'blue'],
  ],
  ['a transition', crossing('wipe.glsl'), ['blue', 'blue', 'red', 'red']],
  ['an animation', clip(animated('up.glsl')), ['green', 'green', 'black', 'black']],
  ['an animation that cannot be drawn', clip(animated('broken.glsl')), ['red', 'green', 'green', 'green']],
  ['a picture on top', above({}), ['green', 'blue', 'blue', 'blue']],
  ['that leaves its box', above(animated('down.glsl')), ['blue', 'blue', 'green', 'blue']],
  ['before a green screen', above({ chromaKeyTransparent: true }), ['blue', 'blue', 'blue', 'blue']],
])('%s', async (_, items, wanted) => {
  const canvas = new OffscreenCanvas(1, 1)
  const failed = (path: string, error: unknown) => {
    throw new Error(path, { cause: error })
  }
  const stage = new Stage(canvas, { open: openMedia, failed })
  const moment = sceneOf({ ...emptyFilm(), ...items, canvasWidth: side, canvasHeight: side }, { folder: '' }).at(1)
  const size = { width: side, height: side }
  const drawn = stage.draw(moment, await stage.load(moment, size), size)
  const pixels = stage.gpu.read(drawn)
  const found = [0, 1, 2, 3].map((quarter) => {
    const [x, y] = [quarter % 2 ? 70 : 30, quarter > 1 ? 70 : 30]
    const [red, green, blue] = pixels.subarray((y * side + x) * 4)
    const hex = [red, green, blue].map((value) => Math.round(value! / 17).toString(16)).join('')
    return Object.entries(colors).find(([, color]) => color === `#${hex}`)?.[0] ?? hex
  })
  expect(found).toEqual(wanted)
  await stage.close()
})
