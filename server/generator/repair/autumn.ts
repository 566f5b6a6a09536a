import type { Study } from '@server/generator/faces/study'
import { greeneryIn, leastGreenery } from '@server/generator/looks/season'
import { whereaboutsOf } from '@server/generator/models/whereabouts'
import { blended, over } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom, pick, randomFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { luminanceOf } from '@server/generator/pixels/values'
import { horizonOf, landBelow } from '@server/generator/repair/ground'
import { skyOf } from '@server/generator/repair/sky'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** From birches to maples: how much of each colour a leaf takes of its light. */
const foliage = [
  [1.55, 1.12, 0.3],
  [1.62, 0.8, 0.22],
  [1.4, 0.5, 0.2],
] as const
/** Grass only gets tired. */
const grass = [1.18, 1.03, 0.5] as const

/**
 * Trees in the colours of autumn, tired lawns with leaves on them, and a low sun; people keep their colours. `null` in a
 * room.
 */
export async function inAutumn(study: Study, seed: number): Promise<Picture | null> {
  const { picture, person } = study
  const { width, height } = picture
  const place = await whereaboutsOf(picture, person)
  const leaves = greeneryIn(picture, person, -0.06)
  const isGreen = sumOf(leaves) > leaves.length * leastGreenery
  const isOutside = place === 'outside' || place === 'by water' || (isGreen && place === 'unknown')
  if (!isOutside && !(await skyOf(study))) return null
  const earthy = greeneryIn(picture, person, -0.4)
  const land = await landBelow(picture, person, {
    earthy,
    horizon: horizonOf(study, width),
    paths: 0,
  })
  const light = luminanceOf(picture)
  const noise = noiseFrom(seed)
  const size = Math.max(width, height)
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < leaves.length; at++) {
    // Needles are blue and dark, and stay green.
    const needles = smoothStep((picture.green[at]! - picture.blue[at]!) / (picture.green[at]! + 0.02), 0.16, 0.3)
    const share = leaves[at]! * mix(needles, 1, land[at]!)
    if (share < 0.01) continue
    // Each tree has its own colour, and none only one.
    const own = layered(noise, (at % width) / (size * 0.12), Math.floor(at / width) / (size * 0.12), 3)
    const way = clamp((own - 0.28) / 0.44) * (foliage.length - 1)
    const [from, to] = [foliage[Math.floor(way)]!, foliage[Math.ceil(way)]!]
    for (const [index, plane] of planes.entries()) {
      const tree = Math.min(1, light[at]! * mix(from[index]!, to[index]!, way % 1) + 0.01)
      const lawn = Math.min(1, light[at]! * grass[index]!)
      plane[at] = mix(plane[at]!, mix(tree, lawn, land[at]!), share * mix(0.92, 0.6, land[at]!))
    }
  }
  const mild = blended(graded(result, { warmth: isGreen ? 0.16 : 0.36, saturation: 1.05 }), result, person)
  // How large a leaf is, only people tell.
  return isGreen && study.faces.length ? over(mild, await fallenLeaves(land, person, width, height, seed)) : mild
}

const tones = ['#d9932b', '#c8641f', '#a63d1c', '#e0b23f', '#8a4a20']

/** On the ground, smaller and closer together the farther away they lie. */
async function fallenLeaves(land: Values, person: Values, width: number, height: number, seed: number) {
  const random = randomFrom(seed)
  const first = land.findIndex((value) => value > 0.5) / width
  const shapes: string[] = []
  for (let tries = 0; tries < 2600 && first >= 0; tries++) {
    const [x, y] = [random() * width, first + random() ** 1.4 * (height - first)]
    const at = Math.floor(y) * width + Math.floor(x)
    if (!(land[at]! > 0.6) || person[at]! > 0.2) continue
    const near = (y - first) / Math.max(1, height - first)
    const long = Math.max(width, height) * (0.0012 + 0.0085 * near) * (0.7 + random() * 0.6)
    shapes.push(
      `<path transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) scale(1 .5) rotate(${(random() * 360).toFixed(0)}) scale(${(long / 10).toFixed(3)})" d="M0-10C6-6 7 2 0 10C-7 2-6-6 0-10Z" fill="${pick(random, tones)}" opacity="${(0.55 + random() * 0.4).toFixed(2)}"/>`,
    )
  }
  const layer = await drawn(width, height, `0 0 ${width} ${height}`, shapes.join(''))
  return { ...layer, alpha: layer.alpha!.map((value, at) => value * smoothStep(person[at]!, 0.4, 0.1)) }
}
