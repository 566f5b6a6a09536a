/*
 * Shapes the lower edge of cut hair, first as coverage per pixel and at last as colour. withEnds
 * thins the hair's alpha towards a line, withoutCrumbs takes such an alpha and drops what no
 * longer hangs on the head, and withStrays draws on the picture in which the hair is already laid,
 * so it has to come last. Places are compared through the head's across and down maps, in shares
 * of the face's size with down growing towards the chin, so the limits hold at any resolution.
 */
import { flowOf, type Head, isBesideFace } from '@server/generator/hair/head'
import { strand } from '@server/generator/pixels/dabs'
import { copyOf, type Picture, type Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { mix, smoothStep } from '@/platform/numbers'

type Hair = Picture & { alpha: Values }

interface Ends {
  /** Where they lie, and how much their lengths differ, in shares of the face's size. */
  line: number
  ragged: number
}

/** New ends: thousands of thin lines run down the hair, each as far as its lock and its own length let it. */
export function withEnds(head: Head, hair: Hair, { line, ragged }: Ends): Values {
  const { width, height } = hair
  const { face, across, down } = head
  const { size } = face
  // The ends rise towards the sides: with line at 0.6 they lie at 0.6 up to 0.4 from the middle,
  // and at 0.5 from 1 outwards.
  const endAt = (toSide: number) => line - 0.1 * smoothStep(Math.abs(toSide), 0.4, 1)
  const flow = flowOf(head, hair)
  const [random, noise] = [randomFrom(7), noiseFrom(7)]
  // The share of each pixel that no line has covered yet. Lines multiply it, so their order does
  // not matter and it never falls below zero: two full hits leave 0.74 × 0.74, about 0.55.
  const open = new Float32Array(hair.alpha.length).fill(1)
  for (let strands = size * 130; strands > 0; strands--) {
    const place = (random() * 2 - 1) * 1.7
    const lock = noise(place * 6 + 50, 3) * 0.65 + noise(place * 22 + 9, 7) * 0.35 - 0.5
    // The fourth power leaves most lines near their lock's length and makes a few much shorter:
    // with ragged 0.1, a draw of 0.5 takes off 0.015, one near 1 almost 0.24.
    const last = endAt(place) + ragged * (lock * 1.1 + (random() - 0.5) * 1.1 - random() ** 4 * 2.4)
    let { x, y } = head.at(place, endAt(place) - 0.25 * (0.9 + random() * 0.6))
    for (let step = 0; step < size; step++) {
      // The margin keeps all four pixels written below inside the picture, even after a step of
      // 0.8 pixels. Put as a negation, the test also stops a line whose position has become NaN.
      if (!(x > 1 && y > 1 && x < width - 2 && y < height - 2)) break
      const at = Math.round(y) * width + Math.round(x)
      const left = last - down[at]!
      if (left < 0) break
      const [dx, dy] = [mix(flow.x[at]!, face.down.x, 0.45), mix(flow.y[at]!, face.down.y, 0.45)]
      const way = 0.8 / (Math.hypot(dx, dy) || 1)
      x += dx * way
      y += dy * way
      // A line fades as it nears its own end, and its cover is shared among the four pixels around
      // its position by closeness, so that slanting lines show no stairs.
      const cover = 0.26 * smoothStep(left, 0, ragged * 1.2)
      const [leftmost, top] = [Math.floor(x), Math.floor(y)]
      const [u, v, to] = [x - leftmost, y - top, top * width + leftmost]
      open[to]! *= 1 - cover * (1 - u) * (1 - v)
      open[to + 1]! *= 1 - cover * u * (1 - v)
      open[to + width]! *= 1 - cover * (1 - u) * v
      open[to + width + 1]! *= 1 - cover * u * v
    }
  }
  // Whole hair fades out between 0.28 and 0.14 above the ends, and the lines carry on from there.
  // Both only scale the old alpha, so no hair appears where there was none.
  const alpha = hair.alpha.map((value, at) => {
    const end = endAt(across[at]!)
    return value * Math.max(smoothStep(down[at]!, end - 0.14, end - 0.28), smoothStep(1 - open[at]!, 0.02, 0.9))
  })
  // Drawn in, the outermost lock ends in a thorn.
  const [around, wider] = [0.045, 0.09].map((reach) => blurred(alpha, width, height, size * reach)) as [Values, Values]
  return alpha.map((value, at) => {
    const low = smoothStep(down[at]!, line - 0.15, line)
    // Blurred alpha tells how much hair surrounds a place: a lone tip has little and fades. The
    // wider test comes in only over the last 0.15 above the line.
    return down[at]! > line - 0.3
      ? value * smoothStep(around[at]!, 0.12, 0.38) * mix(1, smoothStep(wider[at]!, 0.14, 0.36), low)
      : value
  })
}

/** Locks that lost their hold, and what hung together with a neighbour's hair; what is tucked behind an ear still holds. */
export function withoutCrumbs(head: Head, alpha: Values, ears: Values): Values {
  const { face, picture, across, down } = head
  const { width, height } = picture
  const { size } = face
  const step = Math.max(1, size * 0.012)
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  // Ears count as hair only for finding what hangs together; the returned alpha is still made from
  // the hair alone.
  const held = alpha.map((value, at) => (isBesideFace(head, at) ? Math.max(value, ears[at]!) : value))
  const inside = Uint8Array.from(reducedValues(held, width, height, w, h), (value) => (value > 0.3 ? 1 : 0))
  const crown = down.map((value, at) => (value < -0.35 && Math.abs(across[at]!) < 0.8 ? 1 : 0))
  const seeds = Uint8Array.from(reducedValues(crown, width, height, w, h), (value) => (value > 0.5 ? 1 : 0))
  const kept = Float32Array.from(piecesOn(inside, seeds, w, h))
  // Blurring the coarse mask and accepting low values widens it a little, so that soft edges of
  // kept locks are not clipped to its cells.
  const near = stretchedValues(blurred(kept, w, h, 1.5), w, h, width, height)
  return alpha.map((value, at) => value * smoothStep(near[at]!, 0.02, 0.2))
}

/** Single hairs leave every cut: short ones around its ends, in the colour of the hair that they come from. */
export function withStrays(head: Head, picture: Picture, hair: Hair, line: number): Picture {
  const { width, alpha } = hair
  const { face, across, down } = head
  const { size } = face
  const flow = flowOf(head, hair)
  const random = randomFrom(11)
  const layer: Picture = { ...copyOf(picture), alpha: new Float32Array(alpha.length).fill(1) }
  const ends: number[] = []
  // Half-covered pixels are the hair's edge. At the sides the search begins higher, 0.4 above the
  // line instead of 0.1, as the outline there runs upwards.
  for (let at = 0; at < alpha.length; at++)
    if (alpha[at]! > 0.35 && alpha[at]! < 0.85 && down[at]! > line - (Math.abs(across[at]!) > 0.6 ? 0.4 : 0.1))
      ends.push(at)
  // Without any edge pixel there is nothing to draw from, and the colour lookups below would fail.
  for (let count = ends.length ? 45 : 0; count > 0; count--) {
    const at = ends[Math.floor(random() * ends.length)]!
    const [x, y] = [at % width, Math.floor(at / width)]
    // The cube keeps most hairs short: a draw of 0.5 gives about 0.029 of the face's size, while
    // the longest come near 0.09.
    const long = size * (0.02 + 0.07 * random() ** 3)
    // Six in ten lean away from the middle, the others towards it.
    const out = Math.sign(across[at]!) * (random() - 0.4) * 0.6
    const [dx, dy] = [
      mix(flow.x[at]!, face.down.x, 0.4) + out * face.right.x,
      mix(flow.y[at]!, face.down.y, 0.4) + out * face.right.y,
    ]
    // Each hair starts half its length back along its way, so that its root lies within the hair.
    const way = long / (Math.hypot(dx, dy) || 1)
    strand(
      layer,
      { x: x - dx * way * 0.5, y: y - dy * way * 0.5 },
      { x: x + dx * way, y: y + dy * way },
      (random() - 0.5) * long * 0.5,
      size * 0.002,
      [hair.red[at]!, hair.green[at]!, hair.blue[at]!],
      0.08 + 0.14 * random(),
    )
  }
  return { ...layer, alpha: undefined }
}
