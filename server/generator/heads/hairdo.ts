import { combedRoots, drawnRoots, lineFrom, outwards, rootsOn } from '@server/generator/heads/combing'
import { type Groom, type HairTone, hairlineAt, isInFringe } from '@server/generator/heads/groom'
import { coilOn, type Lock, locksOf } from '@server/generator/heads/locks'
import type { Sculpture } from '@server/generator/heads/sculpture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import type { Mesh } from '@server/generator/render/mesh'
import { type Distance, egg, joined } from '@server/generator/render/solid'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export function groomed(head: Sculpture, groom: Groom, tone: HairTone, seed: number): Mesh {
  if (groom.tips !== null) return longHair(head, groom, tone, seed)
  return groom.curl > 0.85 ? curledHair(head, groom, tone, seed) : shortHair(head, groom, tone, seed)
}

/** Locks that hang, and end in points. */
function longHair(head: Sculpture, groom: Groom, tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const shoulders = head.chin - 2.6
  const below: Distance = (x, y, z) =>
    y > -2
      ? head.skull(x, y, z)
      : joined(head.skull(x, y, z), egg(x, y - shoulders + 10.5, z + 5.5, 11.2, 10.5, 5.6), 2)
  const { every, size: swings } = waveOf(groom.curl)
  const curly = smoothStep(groom.curl, 0.3, 0.75)
  const step = Math.min(0.85, every / 9)
  const isPressed = groom.lift < 0.2
  const grown = [...combedRoots(head.skull, groom, random)].flatMap((root) => {
    const { line: own, out: ways } = lineFrom(root, below, groom, shoulders, step, random(), noise)
    // Nothing lies across the chest.
    if (own.length < 4 || own.some(([x, y, z]) => y < 0 && z > -4.5 && Math.abs(x) < 4.5)) return []
    const line = withoutKinks(own, 12)
    // Hanging locks turn their broad side to who looks at them.
    const turned = ways.map((way, at): Vec => {
      const [right, up, ahead] = own[at]!
      const hangs = smoothStep(up, 6, 1)
      return plus(times(way, 1 - hangs), times(unit([right * 0.5, 0, ahead + 7]), hangs))
    })
    const out = withoutKinks(turned, 12).map(unit)
    const lock = random()
    const phase = mix(noise(root[0] * 0.04 + 7, root[2] * 0.04) * 7 + lock * 0.6, lock * 6.28, curly)
    // Curls push each other away.
    const room = curly * mix(0.4, 1.3, smoothStep(groom.lift, 1.3, 2.1)) * random()
    const spread = line.map(
      ([right, up, ahead], at): Vec => [right + Math.sign(right) * room * smoothStep(at * step, 5, 13), up, ahead],
    )
    const waves = waved(spread, out, phase, (step * 6.28) / every, (at) => {
      const free = isPressed ? smoothStep(line[at]![1], 7.5, 4.5) : 1
      return free * Math.max(0.2, swings) * smoothStep(at * step, mix(5, 0, curly), mix(11, 3, curly))
    })
    const isFringe = groom.fringe !== null && isInFringe(root, 0.5)
    return [{ line: waves, out, lock, isFringe, point: isFringe ? 0.1 : mix(0.4, 0.3, curly) }]
  })
  // What hangs side by side ends in one point.
  const ends = new Map<string, { sum: Vec; count: number }>()
  const endOf = (line: Vec[]) => {
    const [x, y, z] = line.at(-1)!
    const size = y > 0 ? 1.3 : mix(2.6, 1.8, curly)
    const name = `${Math.round(x / size)},${Math.round(z / size)},${y > 0}`
    const end = ends.get(name) ?? { sum: [0, 0, 0], count: 0 }
    ends.set(name, end)
    return end
  }
  for (const { line } of grown) {
    const end = endOf(line)
    end.sum = plus(end.sum, line.at(-1)!)
    end.count++
  }
  return locksOf(
    grown.map(({ line, out, lock, isFringe, point }): Lock => {
      const last = line.length - 1
      const { sum, count } = endOf(line)
      const drawn = minus(times(sum, 1 / count), line[last]!)
      const wide = mix(isFringe ? 0.7 : 1.15, 0.5, smoothStep(groom.curl, 0.2, 0.6)) * mix(0.75, 1.15, lock)
      const long = last * step
      return {
        line: line.map((place, at) => plus(place, times(drawn, point * smoothStep(at / last, 0.3, 1)))),
        out,
        shade: lock,
        half: (share) =>
          wide *
          // The roots of a fringe meet the parting behind it.
          (isFringe ? 1 : mix(0.6, 1, smoothStep(share * long, 0, 5)) * Math.sqrt(clamp(share * long + 0.3))) *
          Math.sqrt(Math.max(0, 1 - smoothStep(share, 0.72, 1.01))),
      }
    }),
    tone,
  )
}

/** Short locks that lie on each other, and those that something holds. */
function shortHair(head: Sculpture, groom: Groom, tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const noise = noiseFrom(seed)
  const { every, size: swings } = waveOf(groom.curl)
  const curly = smoothStep(groom.curl, 0.15, 0.6)
  const step = Math.min(0.6, every / 9)
  const roots = groom.tie
    ? drawnRoots(head.skull, groom, random)
    : groom.curl > 0.5
      ? rootsOn(head.skull, 900, 0.4, groom, random)
      : combedRoots(head.skull, groom, random)
  const locks = [...roots].flatMap((root): Lock[] => {
    const shade = random()
    const { line: own, out: ways, edge } = lineFrom(root, head.skull, groom, head.chin - 2.6, step, random(), noise)
    if (own.length < 4) return []
    const line = withoutKinks(own, 3)
    const out = withoutKinks(ways, 3).map(unit)
    const long = (line.length - 1) * step
    const phase = mix(noise(root[0] * 0.13 + 7, root[2] * 0.13) * 7, shade * 6.28, curly)
    // Only small curls begin at the skin.
    const swing = (at: number) => swings * smoothStep(at * step, mix(7, 0, curly), mix(10, 3, curly))
    // Below a hat there is no room.
    const pressed = groom.lift < 0.2 ? 0.5 : 1
    const wide = pressed * (groom.tie ? 0.6 : 0.6 * mix(0.5, 1, smoothStep(long, 1, 4))) * mix(0.8, 1.2, shade)
    return [
      {
        ...{ line: waved(line, out, phase, (step * 6.28) / every, swing), out, shade },
        half: (share) =>
          wide *
          Math.max(groom.tie ? 0.3 : 0.5 * edge, Math.sqrt(clamp(share * long + 0.05))) *
          Math.sqrt(Math.max(0, 1 - smoothStep(share, 0.65, 1.01))),
      },
    ]
  })
  return locksOf(locks, tone, groom.tie ? 5 : 8)
}

/** Small curls fill as much room as the hair takes, most of them where they are seen. */
function curledHair(head: Sculpture, groom: Groom, tone: HairTone, seed: number): Mesh {
  const random = randomFrom(seed)
  const size = mix(0.3, 0.52, smoothStep(groom.top, 1, 4))
  const coils = [...rootsOn(head.skull, 6000, 0.4, groom, random)].map((root): Lock => {
    const [x, y, z] = root
    const up = outwards(head.skull, root)
    const rim = z > -1.2 ? smoothStep(y - hairlineAt(x, groom), -0.2, 2.4) : 1
    const thick = mix(groom.sides, groom.top, smoothStep(y, 4, 11)) * 0.62 * mix(0.12, 1, rim)
    return coilOn(plus(root, times(up, thick * Math.sqrt(random()))), up, size, random)
  })
  return locksOf(coils, tone, 4)
}

/** How long the waves are, and how far they swing. */
const waveOf = (curl: number) => ({
  every: mix(10, 2.9, curl ** 0.7),
  size: 0.75 * smoothStep(curl, 0.02, 0.16) - 0.1 * curl,
})

/** The same line in waves that turn by some angle at each of its places. */
function waved(line: Vec[], out: Vec[], phase: number, turn: number, swing: (at: number) => number): Vec[] {
  return line.map((place, at) => {
    const along = unit(minus(line[Math.min(line.length - 1, at + 1)]!, line[Math.max(0, at - 1)]!))
    const [angle, far] = [phase + at * turn, swing(at)]
    const aside = times(unit(cross(along, out[at]!)), Math.cos(angle) * far)
    return plus(place, plus(aside, times(out[at]!, (0.8 + Math.sin(angle)) * far * 0.5)))
  })
}

function withoutKinks(line: Vec[], rounds: number): Vec[] {
  let smooth = line
  for (let round = 0; round < rounds; round++)
    smooth = smooth.map((place, at) => {
      const [before, after] = [smooth[at - 1], smooth[at + 1]]
      return before && after ? plus(times(place, 0.5), times(plus(before, after), 0.25)) : place
    })
  return smooth
}
