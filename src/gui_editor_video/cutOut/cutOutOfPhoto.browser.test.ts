/*
 * Cuts a small photo out in a real browser, where only the vision session is a fake and the
 * canvases that paint the matte are real. `isFound` decides whether the fake finds a subject, and
 * its output is a picture with just the left half painted. The matte is read back from the stored
 * file and judged by one pixel of each half.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { cutOutOfPhoto } from '@/gui_editor_video/cutOut/cutOutOfPhoto'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let session: FilmSession
/** Whether anything stands out in the photo. */
let isFound: boolean

/** A picture whose left half has this colour. */
async function half(color: string): Promise<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(40, 20)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  // The right half stays transparent, and the matte has to turn that into black.
  context.fillRect(0, 0, 20, 20)
  return canvas
}

beforeEach(async () => {
  // Has no way to cut out marks or to cancel, since the test passes neither a mask nor a signal.
  const vision = {
    setBase: async () => ({ width: 40, height: 20 }),
    cutOutSubject: async () => isFound,
    output: async () => createImageBitmap(await half('#c33')),
    close: async () => {},
  }
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { openSession: () => vision } } as unknown as Engine))
  const photo = { sourceWidth: 40, sourceHeight: 20, fps: 30, durationSec: 3, picture: '.png' }
  session = await openedFilm(withClips(emptyFilm(), [photo]), fakePlayer())
})

test('a photo is cut out at once: white stays, and where nothing stands out nothing changes', async () => {
  const cut = () => cutOutOfPhoto(session, session.kept.videoClips[0]!, null, { from: 1 })
  isFound = false
  expect(await cut()).toBe(false)
  expect(session.kept.videoClips[0]!.cutOut).toBeUndefined()

  // Goes on in the same session, so the first attempt must have left nothing behind that disturbs
  // this one.
  isFound = true
  expect(await cut()).toBe(true)
  const { mattePath, rangeStartPos } = session.kept.videoClips[0]!.cutOut!
  expect(rangeStartPos).toBe(1)
  const matte = await createImageBitmap(await platform().files.blob(session.procFolder + mattePath))
  const context = new OffscreenCanvas(40, 20).getContext('2d')!
  context.drawImage(matte, 0, 0)
  // Column 10 lies in the painted half and column 30 in the transparent one. The red of the
  // subject must not show: the matte is white there, and black is opaque as well.
  const at = (x: number) => [...context.getImageData(x, 10, 1, 1).data]
  expect([at(10), at(30)]).toEqual([
    [255, 255, 255, 255],
    [0, 0, 0, 255],
  ])
})
