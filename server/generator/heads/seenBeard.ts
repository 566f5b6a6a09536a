import { look } from '@server/generator/characters/growth'
import type { OwnHair } from '@server/generator/characters/ownHair'
import { columns, groundOf, type IntoPhoto, nowhere, placeOf, read, rows } from '@server/generator/heads/cells'
import { depthOf, type Fur, heightOf, strandsOf } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import type { Beard } from '@server/generator/heads/looks'
import type { Sculpture } from '@server/generator/heads/sculpture'
import { blurred } from '@server/generator/pixels/values'
import type { Mesh } from '@server/generator/render/mesh'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * A beard on the same head: it lies close on jaw and cheeks and hangs `below` the chin. A photo shows it in patches; what
 * is seen on the jaw reaches up to the ears.
 */
export function seenBeard(
  { beard }: OwnHair,
  into: IntoPhoto,
  head: Sculpture,
  tone: HairTone,
  { kind, below, thick }: { kind: Beard['kind']; below: number; thick: number },
  seed: number,
): { meshes: Mesh[]; covers: (x: number, y: number) => number } | null {
  if (kind === 'seen' && !beard) return null
  const { mouth, chin } = head
  const ground = groundOf(head)
  const zone = beardZone(head)
  const moustache = (x: number, y: number) =>
    smoothStep(y, head.nose - 0.5, head.nose - 0.85) *
    smoothStep(y, mouth.line(x) - 0.5, mouth.line(x) - 0.2) *
    smoothStep(Math.abs(x), mouth.half + 0.7, mouth.half + 0.3)
  const seenAt = (x: number, y: number) => {
    if (kind === 'moustache') return moustache(x, y)
    if (kind === 'full') return Math.max(moustache(x, y), clamp(1.6 * zone(x, y)))
    // Of a turned head the photo shows one cheek, and light hides the other one.
    return Math.max(look(beard!.cover, ...into(x, y)), look(beard!.cover, ...into(-x, y)))
  }
  // Stubble stays where it is seen; a beard goes on up to the ears.
  const isGrown = thick > 0.02
  const jaw = isGrown ? meanOf([3.6, 4.4, 5.2].map((x) => seenAt(x, chin + 3.4))) : 0
  const onChin = meanOf([0, 1, 2].map((x) => seenAt(x, chin + 1.3)))
  const line = mouth.line(0)
  let jawWide = 7
  while (jawWide > 3 && head.skull(jawWide, chin + 2.6, 1) > 0) jawWide -= 0.1
  const cover = Float32Array.from({ length: columns * rows }, (_, at) => {
    const [x, y] = placeOf(at)
    const side = Math.abs(x)
    if (side < mouth.half + 0.2) {
      const own = mouth.line(x)
      const lips =
        y > own ? (y - own) / (mouth.upper(x) * 1.5 + 0.05) : (own - mouth.gap(x) - y) / (mouth.lower(x) * 1.6 + 0.08)
      if (lips < 1) return 0
    }
    // From the jaw on it gets narrower, down to a round end.
    const down = clamp((chin + 2.6 - y) / (3.2 + below))
    const hangs =
      y < chin + 2.6
        ? onChin *
          smoothStep(side, jawWide * Math.sqrt(1 - down * down) + 0.1, jawWide * Math.sqrt(1 - down * down) - 0.3)
        : 0
    if (ground[at] === nowhere) return hangs
    const own = seenAt(x, y)
    const inside = -head.skull(x, y, -1.2)
    if (inside < -0.1 && y > chin + 2) return 0
    const band = smoothStep(inside, 1.4, 0.9) * smoothStep(y, 1.6, 0.9)
    const chinPart = smoothStep(y, line - 1.2, line - 1.6) * smoothStep(side, 4.2, 3.4)
    return Math.max(own, smoothStep(jaw, 0.35, 0.8) * band, onChin * chinPart, hangs)
  })
  // It is even, with a soft edge on the cheeks.
  const closed = blurred(
    blurred(cover, columns, rows, 2.2).map((value) => smoothStep(value, 0.3, 0.5)),
    columns,
    rows,
    1.6,
  )
  const soft = blurred(
    cover.map((value, at) => (value || Math.abs(placeOf(at)[0]) > mouth.half ? mix(value, closed[at]!, 0.6) : 0)),
    columns,
    rows,
    0.7,
  )
  const right = Float32Array.from(cover, (_, at) => {
    const [x, y] = placeOf(at)
    // A moustache is combed to both sides, and the rest meets below the chin.
    const lip = smoothStep(y, line - 0.3, line + 0.2) * smoothStep(Math.abs(x), mouth.half + 1, mouth.half)
    return mix(-0.06 * x, Math.sign(x) * Math.min(1.4, Math.abs(x) * 1.2), lip)
  })
  const fur: Fur = {
    ...{ cover: soft, tone: cover.map(() => 0.5), right, up: cover.map(() => -1) },
    height: heightOf(soft, head, thick),
  }
  return {
    meshes: [
      ...(thick > 0.4 ? [depthOf(fur, tone)] : []),
      ...(isGrown
        ? [
            strandsOf(
              fur,
              tone,
              { curl: 0.3 * thick, long: 0.1 + thick * 0.55, wide: mix(0.26, 0.62, smoothStep(thick, 0.1, 0.5)) },
              seed,
            ),
          ]
        : []),
    ],
    covers: (x, y) => read(soft, x, y),
  }
}

const meanOf = (values: readonly number[]) => sumOf(values) / values.length

/** Where beards grow, also shaven ones. */
export const beardZone =
  ({ mouth, chin, nose }: Sculpture) =>
  (x: number, y: number): number => {
    const top = mix(nose - 0.6, mouth.line(0) + 2.4, smoothStep(Math.abs(x), 2, 6))
    return smoothStep(y, top + 0.4, top - 1.9) * smoothStep(y, chin - 0.8, chin + 0.3)
  }
