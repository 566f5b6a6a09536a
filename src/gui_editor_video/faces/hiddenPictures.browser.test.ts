/*
 * Measures hiding by contrast: a striped picture goes through withFacesHidden and HiddenPictures,
 * and is read at the face and far from it. Both tests begin without a faces file, when the whole
 * picture has to be coarse, then write it and expect the stripes back everywhere but at the face.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { facesFile } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { newItem, type TimelineItem } from '@/engine/film/film'
import { HiddenPictures, withFacesHidden } from '@/gui_editor_video/faces/hiddenPictures'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const [width, height] = [120, 80]
const face = { cx: 0.25, cy: 0.5, w: 0.2, h: 0.3, t: 1 }
const clip: TimelineItem = {
  ...newItem({ clipId: 'clip_0', label: '', startSec: 0, durationSec: 4, fps: 30 }),
  faceBlurConfig: { blurRadius: 100, targetFaces: [face] },
}
const faces: FilmFaces = {
  ...{ width, height, seconds: [0, 2] },
  tracks: [
    {
      from: 0,
      seen: [{ x: 30, y: 40, size: 24, angle: 0, score: 1 }],
      colours: [],
      covers: { from: 0, frames: [[0.25, 0.5, 0.2, 0.2, 0]] },
    },
  ],
}
const hide = () => platform().files.write(`proc/${facesFile(clip)}`, JSON.stringify(faces))

// A new platform for each test: a faces file left over from the first would spoil the second,
// which begins without one.
beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/** Stripes all over: whatever is hidden has lost them. */
async function striped(): Promise<ImageBitmap> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  for (let x = 0; x < width; x += 4) context.fillRect(x, 0, 2, height)
  // White goes behind the stripes; painted the usual way it would cover them.
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  return createImageBitmap(canvas)
}

/** How far light and dark lie apart around a place. */
function contrastAt(image: ImageBitmap, x: number): number {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(image, 0, 0)
  // Eight pixels span two periods of the stripes, so an untouched place gives 255 - 0 = 255. Red
  // alone is enough for greys.
  const values = context.getImageData(x - 4, height / 2, 8, 1).data.filter((_, at) => at % 4 === 0)
  return Math.max(...values) - Math.min(...values)
}

/**
 * The face's centre is at 0.25 * 120 = 30. Its cover reaches 0.2 * 120 * 1.15 = 27.6 pixels to
 * each side, so it ends before 58, far from the pixels read around 95.
 */
const [atFace, elsewhere] = [30, 95]

test('a small picture hides the face where it is, and everything while nobody knows that', async () => {
  const image = await striped()
  const unknown = await withFacesHidden(clip, 'proc/', image, 0.5)
  expect(Math.max(contrastAt(unknown, atFace), contrastAt(unknown, elsewhere))).toBeLessThan(60)
  await hide()
  const hidden = await withFacesHidden(clip, 'proc/', image, 0.5)
  expect(contrastAt(hidden, atFace)).toBeLessThan(60)
  expect(contrastAt(hidden, elsewhere)).toBe(255)
  expect(await withFacesHidden({ ...clip, faceBlurConfig: undefined }, 'proc/', image, 0.5)).toBe(image)
})

test('pictures that are drawn all the time follow once the way of a face is known', async () => {
  const changed = vi.fn()
  const pictures = new HiddenPictures({ procFolder: 'proc/' }, changed)
  const image = await striped()
  // This first call also makes the path known; changes to files that nobody has asked for are
  // ignored.
  expect(contrastAt(pictures.of(clip, image, 0.5), elsewhere)).toBeLessThan(60)
  await hide()
  // The file is read asynchronously, so the coarse picture stays for a moment after the write.
  await vi.waitFor(() => expect(contrastAt(pictures.of(clip, image, 0.5), elsewhere)).toBe(255))
  expect(changed).toHaveBeenCalled()
  expect(contrastAt(pictures.of(clip, image, 0.5), atFace)).toBeLessThan(60)
  // With the same settings and faces, the painted bitmap is reused.
  expect(pictures.of(clip, image, 0.5)).toBe(pictures.of(clip, image, 0.5))
  pictures.close()
})
