import { beforeAll, expect, test } from 'vitest'
import { facesFile } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { newItem, plainTransform, type TimelineItem, type VideoProjectDocument, wholeCrop } from '@/engine/film/film'
import { sceneOf } from '@/engine/film/filmScene'
import { Stage } from '@/engine/film/stage'
import { openMedia } from '@/engine/media/mediaFile'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { openFiles } from '@/platform/browser/files'

const side = 100
const colors = {
  red: '#c33',
  blue: '#33c',
  green: '#0f0',
  shade: '#0a0',
  black: '#000',
  grey: '#888',
  white: '#fff',
} as const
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
  await files.write('screen.png', await picture('red', 'green', 'shade', 'shade'))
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
  [
    'before one with shadows, and with a colour instead',
    clip({
      imageSourcePath: 'screen.png',
      chromaKeyTransparent: true,
      chromaKeyColor: 0x00c800,
      cutOut: { replaceColor: 0x3333cc },
    }),
    ['red', 'blue', 'blue', 'blue'],
  ],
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

const eye = { cx: 0.5, cy: 0.5, w: 0.4, h: 0.4, t: 0 }
const hidden = (targetFaces: readonly object[], rest: object = {}, scale = 1) =>
  clip({
    imageSourcePath: 'lines.png',
    faceBlurConfig: { blurRadius: 100, targetFaces, ...rest } as never,
    transform: { ...plainTransform, scale },
  })

/** Whether the lines of the picture show in its middle, and beside the face. Around a smaller one all stays black. */
test.each([
  ['a hidden face', hidden([eye]), true, [false, true]],
  [
    'one that nobody has found yet, elsewhere than where it was chosen',
    hidden([{ ...eye, t: 9 }]),
    false,
    [false, false],
  ],
  ['behind the chosen part', hidden([eye], { startTime: 1 }), true, [true, true]],
  ['a face that fills a small picture', hidden([eye], {}, 0.3), true, [false, false]],
])('%s', async (_, items, isFound, wanted) => {
  const files = await openFiles()
  const lines = new OffscreenCanvas(side, side)
  const context = lines.getContext('2d')!
  for (let x = 0; x < side; x += 4) context.fillRect(x, 0, 2, side)
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = '#fff'
  context.fillRect(0, 0, side, side)
  await files.write('lines.png', await lines.convertToBlob())
  const seen = [{ x: 50, y: 50, size: 40, angle: 0, score: 1 }]
  const isSmall = items.videoClips[0]!.transform.scale < 1
  const covers = { from: 0, frames: [[0.5, 0.5, ...(isSmall ? [1, 1] : [0.25, 0.3]), 0]] }
  const faces: FilmFaces = { width: 100, height: 100, seconds: [0], tracks: [{ from: 0, seen, colours: [], covers }] }
  const path = facesFile(items.videoClips[0]!)
  if (isFound) await files.write(path, JSON.stringify(faces))
  else await files.remove(path)
  const stage = new Stage(new OffscreenCanvas(1, 1), { open: openMedia, failed: () => {} })
  const moment = sceneOf({ ...emptyFilm(), ...items, canvasWidth: side, canvasHeight: side }, { folder: '' }).at(1)
  const size = { width: side, height: side }
  const pixels = stage.gpu.read(stage.draw(moment, await stage.load(moment, size), size))
  const rowAt = (x: number) => Array.from({ length: 8 }, (_, at) => pixels[(50 * side + x + at) * 4]!)
  expect([46, 4].map((x) => Math.max(...rowAt(x)) - Math.min(...rowAt(x)) > 100)).toEqual(wanted)
  if (isSmall) expect(pixels[(50 * side + 32) * 4]).toBe(0)
  await stage.close()
})
