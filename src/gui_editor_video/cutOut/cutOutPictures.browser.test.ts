/*
 * Checks the colours of cut-out pictures on both ways to them: `asPlayed`, which waits for its
 * matte, and `CutOutPictures`, which paints with what is at hand. Pictures and mattes are 60 by 40
 * and split in the middle, with the person on the left and the room on the right. One pixel from
 * each half therefore tells what was kept and what stands behind.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { newItem, type TimelineItem } from '@/engine/film/film'
import { asPlayed, CutOutPictures } from '@/gui_editor_video/cutOut/cutOutPictures'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const [width, height] = [60, 40]
const clip = newItem({ clipId: 'clip_0', label: '', startSec: 0, durationSec: 4, fps: 30 })

/** Its left half in one colour, its right half in the other. */
function halves(left: string, right: string): ImageBitmap {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  for (const [at, color] of [left, right].entries()) {
    context.fillStyle = color
    context.fillRect((at * width) / 2, 0, width / 2, height)
  }
  return canvas.transferToImageBitmap()
}

/** The colours in the middle of both halves, and how much they cover. */
function coloursOf(image: ImageBitmap): number[][] {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(image, 0, 0)
  // 15 and 45 are the middles of the halves, far from the seam at 30, where scaling could mix the
  // colours.
  return [15, 45].map((x) => [...context.getImageData(x, height / 2, 1, 1).data])
}

const [black, blue] = [
  [0, 0, 0, 255],
  [0, 0, 255, 255],
]
/**
 * The left colour is 200, 100, 50. The right one is pure blue, so that the same room also serves
 * as a blue screen.
 */
const room = halves('#c86432', '#0000ff')

beforeEach(() => {
  const matte = halves('#fff', '#000')
  const video = { request: async () => matte, close() {} }
  setEnvironment(new AppEnvironment(fakePlatform(), { openThumb: async () => video } as unknown as Engine))
})

/**
 * The ending counts: `.mp4` makes the matte a film that is asked for by second, where another
 * ending would be read as a single picture.
 */
const mattePath = 'clips/clip_0/0/cut_1.mp4'

// The picture is taken at second 1, so a range from second 2 leaves the room as it was. An overlay
// is not laid on black, which is why its right half ends up transparent.
test.each<[string, Partial<TimelineItem>, number, number[]]>([
  ['nothing', { cutOut: { mattePath } }, 1, black],
  [
    'what lies below, on a film',
    { cutOut: { mattePath }, mediaOverlayPath: 'a.mp4', isVideoOverlay: true },
    1,
    [0, 0, 0, 0],
  ],
  ['a colour', { cutOut: { mattePath, replaceKind: 'color', replaceColor: 0x00c800 } }, 1, [0, 200, 0, 255]],
  ['the old room outside of the range', { cutOut: { mattePath, rangeStartPos: 2 } }, 1, blue],
  ['nothing, of a blue screen', { chromaKeyTransparent: true, chromaKeyColor: 0x0000ff }, 1, black],
])('a small picture of a cut-out shows the person before %s', async (_name, cut, second, behind) => {
  const [person, background] = coloursOf(await asPlayed({ ...clip, ...cut }, 'proc/', room, second))
  expect(person).toEqual([200, 100, 50, 255])
  expect(background).toEqual(behind)
})

test('pictures that are drawn all the time are whole until their matte comes, and painted once', () => {
  let matte: ImageBitmap | null = null
  // `frame` reads the variable at each call, so the matte can arrive between two pictures.
  const pictures = new CutOutPictures({ procFolder: 'proc/' }, { frame: () => matte, picture: () => null })
  const item = { ...clip, cutOut: { mattePath } }
  expect(coloursOf(pictures.of(item, room, 1))[1]).toEqual(blue)
  matte = halves('#fff', '#000')
  // Item, image and second are the same as before, and only the matte is new: that alone must lead
  // to a new painting.
  expect(coloursOf(pictures.of(item, room, 1))[1]).toEqual(black)
  expect(pictures.of(item, room, 1)).toBe(pictures.of(item, room, 1))
})
