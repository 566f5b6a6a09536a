import { leftBrow, leftEye, lips, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { turnOf } from '@server/generator/faces/study'
import { areaOf, belowOf, browsOf, skinOf, widened } from '@server/generator/faces/swap/areas'
import { beardArea, hangingBeard } from '@server/generator/faces/swap/bearded'
import { calmed } from '@server/generator/faces/swap/calm'
import { withEvenSkin } from '@server/generator/faces/swap/even'
import { fittedOnto, stiffAroundEyes } from '@server/generator/faces/swap/fit'
import { withForeheadLike } from '@server/generator/faces/swap/forehead'
import { withGrainOf } from '@server/generator/faces/swap/grain'
import { beardOn, closely, type Head, inMirror, leastBeard } from '@server/generator/faces/swap/head'
import { withJawOf } from '@server/generator/faces/swap/jaw'
import { joined } from '@server/generator/faces/swap/joined'
import { laidOnto } from '@server/generator/faces/swap/laid'
import { inLightOf } from '@server/generator/faces/swap/light'
import { asNarrowAs } from '@server/generator/faces/swap/narrow'
import { relit } from '@server/generator/faces/swap/relit'
import { mostAside, wholeOf } from '@server/generator/faces/swap/sides'
import { blended, stamp } from '@server/generator/pixels/blend'
import { copyOf, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { smoothStep, sumOf } from '@/platform/numbers'

/**
 * The one's face on the other's head, which takes on its jaw, but keeps hair, ears, neck and glasses and the light there.
 * Only a head that stands alone gets narrower: others beside it would be bent.
 */
export function worn(given: Head, wearer: Head, isAlone: boolean): Picture {
  const result = copyOf(wearer.picture)
  const { head, x, y } = closely(wearer)
  stamp(result, faceOn(closely(given).head, head, isAlone), x, y)
  return result
}

function faceOn(given: Head, wearer: Head, isAlone: boolean): Picture {
  const { width, height } = wearer.picture
  const [from, to] = [turnOf(given.face), turnOf(wearer.face)]
  const source = Math.abs(from - to) > Math.abs(from + to) + 0.04 ? inMirror(given) : given
  const serious = withForeheadLike(wearer, given)
  const slim = isAlone ? asNarrowAs(serious, source.face) : serious
  const target = withEvenSkin(withJawOf(slim, source.face))
  const shaped = fittedOnto(source.face, target.face)
  const isTurned = Math.abs(from) - Math.abs(to) > mostAside
  // Turned to the front, one lens in a mirror makes two of a kind.
  const places = sumOf(source.glasses) && !isTurned ? stiffAroundEyes(source.face, shaped) : shaped
  const whole = withEvenSkin(bothSides(source, target, places, isTurned))
  const { face } = whole
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const area = areaOf(face, width, height)

  // Nobody knows a brow below a fringe, whose ends cross it, and two of a kind belong together.
  const brows = [leftBrow, rightBrow].map((brow) => area(brow, 0.9))
  const keepsBrows =
    brows.some((brow) => sumOf(product(brow, whole.covered)) > sumOf(brow) * 0.4) ||
    sumOf(coveredAbove(whole, 0.03)) > aboveBrows.length / 2
  const stays = keepsBrows ? keptBrows(target) : new Float32Array(width * height)
  const hidden = cheeksHiddenOn(whole)
  const [near, far] = [even(whole.covered, 0.025), even(hidden, 0.06)]
  const seen = near.map((value, at) => smoothStep(value, 0.35, 0.01) * smoothStep(far[at]!, 0.4, 0.03))
  const region = newPart(whole, keepsBrows).map((value, at) => value * seen[at]! * (1 - stays[at]!))

  const skinOn = ({ face, covered, beard, glasses }: Head): Values => {
    // Right beside a frame or a beard lies its shade.
    const shades = combine(beard, glasses, (hairs, frame) => Math.max(smoothStep(hairs, 0.3, 0.6), frame))
    const hides = merged(
      covered,
      even(beard, 0.015),
      widened(shades, face, width, height, 0.02),
      areaOf(face, width, height)(lips, 1.3, 0.02),
    )
    return combine(skinOf(face, width, height), hides, (value, hidden) => value * (1 - hidden))
  }
  const calm = blended(calmed(target), target.picture, stays)
  // Between the hairs of a beard, and where they are hard to see, there is no skin that tells its light.
  const below = belowOf(face, 2, width)
  const isBearded = beardOn(whole.beard, face) > mostStubble
  const skin = skinOn(whole).map((value, at) => (isBearded ? value * smoothStep(below(at), 0.04, -0.04) : value))
  const there = { picture: target.picture, skin: skinOn(target), face: target.face }
  const shaded = relit({ picture: whole.picture, skin, face }, there)
  const inPlace = joined(
    inLightOf({ picture: shaded, skin }, there, face),
    calm,
    region,
    product(skin, there.skin),
    face,
  )
  const lit = withGrainOf(there, { picture: inPlace, skin }, face)
  // Locks fall over a frame, but at the temples it lies over the hair; its arms end where those of this head would.
  const locks = product(target.covered, area(oval, 0.85, 0.02))
  const frame = combine(product(whole.glasses, area(oval, 1, 0.01)), locks, (value, lock) => value * (1 - lock))
  // Hair beside a cheek throws its shade on it, which would end there without any.
  const beside = even(hidden, 0.1)
  const [bright, usual] = [lit, calm].map((picture) => even(luminanceOf(picture), 0.015)) as [Values, Values]
  const dark = combine(usual, bright, (there, own) => smoothStep(there / (own + 0.01), 1.08, 1.3))
  const shade = even(
    dark.map((value, at) => value * smoothStep(beside[at]!, 0.02, 0.12) * skin[at]!),
    0.02,
  )
  const shown = region.map((value, at) => value * (1 - shade[at]!) * (1 - target.covered[at]!))
  const hanging = hangingBeard(whole, lit, calm)
  const withBeard = combine(shown, hanging, (value, hairs) => 1 - (1 - value) * (1 - hairs))
  return blended(calm, lit, merged(withBeard, frame))
}

/** With no more hairs than this the skin is seen between them. */
const mostStubble = 0.12

/** The face with all that hair or its turn hides on one side of it taken from the other one, which a mirror shows. */
function bothSides(source: Head, target: Head, places: Point[], isTurned: boolean): Head {
  const laid = (head: Head) => laidOnto(head, target, places, isTurned)
  return wholeOf(laid(source), () => laid(inMirror(source)), isTurned ? Math.sign(turnOf(source.face)) : 0)
}

/** Where hair or a hand lies on the lower face. */
function cheeksHiddenOn({ picture: { width, height }, face, covered }: Head): Values {
  const below = belowOf(face, 168, width)
  const inside = areaOf(face, width, height)(oval, 0.93, 0.02)
  return product(covered, inside).map((value, at) => value * smoothStep(below(at), 0, 0.08))
}

/** A head that keeps its brows keeps every hair of them. */
function keptBrows({ picture: { width, height }, face }: Head): Values {
  const whole = browsOf(face, width, height).map((brow) => widened(brow, face, width, height, 0.012))
  return blurred(merged(...whole), width, height, face.size * 0.01)
}

/** From just above the brows to the chin, and as far as a beard goes: the rest of a forehead belongs to the hair around it. */
function newPart(head: Head, isBelowBrows: boolean): Values {
  const { picture, face } = head
  const { width, height } = picture
  const jaw = oval.slice(oval.indexOf(356), oval.indexOf(127) + 1)
  // Above a brow that peeps out below a fringe there is hardly any skin.
  const isFringed = coveredAbove(head, 0.08).some((value) => value > 0.5)
  const top = isBelowBrows ? 0.06 : isFringed ? -0.035 : -0.075
  const outline = grown(pointsAt(face.landmarks, [...jaw, ...aboveBrows]), 0.96).map((point, index) =>
    index < jaw.length ? point : face.from(aboveBrows[index - jaw.length]!, 0, top),
  )
  // Wrinkles and pores fade out before the outline, none of them beyond it.
  const part = filled(width, height, outline, face.size * 0.055).map((value) => smoothStep(value, 0.2, 0.95))
  const eyes = [leftEye, rightEye].map((eye) => areaOf(face, width, height)(eye, 1.4, 0.015))
  // On the far side of a turned head a brow reaches its outline: no feature ends half-way.
  const brows = isBelowBrows ? [] : browsOf(face, width, height, isFringed ? 1 : 1.2)
  return merged(part, ...eyes, ...brows, ...(beardOn(head.beard, face) > leastBeard ? [beardArea(head)] : []))
}

/** How far each place on the upper edge of the brows is hidden so far `above` it. */
const coveredAbove = ({ picture, face, covered }: Head, above: number): number[] =>
  aboveBrows.map((index) => {
    const { x, y } = face.from(index, 0, -above)
    return readSoft(covered, picture.width, picture.height, x, y)
  })
const aboveBrows = [70, 63, 105, 66, 107, 9, 336, 296, 334, 293, 300]
