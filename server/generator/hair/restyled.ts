import { fallOf, type Head, hairOf, movedHair } from '@server/generator/hair/head'
import { blended } from '@server/generator/pixels/blend'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, merged, product } from '@server/generator/pixels/values'
import { type Warp, warped, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Wave {
  /** How far strands swing to each side, and the way from one swing to the next, in shares of the face's size. */
  by: number
  long: number
}

export interface Restyling {
  volume?: number
  wave?: Wave
}

/** Steps of the way around a head, from the ends on one side over the crown to those on the other. */
const [steps, span] = [40, 4.5]
const rows = Math.round(2 * span * steps) + 1

/** Around this height, as a share of the face's size, hair lies in a bow; below it falls. */
const middle = -0.15

/** So much of its thickness hair can gain: thin hair behind an ear would be drawn out into strings. */
const mostGained = 0.8

interface Place {
  /** Along the outline of the hair, 0 at the crown and less than 0 on the left. */
  way: number
  /** From the middle of the head. */
  away: number
}

function placeOf(across: number, down: number): Place {
  const side = across < 0 ? -1 : 1
  if (down >= middle) return { way: side * (Math.PI / 2 + down - middle), away: Math.abs(across) }
  return { way: Math.atan2(across, middle - down), away: Math.hypot(across, middle - down) }
}

const rowOf = (way: number) => clamp((way + span) * steps, 0, rows - 1.001)

function read(profile: Float32Array, way: number): number {
  const row = rowOf(way)
  const [at, share] = [Math.floor(row), row % 1]
  return profile[at]! + (profile[at + 1]! - profile[at]!) * share
}

/**
 * Fuller hair grows from its roots: each strand moves away from the head by its share of what is gained, the hairline and the
 * ears stay. Answers where the hair at a place comes from.
 */
function fullerHair(
  { parts, across, down, at: pointAt, chin }: Head,
  volume: number,
): (across: number, down: number) => [across: number, down: number] {
  const [inner, outer] = [new Float32Array(rows), new Float32Array(rows)]
  for (let row = 0; row < rows; row++) {
    const below = Math.abs(row / steps - span) - Math.PI / 2 + middle
    inner[row] = mix(0.5, 0.42, smoothStep(below, 0.2, 0.5))
  }
  for (let at = 0; at < parts.hair.length; at++) {
    const { way, away } = placeOf(across[at]!, down[at]!)
    const row = Math.round(rowOf(way))
    if (parts.hair[at]! > 0.6) outer[row] = Math.max(outer[row]!, away)
    const isHead = Math.max(parts.face[at]!, parts.allSkin[at]!) > 0.5 && parts.hair[at]! < 0.4
    if (isHead && away < 0.8 && down[at]! < chin - 0.1) inner[row] = Math.max(inner[row]!, away)
  }
  const soft = (profile: Float32Array, reach: number) => blurred(profile, 1, rows, reach)
  // An ear that is drawn out but a little gets a second edge.
  const widest = inner.map((_, row) => Math.max(...inner.subarray(Math.max(0, row - 4), row + 5)) + 0.02)
  const roots = soft(widest, 2)
  const ends = soft(outer, 3)
  /** High hair must not run out of the picture. */
  const roomAbove = (way: number, end: number): number => {
    if (Math.abs(way) > 1.2) return volume
    const heightAt = (away: number) => pointAt(Math.sin(way) * away, middle - Math.cos(way) * away).y
    const [old, high] = [heightAt(end), heightAt(end + volume)]
    return volume * clamp((old - 2) / Math.max(1, old - high))
  }
  const gained = ends.map((end, row) => {
    const way = row / steps - span
    const below = Math.abs(way) - Math.PI / 2
    // The crown rises less than the sides: with all of it in the middle a head gets pointed.
    const wanted = volume * mix(0.6, 1, smoothStep(Math.abs(way), 0.25, 1.1)) * smoothStep(below, 1.7, 0.4)
    return Math.max(0, Math.min(wanted, mostGained * (end - roots[row]!), roomAbove(way, end)))
  })
  const gains = soft(gained, 7)
  return (toSide, toDown) => {
    const { way, away } = placeOf(toSide, toDown)
    const [root, end, gain] = [read(roots, way), read(ends, way), read(gains, way)]
    if (gain < 0.002 || away <= root) return [toSide, toDown]
    const thick = Math.max(0.05, end - root)
    const from = away < end + gain ? root + ((away - root) * thick) / (thick + gain) : away - gain
    // Far out all is as it was.
    const source = mix(from, away, smoothStep(away - end, 0.25, 0.75))
    const share = source / away
    return toDown >= middle ? [toSide * share, toDown] : [toSide * share, middle + (toDown - middle) * share]
  }
}

/** Places whose colours differ by less than the first can stand for each other, from the second on it shows. */
const [alike, unlike] = [0.025, 0.07]

/**
 * Around hair the air is full of single hairs that no mask holds. They move along with it, and the place behind them, too,
 * wherever that is even: without them hair looks cut out with scissors.
 */
function withLooseHairs({ picture, face, parts }: Head, moved: Picture, alpha: Values, warp: Warp): Picture {
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, face.size * reach)
  const body = merged(parts.clothes, parts.allSkin, parts.face, parts.things)
  const near = soft(parts.hair, 0.05)
  const open = combine(body, near, (value, hair) => (value > 0.1 || hair > 0.03 ? 0 : 1))
  const share = soft(open, 0.1)
  const ground = mapPlanes(picture, (plane) =>
    combine(soft(product(plane, open), 0.1), share, (sum, known) => sum / (known + 1e-4)),
  )
  const [old, shifted] = [planesOf(ground), planesOf(warped(ground, warp))]
  const around = soft(alpha, 0.04)
  const dressed = soft(body, 0.02)
  return blended(
    picture,
    moved,
    around.map((value, at) => {
      if (value < 0.01 || share[at]! < 0.02) return 0
      const away = Math.max(...old.map((plane, channel) => Math.abs(plane[at]! - shifted[channel]![at]!)))
      return smoothStep(value, 0.01, 0.2) * smoothStep(away, unlike, alike) * smoothStep(dressed[at]!, 0.1, 0)
    }),
  )
}

/** Hair that ends this far below the chin swings half as much as what is so long. */
const [shortest, longest] = [0.3, 1]

/** Each lock swings in its own time, and those on the left the other way than those on the right. */
function swingOf({ by, long }: Wave, head: Head) {
  const noise = noiseFrom(21)
  const below = Math.max(...fallOf(head).ends) - head.chin
  const most = by * mix(0.5, 1, smoothStep(below, shortest, longest))
  return (across: number, down: number) => {
    const lock = noise(across / 0.3 + 60, down / 1.6 + 9) * 4 + noise(across / 0.1 + 20, down / 1.6 + 70) * 0.8
    const angle = ((down * 2 * Math.PI) / long) * (0.8 + 0.4 * noise(across / 0.3 + 7, 5)) + lock
    // Waves of one size look crimped.
    const own = 0.45 + 0.6 * noise(across / 0.2 + 33, down / 0.6 + 3)
    return { angle, by: most * own * smoothStep(down, -0.45, 0) * clamp(across / 0.15, -1, 1) }
  }
}

/** How freely hair swings: thick hair does, single hairs, and those that lie along a face, an ear or the neck, hardly. */
function freedomOf({ picture: { width, height }, face, parts, across, down, chin }: Head): Values {
  const soft = (values: Values, reach: number) => blurred(values, width, height, face.size * reach)
  const bare = parts.allSkin.map((value, at) =>
    Math.abs(across[at]!) < 0.8 && down[at]! < chin + 0.4
      ? Math.max(value, parts.face[at]!) * (1 - parts.hair[at]!)
      : 0,
  )
  // Beyond the frame is nothing that could swing in.
  const inFrame = (at: number) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return smoothStep(Math.min(x, width - 1 - x, height - 1 - y) / face.size, 0, 0.12)
  }
  const skin = soft(bare, 0.04)
  const free = soft(
    combine(soft(parts.hair, 0.05), skin, (hair, near) => smoothStep(hair, 0.12, 0.45) * smoothStep(near, 0.2, 0.02)),
    0.05,
  )
  // A cheek that swings along would change the face.
  return free.map((value, at) => value * inFrame(at) * smoothStep(skin[at]!, 0.35, 0.03))
}

/**
 * Hair that keeps its length and gets fuller or wavy: nothing comes to light behind it, so the photo itself moves, with each
 * loose hair.
 */
export function restyled(head: Head, { volume, wave }: Restyling): Picture {
  const { picture, face, across, down } = head
  const { width, height } = picture
  const grow = volume ? fullerHair(head, volume) : null
  const swing = wave ? swingOf(wave, head) : null
  const freedom = swing ? freedomOf(head) : null
  const warp = warpFrom(width, height, 2, (x, y) => {
    const [dx, dy] = [(x - face.centre.x) / face.size, (y - face.centre.y) / face.size]
    let toSide = dx * face.right.x + dy * face.right.y
    let toDown = dx * face.down.x + dy * face.down.y
    if (swing) {
      const { angle, by } = swing(toSide, toDown)
      const free = by * freedom![Math.min(height - 1, y) * width + Math.min(width - 1, x)]!
      toSide += free * Math.sin(angle)
      toDown += free * 0.35 * Math.cos(angle)
    }
    if (grow) [toSide, toDown] = grow(toSide, toDown)
    return head.at(toSide, toDown)
  })
  const moved = warped(picture, warp)
  const hair = movedHair(hairOf(head), warp)
  if (!swing) return blended(withLooseHairs(head, moved, hair.alpha, warp), hair, hair.alpha)
  // Where a lock bends towards the light it shines.
  const light = hair.alpha.map((share, at) => {
    const { angle, by } = swing(across[at]!, down[at]!)
    return 1 + (shine * share * freedom![at]! * by * Math.cos(angle + 0.4)) / wave!.by
  })
  return mapPlanes(moved, (plane) => plane.map((value, at) => clamp(value * light[at]!)))
}
const shine = 0.3
