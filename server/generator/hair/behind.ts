import { carriedOn, type Stuff } from '@server/generator/hair/carried'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import { hiddenByHair, withCollar, withLostLocks } from '@server/generator/hair/hidden'
import { bodyBehind, middleOf } from '@server/generator/hair/shoulders'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** How much of each pixel had to be thought up. */
  hole: Values
  /** The hair with the thin locks that lie apart. */
  hair: Values
}

/**
 * What hair hides is partly the place, partly clothes and partly skin. Each is continued from what is seen of itself, up to
 * the line that shoulders have: all at once, a jumper would go up to the ears or a wall through an arm.
 */
export async function behindHair(known: Head, person: Values): Promise<BehindHair> {
  const { head: dressed, neckline } = withCollar(known, person)
  const head = { ...dressed, parts: { ...dressed.parts, hair: withLostLocks(dressed, person) } }
  const { picture, face, parts } = head
  const { width, height } = picture
  const { size } = face
  const hole = hiddenByHair(head)
  const { body, outline } = bodyBehind(head, hole)
  const isBody = (at: number) => body[at]! > 0.5
  const part = (counts: (at: number) => boolean) => hole.map((value, at) => (value && counts(at) ? 1 : 0))
  // Both holes reach a little over the line between them.
  const wider = (values: Values) =>
    blurred(values, width, height, Math.max(1, size * 0.02)).map((value, at) => (hole[at] && value > 0.02 ? 1 : 0))
  const hair = (at: number) => parts.hair[at]! > 0.05

  // People, and hair above all, would go on in the place.
  const somebody = blurred(
    person.map((value, at) => Math.max(value, parts.hair[at]!, body[at]!)),
    width,
    height,
    size * 0.015,
  )
  const onPlace = wider(part((at) => !isBody(at)))
  const place = await placeBehind(head, onPlace, somebody)

  const onBody = wider(part(isBody))
  const cloth = parts.clothes.map((value, at) => (hole[at] || hair(at) ? 0 : smoothStep(value, 0.8, 1)))
  const skin = bareBody(head, hole)
  // Beside an open neckline more skin would be made up than people show: there cloth goes on from cloth alone.
  const isOpen =
    skin.reduce((sum, value, at) => sum + (head.down[at]! > head.chin + 0.4 ? value : 0), 0) > 0.04 * size ** 2
  const clothed = isOpen
    ? continued(head, { seen: plainOf(picture, cloth, size), open: onBody, fineness: 0.2 })
    : await filledIn(picture, onBody, {
        avoid: body.map((value, at) => (value > 0.5 && parts.face[at]! < 0.05 && !hair(at) ? 0 : 1)),
        isAside: true,
      })
  const bare = continuedSkin(head, skin, { body, hole })
  const isSkin = skinBehind(head, { skin, cloth, open: onBody, outline })
  const seam = blurred(
    isSkin.map((value, at) => (value > 0.5 && head.down[at]! < neckline(head.across[at]!) ? 1 : 0)),
    width,
    height,
    Math.max(0.7, size * 0.008),
  )
  const line = blurred(body, width, height, Math.max(0.7, size * 0.007))
  const thought = blended(
    place,
    isOpen ? blended(clothed, bare, seam) : clothed,
    line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0)),
  )
  // Around the hair the photo itself goes over into it.
  const soft = blurred(hole, width, height, size * 0.015)
  return { picture: thought, hair: parts.hair, hole: hole.map((value, at) => value * smoothStep(soft[at]!, 0.5, 0.9)) }
}

/** Each side of somebody is like what lies beside it. */
async function placeBehind({ picture, face }: Head, open: Values, somebody: Values): Promise<Picture> {
  const middle = middleOf(face)
  let place = picture
  for (const side of [-1, 1]) {
    const isHere = (at: number) => ((at % picture.width) - middle) * side > 0
    const here = open.map((value, at) => (isHere(at) ? value : 0))
    const avoid = somebody.map((value, at) => (value > 0.1 || !isHere(at) ? 1 : 0))
    place = await filledIn(place, here, { avoid, isAside: true })
  }
  return place
}

/** Embroidery, a print or a button is there once: cloth goes on from its ground, whose colours are found all over it. */
export function plainOf(picture: Picture, cloth: Values, size: number): Values {
  const { width, height, red, green, blue } = picture
  const steps = 32
  const tints = new Float32Array(steps ** 2)
  const tintOf = (at: number) => {
    const [warm, cold] = [red[at]! - green[at]!, blue[at]! - green[at]!].map((value) => Math.round((value + 1) * 15.5))
    return warm! * steps + cold!
  }
  let total = 1
  for (let at = 0; at < cloth.length; at++) {
    if (cloth[at]! < 0.5) continue
    tints[tintOf(at)]!++
    total++
  }
  const common = blurred(tints, steps, steps, 1)
  const rare = cloth.map((value, at) => (value > 0.5 && common[tintOf(at)]! < total * 0.004 ? 1 : 0))
  const near = blurred(rare, width, height, size * 0.03)
  const plain = cloth.map((value, at) => (near[at]! > 0.12 ? 0 : value))
  // What is made of rare colours has no other ground.
  return plain.reduce((sum, value) => sum + value, 0) > total * 0.5 ? plain : cloth
}

/** Skin of neck and shoulders that surely is seen; hands before them and the face have a light of their own. */
function bareBody(head: Head, hole: Values): Values {
  const { parts, down, chin } = head
  const { width, height } = head.picture
  const near = blurred(parts.hair, width, height, head.face.size * 0.015)
  return parts.allSkin.map((value, at) =>
    hole[at] || near[at]! > 0.03 || parts.face[at]! > 0.1 || down[at]! < chin - 0.02 || isBesideFace(head, at)
      ? 0
      : smoothStep(value, 0.8, 1),
  )
}

/**
 * Necklines and straps go on to where they are seen again. A neck is bare up to its foot; clothes that are seen on a
 * shoulder begin there, and what hair hides wholly is like the other side of the body.
 */
function skinBehind(
  { picture: { width, height }, face, chin, down }: Head,
  { skin, cloth, open, outline }: { skin: Values; cloth: Values; open: Values; outline: Values },
): Values {
  const { size } = face
  const known = combine(skin, cloth, Math.max)
  const near = blurred(known, width, height, size * 0.06)
  const middle = middleOf(face)
  const bare = skin.slice()
  const sure = known.slice()
  const firm = blurred(cloth, width, height, size * 0.02)
  // Along the outline: is the shoulder dressed where it is seen?
  const onShoulder = [-1, 1].map((side) => {
    let [dressed, naked] = [0, 0]
    for (let x = Math.round(middle + side * 0.45 * size); x >= 0 && x < width; x += side)
      for (let y = Math.round(outline[x]! + 0.05 * size); y < Math.min(height, outline[x]! + 0.2 * size); y++) {
        dressed += cloth[y * width + x]!
        naked += skin[y * width + x]!
      }
    return dressed - naked
  })
  for (let at = 0; at < open.length; at++) {
    if (!open[at] || near[at]! > 0.1) continue
    const x = at % width
    const away = Math.abs(x - middle) / size
    const dressed = onShoulder[x < middle ? 0 : 1]! || onShoulder[x < middle ? 1 : 0]!
    if (away < 0.3 && down[at]! < chin + 0.15) bare[at] = sure[at] = 1
    else if (away > 0.5 && dressed > 0 && Math.floor(at / width) < outline[x]! + 0.12 * size) sure[at] = 1
    const other = Math.round(2 * middle) - x
    // Bare skin there can be a hand.
    if (other >= 0 && other < width && firm[at - x + other]! > 0.8) sure[at] = 1
  }
  return spanned([bare], sure, width, height)[0]!
}

/** Skin is calm: its light goes on softly from where it is seen, and turns away towards its outline. */
function continuedSkin(
  { picture, face: { size } }: Head,
  seen: Values,
  { body, hole }: { body: Values; hole: Values },
): Picture {
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const share = soft(seen, 0.02)
  const inner = soft(body, 0.05)
  const deep = soft(hole, 0.05)
  const even = planesOf(picture).map((plane) =>
    combine(soft(product(plane, seen), 0.02), share, (sum, near) => sum / (near + 1e-5)),
  )
  const [red, green, blue] = spanned(even, seen, width, height).map((plane) =>
    plane.map((value, at) =>
      clamp(value * mix(1, mix(0.75, 1, smoothStep(inner[at]!, 0.45, 0.98)), smoothStep(deep[at]!, 0.5, 0.9))),
    ),
  ) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}

/** The picture with more of one stuff; `fineness` is a share of the face's size. */
function continued(
  { picture, face }: Head,
  { fineness, ...stuff }: Pick<Stuff, 'seen' | 'open' | 'fineness'>,
): Picture {
  const { width, height } = picture
  const [red, green, blue] = carriedOn(planesOf(picture), {
    ...{ width, height, ...stuff },
    fineness: fineness * face.size,
    middle: middleOf(face),
  }) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}
