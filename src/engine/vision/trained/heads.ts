import type { VisionModels } from '@/engine/vision/models'
import type { Box, Face } from '@/engine/vision/seen'
import { realFaces } from '@/engine/vision/subject/realFaces'
import { partOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { chestBelow, type Head, middleOf } from '@/engine/vision/trained/people'
import { piecesOf } from '@/engine/vision/trained/pieces'
import type { Middle } from '@/engine/vision/trained/votes'
import type { Pixels } from '@/platform/codec'

/** Hair that is nearer to a face than this belongs to it, in shares of the face. */
const own = 0.25
/** A head is at least so large, in shares of the faces beside it. */
const leastHead = 0.6
/** Where the body model sees less of somebody, something stands before their chest. */
const leastChest = 0.65
/** So far from the middle of a face its hair is in the way, in sizes of the face. */
const headReach = 1.1
/** Clothes go so far to both sides of a face, and twice as far down, in its sizes. */
const lap = 3

/** Whether a smaller face lies where somebody's clothes are: a child's, or only folds that look like one. */
const isBelow = (face: Middle, { x, y, size }: Middle): boolean =>
  face.size < size && Math.abs(face.x - x) < lap * size && face.y > y + size && face.y < y + 2 * lap * size

/**
 * The faces, and heads beside them that show none, such as those seen from behind: their hair tells where they are. `person`
 * is the segmenter's mask of everybody.
 */
export async function headsOf(
  picture: Pixels,
  found: readonly Face[],
  person: Uint8ClampedArray,
  models: Pick<VisionModels, 'findBodies'>,
): Promise<Head[]> {
  const onBodies = found.filter((face) => found.some((one) => isBelow(middleOf(face), middleOf(one))))
  const real = onBodies.length ? await realFaces(picture, onBodies, models) : []
  const faces = found.filter((face) => !onBodies.includes(face) || real.includes(face))
  const part = faces.length ? partOf(person, picture.width, picture.height, 0) : null
  if (!part) return [...faces]
  const { hair, data, width, height } = await models.findBodies(picture, part)
  const [across, down] = [part.width / width, part.height / height]
  const sizes = faces.map(({ box }) => sizeOf(box)).sort((one, other) => one - other)
  const least = leastHead * sizes[sizes.length >> 1]!
  const isOwned = (at: number) => {
    const [x, y] = [part.x + ((at % width) + 0.5) * across, part.y + (Math.floor(at / width) + 0.5) * down]
    return faces.some(({ box }) => {
      const reach = own * sizeOf(box)
      return x > box.x - reach && x < box.x + box.width + reach && y > box.y - reach && y < box.y + box.height + reach
    })
  }

  const locks = Uint8Array.from(hair, (value) => (value > 0.5 ? 1 : 0))
  const others: Head[] = []
  for (const piece of piecesOf(locks, width, height)) {
    const mask = new Uint8ClampedArray(locks.length)
    for (const at of piece) mask[at] = 255
    const found = partOf(mask, width, height, 0)!
    const box = {
      x: part.x + found.x * across,
      y: part.y + found.y * down,
      width: found.width * across,
      height: found.height * down,
    }
    // A strand of hair is no head.
    const isRound = Math.min(box.width, box.height) > least && piece.length > (found.width * found.height) / 2
    if (isRound && !piece.some(isOwned)) others.push({ box, faceless: true })
  }
  const all = [...faces, ...others]
  /** Whoever looks over a shoulder has somebody's hair before the chest. */
  const isBehind = (head: Head) => {
    const chest = chestBelow(head, picture.height)
    return all.some((one) => {
      const { x, y, size } = middleOf(one)
      return one !== head && Math.hypot(chest.x - x, chest.y - y) < headReach * size
    })
  }
  if (!others.length) return all.map((head) => (isBehind(head) ? { ...head, hiddenChest: true } : head))

  // People who turn to each other sit behind chairs, too.
  const near = windowMeans(data, width, height, 3)
  const isHidden = (head: Head) => {
    const { x, y } = chestBelow(head, picture.height)
    const [column, row] = [Math.floor((x - part.x) / across), Math.floor((y - part.y) / down)]
    return near[Math.min(height - 1, row) * width + Math.min(width - 1, column)]! < leastChest
  }
  return all.map((head) => ({ ...head, hiddenChest: isBehind(head) || isHidden(head) }))
}

const sizeOf = ({ width, height }: Box): number => Math.max(width, height)
