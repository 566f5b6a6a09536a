/*
 * Makes still pictures for the home page: pairs of a photo before and after a change, and one
 * board of four portraits. A pair is a single task that writes two files, though its path names
 * only the first. The makers hand their two plates over in the order before, after, and pair
 * relies on that order.
 */
import { mainFace, studied } from '@server/generator/faces/study'
import { beautified, portrait, versions } from '../../edited'
import { onFace } from '../../faceTools'
import { fine, photographed } from '../../filmed'
import { ground, pictureFrom } from '../../grounds'
import { figureOf, photoOf } from '../../people'
import { drawn, type Plate, save, stacked } from '../../plate'
import type { Task } from '../../task'
import { inColour } from './beauty'
import { layerAt, slim, tall } from './kit'
import { withStranger } from './passerBy'

/** Where a picture has its face, as a frame tells it. */
async function faceOn(plate: Plate) {
  const face = mainFace(await studied(pictureFrom(plate)))
  // Without a face there is nothing to line the other photo up with, so the task fails here.
  if (!face) throw new Error('No face can be seen in this picture')
  const { centre, size } = face
  // Everything becomes a share of the picture: a face 128 wide in a picture of 640 gives 0.2.
  return { face: size / plate.width, x: centre.x / plate.width, y: centre.y / plate.height }
}

const path = (name: string) => `assets/home/${name}.png`
const header = { width: 640, height: 380 }

/** A photo before and after a change, in two files. */
const pair = (name: string, make: () => Promise<readonly Plate[]>): Task => ({
  path: path(`${name}before`),
  make: async (file) => {
    const [before, after] = await make()
    await save(before!, file)
    // Only the first 'before' in the path is replaced, so no folder above the file may have that
    // word in its name.
    await save(after!, file.replace('before', 'after'))
  },
})

export const pictures: Task[] = [
  pair('header1', () =>
    withStranger(header, { who: 'samira', face: 0.11, x: 0.6, y: 0.32 }, { who: 'marco', face: 0.05, x: 0.2, y: 0.34 }),
  ),
  pair('header2', async () => {
    // The later picture is made first, because the photo before it is framed to have its face in
    // the same place.
    const after = await portrait('leyla', 'pop-art', header)
    return [await photoOf('leyla', 'selfie', { ...header, ...(await faceOn(after)) }), after]
  }),
  pair('header3', async () => {
    const frame = { ...header, face: 0.2 }
    const back = await ground(['#c9f0e4', '#2f9a8c'], header.width, header.height)
    return [
      await photoOf('luis', 'selfie', frame),
      await stacked(back, [await figureOf('luis', 'selfie', frame, true)]),
    ]
  }),
  pair('beauty2', async () => versions(slim, await photographed({ who: 'ella', face: 0.56 }, fine(slim)), beautified)),
  pair('aitools3', async () =>
    versions(
      tall,
      await photographed({ who: 'leyla', pose: 'studio', face: 0.9 }, fine(tall)),
      onFace(inColour('#3f9ad8')),
    ),
  ),
  {
    path: path('2'),
    make: async (file) => {
      const size = 312
      const styles = ['neon light, plain black studio', 'pop-art', 'on film with sunglasses, sea by day', 'comic']
      const tiles = []
      for (const style of styles) tiles.push(await portrait('leyla', style, { width: size, height: size }))
      const board = await drawn(size * 2, size * 2, '')
      // Fills the board row by row: tile 2 lies at 0, 312 and tile 3 at 312, 312.
      const layers = tiles.map((tile, index) => layerAt(tile, (index % 2) * size, (index >> 1) * size))
      await save(await stacked(board, layers), file)
    },
  },
]
