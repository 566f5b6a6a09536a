import { carriedOn, type Stuff } from '@server/generator/hair/carried'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import { hiddenByHair, withCollar, withLostLocks } from '@server/generator/hair/hidden'
import { bodyBehind, middleOf } from '@server/generator/hair/shoulders'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** How much of each pixel had to be thought up. */
  hole: Values
}

/**
 * What hair hides is partly the place, partly clothes and partly skin. Each is continued from what is seen of itself, up to
 * the line that shoulders have: all at once, a jumper would go up to the ears or a wall through an arm.
 */
export function behindHair(known: Head, person: Values): BehindHair {
  const { head: dressed, neckline } = withCollar(known, person)
  const head = { ...dressed, parts: { ...dressed.parts, hair: withLostLocks(dressed, person) } }
  const { picture, face, parts } = head
  const { width, height } = picture
  const { size } = face
  const hole = hiddenByHair(head, person)
  const body = bodyBehind(head, hole)
  const isBody = (at: number) => body[at]! > 0.5
  const part = (counts: (at: number) => boolean) => hole.map((value, at) => (value && counts(at) ? 1 : 0))
  // Both holes reach a little over the line between them.
  const wider = (values: Values) =>
    blurred(values, width, height, Math.max(1, size * 0.02)).map((value, at) => (hole[at] && value > 0.02 ? 1 : 0))
  const hair = (at: number) => parts.hair[at]! > 0.05

  // People, and hair above all, would go on in the place.
  const somebody = person.map((value, at) => Math.max(value, parts.hair[at]!, body[at]!))
  const onPlace = wider(part((at) => !isBody(at)))
  const isWall = (at: number) =>
    !hole[at] && somebody[at]! < 0.3 && parts.hair[at]! + parts.allSkin[at]! + parts.face[at]! < 0.05
  const place = continued(head, {
    seen: hole.map((_, at) => (isWall(at) ? 1 : 0)),
    open: onPlace,
    fineness: 0.8,
    isLevel: true,
  })

  const onBody = wider(part(isBody))
  const cloth = parts.clothes.map((value, at) => (hole[at] || hair(at) ? 0 : smoothStep(value, 0.8, 1)))
  const skin = bareBody(head, hole)
  const clothed = continued(head, { seen: plainOf(picture, cloth, size), open: onBody, fineness: 0.12 })
  // Beside hair skin lies in its shade, which would go on as a stain.
  const shade = blurred(hole, width, height, size * 0.07)
  const lit = skin.map((value, at) => (shade[at]! < 0.22 ? value : 0))
  const bare = continuedSkin(head, lit.includes(1) ? lit : skin, body)
  const isSkin = skinBehind(head, { skin, cloth, open: onBody })
  const seam = blurred(
    isSkin.map((value, at) => (value > 0.5 && head.down[at]! < neckline(head.across[at]!) ? 1 : 0)),
    width,
    height,
    Math.max(0.7, size * 0.008),
  )
  const wholeBody = blended(clothed, bare, seam)
  const line = blurred(body, width, height, Math.max(0.7, size * 0.007))
  const shaded = shadedSkin(head, { skin, hole, shade, bare })
  const thought = blended(
    place,
    blended(wholeBody, bare, shaded.map(Math.ceil)),
    line.map((value, at) => (shaded[at] ? 1 : hole[at] ? smoothStep(value, 0.2, 0.8) : 0)),
  )
  // Around the hair the photo itself goes over into it.
  const open = combine(hole, shaded, Math.max)
  const soft = blurred(open, width, height, size * 0.02)
  return { picture: thought, hole: open.map((value, at) => (hole[at] ? smoothStep(soft[at]!, 0.5, 0.97) : value)) }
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

/** How much of the seen skin goes with the hair, whose shade lies on it. */
function shadedSkin(
  head: Head,
  { skin, hole, shade, bare }: { skin: Values; hole: Values; shade: Values; bare: Picture },
): Values {
  const { picture, face } = head
  // Of a hand the outlines of its fingers would go.
  if (showsHand(head, skin, hole)) return new Float32Array(hole.length)
  const away = combine(bare.green, picture.green, (one, other) => Math.abs(one - other))
  const unlike = blurred(away, picture.width, picture.height, face.size * 0.02)
  return skin.map((value, at) => {
    if (hole[at] || !value) return 0
    // What differs much is no shade, but a chain or a fold; only the last of a lock does so right beside it.
    const calm = value * smoothStep(shade[at]!, 0.01, 0.3) * smoothStep(unlike[at]!, 0.1, 0.04)
    return Math.max(calm, smoothStep(shade[at]!, 0.25, 0.45))
  })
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

/** Necks are smooth; fingers have outlines. */
function showsHand({ picture: { width, height, green }, face: { size } }: Head, skin: Values, hole: Values): boolean {
  const beside = blurred(hole, width, height, size * 0.02)
  const even = blurred(green, width, height, size * 0.015)
  let [smooth, lines] = [0, 0]
  for (let at = 0; at < green.length; at++) {
    if (skin[at]! < 0.9 || beside[at]! > 0.02) continue
    if (Math.abs(green[at]! / even[at]! - 1) > 0.06) lines++
    else smooth++
  }
  return smooth > 0.05 * size ** 2 && lines > 0.03 * smooth
}

/** Necklines and straps go on to where they are seen again; what hair hides wholly is like the other side of the body. */
function skinBehind(
  { picture: { width, height }, face }: Head,
  { skin, cloth, open }: { skin: Values; cloth: Values; open: Values },
): Values {
  const known = combine(skin, cloth, Math.max)
  const near = blurred(known, width, height, face.size * 0.06)
  const middle = middleOf(face)
  const sure = known.slice()
  const firm = blurred(cloth, width, height, face.size * 0.02)
  for (let at = 0; at < open.length; at++) {
    if (!open[at] || near[at]! > 0.1) continue
    const x = at % width
    const other = Math.round(2 * middle) - x
    // Bare skin there can be a hand.
    if (other >= 0 && other < width && firm[at - x + other]! > 0.8) sure[at] = 1
  }
  return spanned([skin], sure, width, height)[0]!
}

/** Skin is calm: its light goes on softly from where no hair throws its shade, and turns away towards its outline. */
function continuedSkin({ picture, face: { size }, parts }: Head, seen: Values, body: Values): Picture {
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const share = soft(seen, 0.06)
  const inner = soft(body, 0.05)
  const even = planesOf(picture).map((plane) =>
    combine(soft(product(plane, seen), 0.06), share, (sum, near) => sum / (near + 1e-5)),
  )
  // Where the neck is seen, it has its own shade under the jaw.
  const under = combine(soft(parts.face, 0.09), soft(seen, 0.12), (jaw, own) =>
    mix(1, 0.72, smoothStep(jaw, 0, 0.5) * smoothStep(own, 0.4, 0)),
  )
  const [red, green, blue] = spanned(even, seen, width, height).map((plane) =>
    plane.map((value, at) => clamp(value * under[at]! * mix(0.75, 1, smoothStep(inner[at]!, 0.45, 0.98)))),
  ) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}

/** The picture with more of one stuff; `fineness` is a share of the face's size. */
function continued(
  { picture, face }: Head,
  { fineness, ...stuff }: Pick<Stuff, 'seen' | 'open' | 'fineness' | 'isLevel'>,
): Picture {
  const { width, height } = picture
  const [red, green, blue] = carriedOn(planesOf(picture), {
    ...{ width, height, ...stuff },
    fineness: fineness * face.size,
    middle: middleOf(face),
  }) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}
