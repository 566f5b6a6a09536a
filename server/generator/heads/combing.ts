import { fromSource, type Groom, hairlineAt, isInFringe, partingAt, wayOf } from '@server/generator/heads/groom'
import type { Random } from '@server/generator/pixels/random'
import type { Distance } from '@server/generator/render/solid'
import { dot, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How surely hair grows at a place of the head: soft at its edge. */
function densityAt([x, y, z]: Vec, lowest: number, groom: Groom): number {
  // Fine hairs grow before those that are drawn back.
  if (z > -1.2) return smoothStep(y - hairlineAt(x, groom), groom.tie ? -0.45 : -0.1, groom.tie ? 0.9 : 0.5)
  // Around the ears, and behind them down to the neck.
  const ear = smoothStep(Math.hypot((z + 2.3) / 2.2, (y - 0.6) / 2.6), 0.95, 1.1)
  return Math.min(
    ear,
    smoothStep(y, lowest - 0.4, lowest + 0.4),
    Math.max(smoothStep(y, 1, 2), smoothStep(z, -4.6, -5.6)),
  )
}

/** Even steps around a golden turn cover the head without rows. */
export function* rootsOn(skull: Distance, count: number, lowest: number, groom: Groom, random: Random): Generator<Vec> {
  for (let index = 0; index < count; index++) {
    const up = mix(-0.95, 1, (index + 0.5) / count)
    const turn = index * 2.399963
    const flat = Math.sqrt(1 - up * up)
    const root = onSkin(skull, [Math.sin(turn) * flat, up, Math.cos(turn) * flat])
    // Of the back of the head only what hangs below the ears is ever seen.
    if (root[2] < -7 && random() < 0.5) continue
    if (random() <= densityAt(root, lowest, groom)) yield root
  }
}

/** Nearly all hair that is seen begins in one place; what grows further down only fills it. */
export function* combedRoots(skull: Distance, groom: Groom, random: Random): Generator<Vec> {
  // What is short does not reach the other side.
  const [lowest, own] = groom.tips === null ? [0.4, 0.55] : [-4.2, groom.fringe ? 0.35 : 0.12]
  // Smooth long hair alone lies in broad locks.
  const count = groom.tips === null ? 3000 : groom.curl > 0.4 ? 5000 : groom.fringe || groom.curl > 0.1 ? 3500 : 2300
  for (const root of rootsOn(skull, count, lowest, groom, random)) {
    const [x, y, z] = root
    const away = fromSource(root, groom)
    const way = wayOf(root, groom)
    const share = way === 'forwards' ? 0.65 : mix(groom.fringe ? 0.25 : 0.12, own, smoothStep(away, 3, 7))
    if (away > 1.6 && random() > share) continue
    const parting = partingAt(z, groom)
    yield away < 1.6 && y > 5 && way === 'aside'
      ? onSkin(skull, unit([parting + Math.sign(x - parting) * 0.15, y - 4.2, z + 3.6]))
      : root
  }
}

/** Hair that something holds has an even edge all around the forehead. */
export function* drawnRoots(skull: Distance, groom: Groom, random: Random): Generator<Vec> {
  for (const root of rootsOn(skull, 1700, 0.4, groom, random)) {
    const [x, y, z] = root
    const edge = hairlineAt(x, groom)
    yield Math.abs(x) < 6.8 && z > -1.2 && y < edge + 1.3 ? onSkin(skull, unit([x, edge - 4.2, z + 3.6])) : root
  }
}

/** The place of the skin in a direction from the middle of the skull. */
function onSkin(skull: Distance, way: Vec): Vec {
  let reach = 12
  for (let round = 0; round < 12; round++)
    reach -= skull(way[0] * reach, 4.2 + way[1] * reach, -3.6 + way[2] * reach) * 0.9
  return [way[0] * reach, 4.2 + way[1] * reach, -3.6 + way[2] * reach]
}

export function outwards(body: Distance, [x, y, z]: Vec): Vec {
  const near = 0.15
  return unit([
    body(x + near, y, z) - body(x - near, y, z),
    body(x, y + near, z) - body(x, y - near, z),
    body(x, y, z + near) - body(x, y, z - near),
  ])
}

/** Every lock starts on the skull, is combed somewhere, falls, and lies on the head, the shoulders and the hair below it. */
export function lineFrom(
  root: Vec,
  body: Distance,
  groom: Groom,
  shoulders: number,
  step: number,
  chance: number,
  noise: (x: number, y: number) => number,
): { line: Vec[]; out: Vec[]; edge: number } {
  const { top, sides, tips, tie, fringe, comb, lift, curl } = groom
  const [x, y, z] = root
  const combedTo = wayOf(root, groom)
  const ahead = combedTo === 'forwards' && tips === null ? smoothStep(z, -8, -3) : smoothStep(z, -3, 4)
  const away = x - partingAt(z, groom)
  const side = away + (chance - 0.5) * (tie ? 0.1 : 0.25) < 0 ? -1 : 1
  const towards = mix(Math.tanh(x / 2.5), side * clamp(0.35 + Math.abs(away) * 0.7), smoothStep(z, -2.5, 1))
  const high = smoothStep(y, 5.5, 10.5)
  const isFringe = fringe !== null && isInFringe(root, chance)
  const isBack = combedTo === 'back'
  const normal = outwards(body, root)
  const lean = (noise(x * 0.3 + 9, z * 0.3) - 0.5) * mix(0.6, 0.9, curl)
  // From the parting to the sides, at the back straight down.
  const way: Vec = [
    (comb[0] * towards * (isFringe ? 0.08 : 1) + lean) * mix(0.35, 1, ahead) * mix(0.45, 1, high),
    comb[1] * high - (1 - high),
    comb[2] * ahead * high - 0.55 * (1 - ahead) + lean * 0.3,
  ]
  const combed = unit(minus(way, times(normal, dot(way, normal))))
  const long = isFringe
    ? 14
    : tips !== null || tie
      ? 60
      : mix(sides + 1.6, curl > 0.5 ? top * 1.9 : 8 + top, high) * (0.8 + 0.4 * noise(x * 0.4, y * 0.4 + z)) +
        chance * 0.4
  const count = Math.max(5, Math.ceil(long / step))
  const size = isFringe || tips !== null || tie ? step : long / count
  const end =
    tips === null
      ? -99
      : tips -
        chance * 1.6 +
        (noise(x * 0.9, z * 0.9) - 0.5) * 2.6 -
        (z < -3 ? 0.8 : 0) +
        1.8 * smoothStep(z, -1, 4) * chance
  const falls = isFringe || tips !== null ? 0.3 : 0.1
  // At the parting and along the forehead it lies down.
  const edge = z > -1.2 ? mix(0.15, 1, smoothStep(y - hairlineAt(x, groom), 0.2, 1.8)) : 1
  // So close to the forehead it would lie on it in single threads.
  if (
    !tie &&
    !isFringe &&
    !isBack &&
    z > 0 &&
    edge < mix(0.95, 0.8, smoothStep(Math.abs(away), 0.5, 2)) &&
    (tips !== null || Math.abs(away) < 4)
  )
    return { line: [], out: [], edge }
  const parted = isBack ? 1 : mix(tips === null ? 0.6 : mix(0.6, 1, curl), 1, smoothStep(Math.abs(away), 0, 2))
  // Long hair turns on the crown without standing up there.
  const crown = tips === null ? 1 : mix(0.4, 1, Math.max(curl, smoothStep(Math.hypot(x, z + 5), 1, 6.5)))
  // Hair from the parting lies over what grows further down.
  const reach = combedTo === 'forwards' ? 10 : 5.5
  const over = mix(tips === null ? 0.5 : 0.25, 1, smoothStep(fromSource(root, groom), reach, 0.5))
  // What is combed up stands over the forehead, not beside the head.
  const stands = isBack ? Math.min(lift, mix(1, lift, smoothStep(Math.abs(x), 6, 2.5))) : lift
  const layer = 0.12 + mix(Math.min(0.35, 0.2 * lift), stands, high) * parted * crown * over
  let place = plus(root, times(normal, 0.02))
  const drawn = tie && !isFringe ? unit(minus(tie, root)) : combed
  // Hair that is tied low leaves its parting sideways before it turns back.
  const start =
    tie && tie[1] < 6 ? unit(plus(drawn, [side * 1.5 * ahead * high * smoothStep(edge, 0.3, 0.7), 0, 0])) : drawn
  let heading = unit(
    plus(start, times(normal, isFringe ? 0.5 : (tips === null ? mix(0.2, 0.7, curl) : 0.15) * parted * edge)),
  )
  const line = [place]
  const out = [normal]
  for (let index = 1; index <= count; index++) {
    const far = index * size
    const hold = Math.exp(-far / (tips === null ? 4 : 5))
    const pull = ((tie ? 0.5 : falls) * size) / 0.8
    const wish: Vec =
      tie && !isFringe
        ? minus(tie, place)
        : isFringe
          ? [combed[0] * 0.5 * hold + 0.25 * lean, -1, 0.35 * hold]
          : [combed[0] * hold * 1.6, combed[1] * hold * 1.6 - 1, combed[2] * hold * 1.6]
    heading = unit(plus(times(heading, 1 - pull), times(unit(wish), pull)))
    let next = plus(place, times(heading, size))
    const away = outwards(body, next)
    const gap = body(...next)
    const room = layer * smoothStep(far, 0, 2.2) + 0.06
    // On the shoulders it lies before or behind them.
    if (next[1] < shoulders + 1 && gap < room + 0.3)
      next = [next[0], next[1], next[2] + (next[2] > -4.5 ? 1 : -1) * Math.min(1.2, room + 0.3 - gap)]
    else if (gap < room) next = plus(next, times(away, room - gap))
    // It clings to the head as long as it lies on it.
    else if (next[1] > 1 && gap > room + 0.3) next = plus(next, times(away, (room + 0.3 - gap) * 0.35))
    // The face stays free.
    const [across, height, depth] = next
    const before = isFringe ? 0 : smoothStep(depth, -1.5, 1) * smoothStep(height, 7.6, 5.5)
    if (before) next = [side * Math.max(side * across, mix(side * across, 7.4, before * 0.6)), height, depth]
    // Below the ears it comes back to the neck.
    if (tips !== null && next[1] < 0)
      next = [next[0] * (1 - 0.003 * size * smoothStep(next[1], 0, -5)), next[1], next[2]]
    heading = unit(minus(next, place))
    place = next
    // Locks run out thin, and look shorter than they are.
    if (isFringe && place[1] < fringe(place[0]) + chance * 0.35 - (tips === null ? 0.3 : 0.9)) break
    // Short hair that sank to the forehead would lie there in single threads.
    if (!isFringe && tips === null && depth > 2 && place[1] < hairlineAt(place[0], groom)) break
    // Sideburns end before the ears do.
    if (tips === null && !tie && place[1] < 0.7 - chance) break
    if (place[1] < end || (tie && Math.hypot(...minus(tie, place)) < 1.5)) break
    line.push(place)
    out.push(away)
  }
  return { line, out, edge }
}
