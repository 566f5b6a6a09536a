/*
 * Checks that a photo handed back by the photo editor lands in the right frame when the collage
 * has changed in the meantime. Each test runs on a fresh fake platform with a real collage session
 * of two photos, while the editor, the navigation and the painting are replaced. The helper edit()
 * starts an edit and returns the function that finishes it, so a test can put other actions in
 * between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { followGestures } from '@/gui_collage/canvas/gestures'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import { editFrameInEditor } from '@/gui_collage/session/frameActions'
import { beginCollage } from '@/gui_collage/session/startCollage'
import { EditSession } from '@/gui_editor/session/EditSession'
import { fakePlatform } from '@/platform/fake/fakePlatform'

vi.mock('@/gui_editor/EditorPage', () => ({ EditorPage: () => null }))
// Painting takes a canvas.
vi.mock('@/gui_collage/paint/drawCover', () => ({
  drawCover: () => ({ width: 1, height: 1, data: new Uint8ClampedArray(4), close() {} }),
}))

let session: CollageSession

beforeEach(async () => {
  const platform = fakePlatform()
  // Vision that finds no faces lets beginCollage go on without waiting out its time limit.
  const vision = { setBase: async () => ({ width: 1, height: 1 }), faces: async () => [], close: async () => {} }
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => vision } } as unknown as Engine))
  const pixels = { width: 1, height: 1, data: new Uint8ClampedArray(4).fill(255) }
  // Only the first two go into the collage; edited.png plays the picture that the editor hands
  // back.
  const photos = ['picked/a.png', 'picked/b.png', 'picked/edited.png']
  for (const path of photos) await platform.files.write(path, await platform.codec.encode(pixels, 'png'))
  session = await beginCollage(photos.slice(0, 2), {})
})

afterEach(() => session.close())

const files = () => session.kept.photos.map(({ file }) => file)

/** Opens the photo of a frame in the photo editor. The answer closes that with another picture. */
async function edit(frame: number): Promise<() => Promise<void>> {
  // No editor is built. The spy records the options that editFrameInEditor passes as second
  // argument, and handBack is taken from there.
  const created = vi.spyOn(EditSession, 'create').mockResolvedValue({ close: async () => {} } as EditSession)
  vi.spyOn(navigator(), 'push').mockResolvedValue(undefined)
  await editFrameInEditor(session, frame)
  return () => created.mock.lastCall![1]!.handBack!('picked/edited.png')
}

test('an edited photo finds its frame, though the person has gone on with the collage before it was whole', async () => {
  const handBack = await edit(0)
  session.swap(0, 1)
  await handBack()
  // After the swap source_0.png lies in frame 1, and the edit has to follow it there. The new name
  // still starts with source_0, since it carries the frame in which the edit began.
  expect(files()).toEqual(['source_1.png', expect.stringMatching(/^source_\d_\d+\.png$/)])
})

test('an edited photo that comes while a finger moves another one stays', async () => {
  vi.stubGlobal('window', globalThis)
  const element = Object.assign(new EventTarget(), { setPointerCapture() {}, closest: () => null })
  const bounds = () => ({ left: 0, top: 0, width: 400, height: 400 }) as DOMRect
  const stop = followGestures(session, { element: element as unknown as HTMLElement, bounds, lift: () => {} })
  // Plain events with the pointer fields assigned are enough here, without a browser's
  // PointerEvent.
  const finger = (type: string, clientX: number) =>
    element.dispatchEvent(Object.assign(new Event(type), { pointerId: 1, button: 0, clientX, clientY: 100 }))
  // The edit starts before the finger goes down, so that its result can arrive in the middle of
  // the gesture.
  const handBack = await edit(0)
  finger('pointerdown', 100)
  finger('pointermove', 120)
  finger('pointermove', 140)
  expect(session.isMoving).toBe(true)
  await handBack()
  finger('pointermove', 150)
  finger('pointerup', 150)
  stop()
  // Frame 0 still shows the edit after the finger is up: ending the gesture must not bring back
  // the photos from its start.
  expect(files()).toEqual([expect.stringMatching(/^source_0_\d+\.png$/), 'source_1.png'])
  expect(session.isMoving).toBe(false)
})
