import type { BeardParts } from '@server/generator/heads/beardParts'
import { columns, groundOf, nowhere, placeOf, read, rows } from '@server/generator/heads/cells'
import { depthOf, type Fur, heightOf, strandsOf } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import type { Sculpture } from '@server/generator/heads/sculpture'
import { blurred } from '@server/generator/pixels/values'
import type { Mesh } from '@server/generator/render/mesh'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * A beard as its wearer trims it: a moustache, what grows on the chin, and what runs along the jaw up to the hair. It lies
 * close and hangs `below` the chin.
 */
export function seenBeard(
  head: Sculpture,
  tone: HairTone,
  { parts, below, thick }: { parts: BeardParts; below: number; thick: number },
  seed: number,
): { meshes: Mesh[]; covers: (x: number, y: number) => number } {
  const { mouth, chin, nose } = head
  const ground = groundOf(head)
  const zone = beardZone(head)
  const isGrown = thick > 0.02
  const line = mouth.line(0)
  const corner = mouth.half + 0.75
  const underNose = (side: number, y: number) =>
    smoothStep(y, line - 0.6, line - 0.2) * smoothStep(side, corner + 0.2, corner - 0.3)
  const moustache = (side: number, y: number) => {
    // It gets lower towards its ends.
    const full = mix(nose - 0.75, mouth.line(mouth.half) + 0.25, Math.min(1, side / corner) ** 2)
    // A thin one is a line along the lip.
    const top = mix(line + mouth.upper(0) * 1.5 + 0.45, full, smoothStep(parts.lip, 0.4, 0.8))
    return (
      smoothStep(y, top + 0.15, top - 0.15) *
      smoothStep(y, line - 0.9, line - 0.5) *
      smoothStep(side, corner, corner - 0.4)
    )
  }
  const goatee = (side: number, y: number) => {
    const top = line - mouth.gap(0) - mouth.lower(0) * 1.65 - 0.25
    const wide = mix(mix(1.1, 2.2, parts.lip), 2.7, smoothStep(y, top, top - 1.1))
    // Beside the mouth it meets the moustache.
    const beside =
      parts.lip * smoothStep(Math.abs(side - corner + 0.1), 0.6, 0.35) * smoothStep(y, line + 0.2, line - 0.3)
    return Math.max(smoothStep(y, top, top - 0.3) * smoothStep(side, wide + 0.3, wide - 0.3), beside)
  }
  let jawWide = 7
  while (jawWide > 3 && head.skull(jawWide, chin + 2.6, 1) > 0) jawWide -= 0.1
  const hangWide = mix(2.6, jawWide - 0.5, parts.cheeks)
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
    const wide = hangWide * (1 - down ** 2.2) ** 0.7
    const hangs = y < chin + 2.6 ? parts.chin * smoothStep(side, wide + 0.1, wide - 0.3) : 0
    if (ground[at] === nowhere) return hangs
    const inside = -head.skull(x, y, -1.2)
    if (inside < -0.1 && y > chin + 2) return 0
    const sideburn = smoothStep(inside, 1.4, 0.9) * smoothStep(y, 3.2, 2.2)
    return Math.max(
      smoothStep(parts.lip, 0, 0.5) * moustache(side, y),
      parts.chin * goatee(side, y),
      parts.cheeks * Math.max(sideburn, zone(x, y) * (1 - underNose(side, y))),
      // Only what is long hides the chin's own form.
      below > 0 || parts.cheeks > 0.5 ? hangs : 0,
    )
  })
  // Its edges are soft, but for the lips.
  const softened = (reach: number) =>
    blurred(cover, columns, rows, reach).map((value, at) =>
      cover[at] || Math.abs(placeOf(at)[0]) > mouth.half ? value : 0,
    )
  // Single short hairs around it make it grow out of the skin.
  const [soft, shade] = [softened(1.1), softened(3)]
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
              { curl: 0.3 * thick, long: 0.12 + thick * 0.65, wide: mix(0.24, 0.4, smoothStep(thick, 0.1, 0.5)) },
              seed,
            ),
          ]
        : []),
    ],
    covers: (x, y) => Math.max(read(soft, x, y), 0.75 * smoothStep(read(shade, x, y), 0.08, 0.6)),
  }
}

/** Where beards grow, also shaven ones. */
export const beardZone =
  ({ mouth, chin, nose }: Sculpture) =>
  (x: number, y: number): number => {
    const top = mix(nose - 0.6, mouth.line(0) + 2.4, smoothStep(Math.abs(x), 2, 6))
    return smoothStep(y, top + 0.4, top - 1.9) * smoothStep(y, chin - 0.8, chin + 0.3)
  }
