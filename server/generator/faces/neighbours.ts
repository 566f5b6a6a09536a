import type { Hair } from '@server/generator/faces/dye'
import { withoutCutHeads } from '@server/generator/faces/fallingHair'
import { softOn } from '@server/generator/faces/hairMask'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, type Study, turnOf, type Wearer } from '@server/generator/faces/study'
import { connected } from '@server/generator/people/connected'
import type { Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { smoothStep, sumOf } from '@/platform/numbers'

/** Neighbours whose faces the frame cuts, so that nobody finds them in it: their hair is still theirs. */
export function headsBeyond(
  others: FaceStudy[],
  { box, picture, profiles = [] }: Pick<Study, 'picture' | 'profiles'> & { box: Box },
  seen: FaceStudy[],
): Box[] {
  const scale = picture.width / box.width
  return others.flatMap(({ centre, size }) => {
    const [x, y, wide] = [(centre.x - box.x) * scale, (centre.y - box.y) * scale, size * scale]
    const isInside = x > 0 && y > 0 && x < picture.width && y < picture.height
    const isSeen =
      seen.some((face) => Math.hypot(face.centre.x - x, face.centre.y - y) < wide * 0.6) ||
      profiles.some((one) => Math.hypot(one.x + one.width / 2 - x, one.y + one.height / 2 - y) < wide * 0.6)
    return isInside && !isSeen ? [{ x: x - wide / 2, y: y - wide * 0.65, width: wide, height: wide * 1.3 }] : []
  })
}

/**
 * Where heads touch, hair belongs to the nearer one, also the long hair below it. Beside a neighbour it also has to look like
 * the hair above the brows, which surely is this person's.
 */
export function withoutNeighbours({ study, face, parts, onHead }: Hair): Values {
  const { width, height } = study.picture
  const { centre, size } = face
  const neighbours: Pick<Wearer, 'centre' | 'size'>[] = [
    ...study.faces.filter((other) => other !== face),
    ...(study.profiles ?? []).map((head) => ({
      centre: { x: head.x + head.width / 2, y: head.y + head.height / 2 },
      size: Math.min(head.width, head.height),
    })),
  ]
  const share = withoutCutHeads(study, face, joinedBroadly(study, face, onHead.share), parts.facial)
  if (!neighbours.length) return share
  const crown = lightOfCrown(study, face, onHead.core)
  const locks = softOn(width, height, size)(study.light, 0.014)
  return share.map((value, at) => {
    if (value < 0.004) return 0
    const [x, y] = [at % width, Math.floor(at / width)]
    const own = awayFrom(face, x, y) + 0.01
    const beside = neighbours.reduce((least, other) => Math.min(least, awayFrom(other, x, y) / own), 9)
    const unlike = crown ? smoothStep(Math.abs(Math.log((locks[at]! + 0.02) / crown)), 0.7, 1.2) : 0
    const aside = Math.abs(x - centre.x) / size
    const doubt = smoothStep(beside, 1.6, 1.15) * smoothStep(aside, 0.4, 0.6)
    return value * smoothStep(beside, 0.86, 1.05) * (1 - doubt * unlike)
  })
}

/** From so much on, in squares of the face's size, hair beside a head that hangs on it by a bridge is another head's. */
const leastOther = 0.05

/** Without the hair of somebody whose face the photo cuts off or shows from behind. */
function joinedBroadly({ picture }: Study, face: FaceStudy, share: Values): Values {
  const { width, height } = picture
  const { centre, right, down, size, landmarks } = face
  // Of a head from the side all hair is beside the face.
  if (Math.abs(turnOf(face)) > 0.6) return share
  const soft = softOn(width, height, size)
  const head = merged(share, filled(width, height, grown(pointsAt(landmarks, oval), 1.3)))
  const broad = soft(head, 0.06).map((value) => smoothStep(value, 0.68, 0.85))
  const own = soft(connected(broad, width, height, centre), 0.1).map((value) => smoothStep(value, 0.02, 0.15))
  const others = share.map((value, at) => {
    if (value < 0.004 || own[at]! === 1) return 0
    const [x, y] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const across = Math.abs(x * right.x + y * right.y) / size
    const below = (x * down.x + y * down.y) / size
    const beside = smoothStep(across, 0.75, 0.9) * smoothStep(below, 0.5, 0.3)
    return (1 - own[at]!) * Math.max(beside, smoothStep(below, -1.05, -1.2))
  })
  const amount = sumOf(product(share, others)) / size ** 2
  return amount > leastOther ? combine(share, others, (value, other) => value * (1 - other)) : share
}

const awayFrom = ({ centre, size }: Pick<Wearer, 'centre' | 'size'>, x: number, y: number): number =>
  Math.hypot((x - centre.x) / 0.85, (y - centre.y) / (y > centre.y ? 2.4 : 1.1)) / size

/** How light the hair above the brows is; null under a hat. */
function lightOfCrown({ light, picture: { width } }: Study, face: FaceStudy, core: Values): number | null {
  const brows = face.at(9)
  const crown = core.map((value, at) =>
    at < brows.y * width && Math.abs((at % width) - face.centre.x) < 0.6 * face.size ? value : 0,
  )
  return sumOf(crown) > 0.03 * face.size ** 2 ? statisticsOf(light, crown).mean + 0.02 : null
}
