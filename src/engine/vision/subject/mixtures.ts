import { type Planes, windowMeans } from '@/engine/vision/trained/colourFit'
import { clamp, smoothStep } from '@/platform/numbers'

/** How much more a place counts that is known already, and how much the colours around and the shape say elsewhere. */
const certainty = 100
const hint = 0.6
const habit = 0.02
/** Known colours are looked for in this many directions. */
const directions = 12
/** Colours that differ by less, squared, are the same. */
const common = 0.004

/** For every open place the two known colours nearby whose mixture explains it best, and how much that tells. */
export function mixturesIn(
  { width, height, red, green, blue }: Planes,
  known: Uint8Array,
  share: Float32Array,
  peace: Float32Array,
  far: number,
) {
  const [r, g, b] = [red, green, blue].map((plane) => windowMeans(plane, width, height, 1)) as [
    Float32Array,
    Float32Array,
    Float32Array,
  ]
  const wanted = new Float32Array(known.length)
  const weights = new Float32Array(known.length).fill(certainty)
  const found: [number[], number[]] = [[], []]
  const away: [number[], number[]] = [[], []]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (known[at] !== 2) {
        wanted[at] = known[at]!
        continue
      }
      for (const side of [0, 1]) found[side]!.length = away[side]!.length = 0
      // Neighbours look in other directions, so that together they see all colours.
      const turn = (((x & 1) + 2 * (y & 1)) / 4) * ((2 * Math.PI) / directions)
      for (let ray = 0; ray < directions; ray++) {
        const angle = turn + (ray * 2 * Math.PI) / directions
        const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
        let missing = 3
        for (let step = 2; step < far && missing; step += 1 + step / 16) {
          const [px, py] = [Math.round(x + dx * step), Math.round(y + dy * step)]
          if (px < 0 || py < 0 || px >= width || py >= height) break
          const to = py * width + px
          const kind = known[to]!
          if (kind === 2 || !(missing & (1 << kind))) continue
          missing &= ~(1 << kind)
          found[kind]!.push(to)
          away[kind]!.push(step)
        }
      }
      const [outside, inside] = found
      if (!outside.length || !inside.length) {
        wanted[at] = share[at]!
        weights[at] = hint
        continue
      }
      const nearest = [Math.min(...away[0]), Math.min(...away[1])]
      const likeness = found.map((places) =>
        Math.min(
          ...places.map((to) => (red[at]! - r[to]!) ** 2 + (green[at]! - g[to]!) ** 2 + (blue[at]! - b[to]!) ** 2),
        ),
      )
      // A dark jacket before dark trees: such a colour tells nothing.
      const telling = 1 - Math.exp(-(likeness[0]! + likeness[1]!) / common)
      let [best, mixture, told] = [Infinity, 0, 0]
      for (let one = 0; one < inside.length; one++) {
        const front = inside[one]!
        for (let other = 0; other < outside.length; other++) {
          const back = outside[other]!
          const [ur, ug, ub] = [r[front]! - r[back]!, g[front]! - g[back]!, b[front]! - b[back]!]
          const [vr, vg, vb] = [red[at]! - r[back]!, green[at]! - g[back]!, blue[at]! - b[back]!]
          const apart = ur * ur + ug * ug + ub * ub
          const alpha = clamp((ur * vr + ug * vg + ub * vb) / (apart + 1e-4), 0, 1)
          const rest = (vr - alpha * ur) ** 2 + (vg - alpha * ug) ** 2 + (vb - alpha * ub) ** 2
          const path = away[1][one]! / nearest[1]! + away[0][other]! / nearest[0]! - 2
          const cost = rest * 400 + path * 0.05 + (alpha - share[at]!) ** 2 * 0.06
          if (cost < best) [best, mixture, told] = [cost, alpha, (apart / (apart + 0.02)) * Math.exp(-rest * 200)]
        }
      }
      told *= telling * peace[at]!
      // Where colours are no help the edge is the network's, made a little firmer, and counts.
      const shaped = smoothStep(share[at]!, 0.25, 0.75)
      const calm = peace[at]! * telling
      const before = shaped + (share[at]! - shaped) * calm
      wanted[at] = before + (mixture - before) * told
      weights[at] = habit + (hint - habit) * Math.max(told, 1 - calm)
    }
  }
  return { wanted, weights }
}
