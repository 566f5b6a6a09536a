/*
 * Checks the quick tools' pure calculations and short rules with worked numbers: face boxes as
 * shares of a photo, the place and zoom of the loupe, the project a path lies in, and the list of
 * keywords. The first test needs a vision session, so it puts a fake engine into the environment
 * before it looks for faces. The others call their functions directly and share no state.
 */
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { withKeyword } from '@/features/portrait/logo_maker/KeywordChipsInput'
import { touchAt } from '@/features/portrait/quick_tools/LoupeView'
import { faceCentresText, findFaceBoxes } from '@/media/faces/faceBoxes'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf } from '@/projects/projectFolder'

it('finds faces that can be exchanged as shares of the photo, and their middles in a picture of any size', async () => {
  const session = {
    setBase: async () => ({ width: 1000, height: 500 }),
    // Boxes are in pixels of the 1000 by 500 base. The second face has `landmarks: null` and is
    // left out, while the third has no such field and stays.
    faces: async () => [
      { box: { x: 100, y: 50, width: 200, height: 100 } },
      { box: { x: 400, y: 100, width: 100, height: 200 }, landmarks: null },
      { box: { x: 600, y: 100, width: 100, height: 200 } },
    ],
    close: async () => {},
  }
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { openSession: () => session } } as unknown as Engine))
  const faces = await findFaceBoxes('projects/1/source.png')
  // The last box becomes 600/1000 = 0.6, 100/500 = 0.2, 100/1000 = 0.1 and 200/500 = 0.4.
  expect(faces).toEqual([
    { x: 0.1, y: 0.1, width: 0.2, height: 0.2 },
    { x: 0.6, y: 0.2, width: 0.1, height: 0.4 },
  ])
  // The order given is kept and fractions are dropped: (0.6 + 0.05) * 333 = 216.45 gives 216, and
  // (0.1 + 0.1) * 333 = 66.6 gives 66.
  expect(faceCentresText([faces[1]!, faces[0]!], { width: 333, height: 100 })).toBe('216,40,66,20')
})

it('keeps the lens on the screen and its spot below the finger', () => {
  const picture = { left: 20, top: 100, width: 350, height: 350 }
  const screen = { width: 390, height: 844 }
  const touch = (x: number, y: number, outputWidth = 1024) => touchAt({ x, y }, picture, screen, outputWidth)
  // The spot is (195 - 20) / 350 = 0.5 of the picture. The lens begins 66 left of the finger and
  // 166 above it.
  expect(touch(195, 275)).toMatchObject({ left: 129, top: 109, x: 0.5, y: 0.5 })
  expect(touch(20, 100)).toMatchObject({ left: 0, top: 0, x: 0, y: 0 })
  // 369 - 66 = 303 would pass the right edge, so the lens stops at 258, which leaves 132 of the
  // 390 for it.
  expect(touch(369, 449)?.left).toBe(258)
  // 10 lies left of the picture, which begins at 20, so there is no lens.
  expect(touch(10, 275)).toBeNull()
  expect([touch(195, 275, 200)?.zoom, touch(195, 275, 8000)?.zoom]).toEqual([3, 6])
})

it.each([
  ['projects/17/source.png', 'projects/17/'],
  ['/projects/17/proc/3.png', 'projects/17/'],
  ['cache/face.png', null],
  [null, null],
])('%s lies in the project %s', (path, project) => expect(projectOf(path)).toBe(project))

it('takes up to five different keywords', () => {
  expect(withKeyword(['wave'], '  bean ')).toEqual(['wave', 'bean'])
  for (const typed of ['wave', '  ']) expect(withKeyword(['wave'], typed)).toBeNull()
  expect(withKeyword(['a', 'b', 'c', 'd', 'e'], 'f')).toBeNull()
})
