import { type Head, isBesideFace } from '@server/generator/hair/head'
import { apart, unlike } from '@server/generator/hair/likeness'
import { middleOf } from '@server/generator/hair/shoulders'
import { weaveOf } from '@server/generator/hair/weave'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface Hidden {
  /** What hair hides, and the part of it that belongs to the body. */
  hole: Values
  onBody: Values
  /** The height of the body's outline in each column. */
  outline: Values
}

/** In shares of the face's size: how finely clothes are told apart, and how far beside the neck somebody's own end. */
const [step, own] = [0.04, 1.6]
const mostSamples = 300
/** A cloth smaller than this share of all that is seen of the clothes is a print or a seam. */
const leastCloth = 0.1
/** Shoulders lie here, beside the neck and below their line, in shares of the face's size. */
const shoulder = { from: 0.45, to: 1.1, deep: 0.3 }
/** They are alike: if one shows less than this share of the other, it is thought of as its mirror. */
const leastSeen = 0.4
/** Where they are dressed, skin ends between these, in shares of the face's size from the foot of the neck. */
const neckline = { from: 0.34, ends: 0.44 }
const mostBare = 0.12
/** Prints change the light on clothes by more than this share of it. */
const mostSeams = 0.3
/** Straps and the like are smaller than this, in squares of the face's size. */
const leastAround = 0.05
/** The collar of a jumper or a T-shirt, in shares of the face's size, and how much darker its seam is. */
const collar = { wide: 0.045, dark: 0.13 }
/** How sharply one cloth ends on the next. */
const border = 0.02

/** The colours of some stuff, also where nothing is seen of it. */
export function goingOn(picture: Picture, size: number, stuff: Values): Values[] {
  const { width, height } = picture
  const soft = (values: Values) => blurred(values, width, height, size * 0.02)
  const share = soft(stuff)
  const even = planesOf(picture).map((plane) =>
    combine(soft(product(plane, stuff)), share, (sum, all) => sum / (all + 1e-5)),
  )
  return spanned(even, stuff, width, height)
}

/** What is seen of the skin below the face and of each cloth, away from the hair and its shade. */
function stuffsOf(head: Head, { hole, outline }: Hidden): Values[] {
  const { picture, face, parts, across, down, chin } = head
  const { width, height } = picture
  const near = blurred(parts.hair, width, height, face.size * 0.025)
  const seen = (stuff: Values) =>
    stuff.map((value, at) => {
      const isBody = down[at]! > chin - 0.02 || Math.floor(at / width) > outline[at % width]!
      return value > 0.9 && isBody && !hole[at] && near[at]! < 0.05 && Math.abs(across[at]!) < own ? 1 : 0
    })
  const skin = seen(parts.allSkin).map((value, at) =>
    value && parts.face[at]! < 0.1 && !isBesideFace(head, at) ? 1 : 0,
  )
  return [skin, ...clothsIn(picture, face.size, seen(parts.clothes))]
}

/** Clothes, parted by their colours: a cardigan and the shirt below it. */
function clothsIn(picture: Picture, size: number, clothes: Values): Values[] {
  const { width, height } = picture
  const soft = (values: Values) => blurred(values, width, height, size * step)
  const share = soft(clothes)
  const planes = planesOf(picture).map((plane) =>
    combine(soft(product(plane, clothes)), share, (sum, all) => sum / (all + 1e-4)),
  )
  const colourAt = (at: number) => planes.map((plane) => plane[at]!) as unknown as Colour
  const places = Array.from(clothes.keys()).filter((at) => clothes[at])
  const samples = places.filter((_, index) => index % Math.ceil(places.length / mostSamples) === 0).map(colourAt)
  const cloths: Colour[] = []
  for (let left = samples; left.length > samples.length * leastCloth; ) {
    const alike = left.map((one) => left.filter((other) => apart(one, other) < unlike))
    const largest = alike.reduce((most, found) => (found.length > most.length ? found : most))
    if (largest.length < samples.length * leastCloth) break
    cloths.push(left[alike.indexOf(largest)]!)
    left = left.filter((one) => !largest.includes(one))
  }
  if (cloths.length < 2) return [clothes]
  const found = cloths.map(() => new Float32Array(clothes.length))
  for (const at of places) {
    const ways = cloths.map((cloth) => apart(colourAt(at), cloth))
    found[ways.indexOf(Math.min(...ways))]![at] = 1
  }
  return found
}

/**
 * The body behind the hair: skin and each cloth go on until they meet, so a neckline runs on between the places where it
 * is seen. They are as calm there as nobody would look at them.
 */
export function wornBehind(head: Head, hidden: Hidden): Picture {
  const { picture, face } = head
  const { width, height } = picture
  const { size } = face
  const stuffs = stuffsOf(head, hidden)
  const likely = goingOnAs(head, hidden, stuffs)
  const shares = likely.map((one, index) =>
    one.map((value, at) => {
      let next = 0
      for (const [other, values] of likely.entries()) if (other !== index) next = Math.max(next, values[at]!)
      return smoothStep(value - next, -border, border)
    }),
  )
  const noise = grain(width, height, 5)
  const looks = stuffs.map((stuff, index) => {
    const light = statisticsOf(
      combine(picture.green, blurred(picture.green, width, height, 1.5), (one, even) => Math.abs(one - even)),
      stuff,
    )
    const rough = Math.min(0.02, light.mean)
    const threads = index > 0 ? weaveOf(picture, size, stuff, hidden.onBody) : null
    const weave = threads ?? noise.map((value) => value * rough)
    return { colours: goingOn(picture, size, stuff), weave }
  })
  // The seam of a collar runs along the neck.
  const beside = blurred(shares[0]!, width, height, size * collar.wide)
  const seamAt = (at: number) => 1 - collar.dark * Math.exp(-(((beside[at]! - 0.11) / 0.05) ** 2))
  const [red, green, blue] = planesOf(picture).map((plane, channel) =>
    plane.map((value, at) => {
      if (!hidden.onBody[at]) return value
      let [sum, all] = [0, 1e-6]
      for (const [index, { colours, weave }] of looks.entries()) {
        const share = shares[index]![at]!
        sum += share * (colours[channel]![at]! + weave[at]!) * (index ? seamAt(at) : 1)
        all += share
      }
      return clamp(sum / all)
    }),
  ) as [Values, Values, Values]
  return { ...picture, red, green, blue }
}

/** Whether the clothes around the hair are so plain that one can tell how they go on; prints and lace would be made up. */
export function isPlain(head: Head, hidden: Hidden): boolean {
  const { picture, light, face } = head
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, face.size * reach)
  const [, ...cloths] = stuffsOf(head, hidden)
  const near = soft(hidden.onBody, 0.15)
  const around = near.map((value, at) => (value > 0.02 && cloths.some((cloth) => cloth[at]) ? 1 : 0))
  if (sumOf(around) < leastAround * face.size ** 2) return true
  const seams = combine(light, soft(light, 0.05), (value, even) => Math.abs(value - even))
  return statisticsOf(seams, around).mean < mostSeams * statisticsOf(light, around).mean
}

/** How likely each stuff goes on at each place. */
function goingOnAs({ picture, face }: Head, { onBody, outline }: Hidden, stuffs: Values[]): Values[] {
  const { width, height } = picture
  const { size } = face
  const middle = Math.round(middleOf(face))
  const outOf = (at: number) => Math.abs((at % width) - middle) / size
  const seen = stuffs.reduce((sum, stuff) => combine(sum, stuff, (one, other) => one + other))
  const onShoulders = (stuff: Values, side: number) =>
    sumOf(
      stuff.map((value, at) => {
        const [x, y] = [at % width, Math.floor(at / width)]
        const isShoulder =
          outOf(at) > shoulder.from && outOf(at) < shoulder.to && y < outline[x]! + shoulder.deep * size
        return isShoulder && (x - middle) * side > 0 ? value : 0
      }),
    )
  const [left, right] = [onShoulders(seen, -1), onShoulders(seen, 1)]
  // A raised hand passes for a bare shoulder: the other one is worth more.
  const isClosed = [left, right].some(
    (all, index) => all > 0 && onShoulders(stuffs[0]!, index ? 1 : -1) < mostBare * all,
  )
  const hidden = left < leastSeen * right ? -1 : right < leastSeen * left ? 1 : 0
  const near = blurred(seen, width, height, size * 0.06)
  const foot = Math.min(
    ...[-1, 1].map((side) => outline[clamp(Math.round(middle + side * 0.36 * size), 0, width - 1)]!),
  )
  const neck = neckSeen(stuffs[0]!, width, middle, foot, size)
  return spanned(stuffs, seen, width, height).map((share, index) =>
    share.map((value, at) => {
      if (!onBody[at]) return value
      const [x, y] = [at % width, Math.floor(at / width)]
      const across = 2 * middle - x
      const isAlike = (x - middle) * hidden > 0 && across >= 0 && across < width
      const other = isAlike ? clamp(Math.round(y - outline[x]! + outline[across]!), 0, height - 1) * width + across : at
      const likely = mix(value, share[other]!, smoothStep(near[at]!, 0.25, 0))
      if (index || !isClosed) return likely
      return likely * smoothStep(Math.hypot((x - neck) / size, (y - foot) / size), neckline.ends, neckline.from)
    }),
  )
}

/** The middle of the neck as the photo shows it between the hair: a face can stand beside it. */
function neckSeen(skin: Values, width: number, middle: number, foot: number, size: number): number {
  let [sum, all] = [0, 0]
  for (let at = 0; at < skin.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    if (!skin[at] || Math.abs(x - middle) > 0.45 * size || Math.abs(y - foot) > 0.3 * size) continue
    sum += x
    all++
  }
  return all > 0.01 * size ** 2 ? sum / all : middle
}
