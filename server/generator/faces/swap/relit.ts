import { oval } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf } from '@server/generator/faces/swap/areas'
import type { Lit } from '@server/generator/faces/swap/light'
import { slopesOf } from '@server/generator/faces/swap/relief'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { clamp } from '@/platform/numbers'

/** A face and which way its skin looks at each place. */
interface Shaded extends Lit {
  face: FaceStudy
}

/** What light from all sides adds up to on a surface that looks one way. */
const lampsOn = (x: number, y: number, z: number): number[] => [1, x, y, z, x * y, y * z, x * z, x * x - y * y, z * z]
/** No lamp is guessed from a few places. */
const doubt = 0.01
/** As logarithms: a lamp that is only guessed may throw a shade sooner than a gleam. */
const [mostDarker, mostBrighter] = [0.4, 0.18]

/** The light on skin by the way it looks, as far as the place tells. */
function lampsOf({ picture, skin, face }: Shaded): (x: number, y: number, z: number) => number {
  const { width, height } = picture
  const { planes, known } = slopesOf(face, width, height)
  const light = luminanceOf(picture)
  const count = 9
  const [sums, wanted] = [new Float64Array(count * count), new Float64Array(count)]
  let total = 0
  for (let at = 0; at < light.length; at += 3) {
    const weight = skin[at]! * known[at]!
    if (weight < 0.3) continue
    const lamps = lampsOn(planes[0][at]!, planes[1][at]!, planes[2][at]!)
    const value = Math.log(light[at]! + 0.01)
    total += weight
    for (let i = 0; i < count; i++) {
      wanted[i]! += weight * lamps[i]! * value
      for (let j = 0; j < count; j++) sums[i * count + j]! += weight * lamps[i]! * lamps[j]!
    }
  }
  for (let i = 1; i < count; i++) sums[i * count + i]! += total * doubt
  const found = new Float64Array(count)
  for (let round = 0; round < 400; round++)
    for (let i = 0; i < count; i++) {
      let rest = wanted[i]!
      for (let j = 0; j < count; j++) if (j !== i) rest -= sums[i * count + j]! * found[j]!
      found[i] = rest / (sums[i * count + i]! + 1e-6)
    }
  return (x, y, z) => lampsOn(x, y, z).reduce((sum, lamp, index) => sum + lamp * found[index]!, 0)
}

/** A face whose nose, cheeks and chin throw the shades that the lamps there would give them, in place of those it came with. */
export function relit(own: Shaded, there: Shaded): Picture {
  const { width, height } = own.picture
  const [from, to] = [lampsOf(own), lampsOf(there)]
  const { planes, known } = slopesOf(own.face, width, height)
  const area = areaOf(own.face, width, height)(oval, 0.93, 0.04)
  const gain: Values = area.map((share, at) => {
    if (!share || !known[at]) return 1
    const [x, y, z] = [planes[0][at]!, planes[1][at]!, planes[2][at]!]
    const change = to(x, y, z) - from(x, y, z)
    const most = change < 0 ? mostDarker : mostBrighter
    return Math.exp(share * most * Math.tanh(change / most))
  })
  return mapPlanes(own.picture, (plane) => plane.map((value, at) => clamp(value * gain[at]!)))
}
