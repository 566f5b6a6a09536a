import { type Colours, coloursOf, type Ground, groundOf, type Part, type Surface } from '@/engine/vision/fill/ground'
import { bestShifts, type Places, placesOf } from '@/engine/vision/fill/seams'
import { commonShifts, type Random, type Shift } from '@/engine/vision/fill/shifts'
import { stretched } from '@/engine/vision/trained/colourFit'
import { clamp } from '@/platform/numbers'

/** So much is decided place by place, on a small copy; the full size follows. */
const limits = {
  usual: { places: 9000, pixels: 90_000, shifts: 56 },
  /** For the many frames of a film. */
  quick: { places: 1800, pixels: 14_000, shifts: 20 },
}

export interface FillWishes {
  /** Nothing is copied from where this is 1: whoever is taken out of a group should not come back as a neighbour. */
  avoid?: Uint8Array
  /** A first idea of what belongs there, in the size of the picture. */
  guess?: Surface
  quick?: boolean
}

/** By which shift each place of the hole is copied. */
interface Plan {
  ground: Ground
  places: Places
  chosen: Uint8Array
  shifts: Shift[]
}

/**
 * Fills the hole, where `hole` is 1, with what the rest of the picture goes on like: whole pieces of it are moved there, cut
 * along seams that nobody sees and matched in colour, so that lines go on and texture stays as sharp as it is. The picture
 * itself changes.
 */
export function fillHole(
  picture: Surface,
  hole: Uint8Array,
  random: Random,
  { avoid, guess, quick }: FillWishes = {},
): void {
  const bounds = boundsOf(hole, picture.width, picture.height)
  if (!bounds) return
  // Far-away parts of a large photo would only be searched in vain.
  const around = Math.max(48, Math.round(Math.max(bounds.width, bounds.height) * 0.9))
  const left = Math.max(0, bounds.left - around)
  const top = Math.max(0, bounds.top - around)
  const part = {
    left,
    top,
    width: Math.min(picture.width, bounds.left + bounds.width + around) - left,
    height: Math.min(picture.height, bounds.top + bounds.height + around) - top,
  }
  const limit = quick ? limits.quick : limits.usual
  const scale = Math.min(
    1,
    Math.sqrt(limit.places / bounds.marked),
    Math.sqrt(limit.pixels / (part.width * part.height)),
  )
  const width = Math.max(8, Math.round(part.width * scale))
  const height = Math.max(8, Math.round(part.height * scale))
  const ground = groundOf(picture, hole, avoid, part, width, height)
  const places = placesOf(ground)
  const shifts = reachingAll(ground, places, [
    ...commonShifts(ground, random, limit.shifts),
    ...nearShifts(places, ground),
  ])
  const flowed = flowedInwards(ground, places)
  const chosen = shifts && bestShifts(ground, places, shifts, guess ? coloursOf(guess, part, width, height) : flowed)
  if (chosen) copyPieces(picture, hole, part, { ground, places, chosen, shifts })
  // Nothing is left that could be copied: only a soft continuation of the rim is honest.
  else fillSoftly(picture, hole, part, ground, flowed)
}

function boundsOf(hole: Uint8Array, width: number, height: number): (Part & { marked: number }) | null {
  let [left, top, right, bottom, marked] = [width, height, 0, 0, 0]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (!hole[at]) continue
      marked++
      if (x < left) left = x
      if (x >= right) right = x + 1
      if (y < top) top = y
      bottom = y + 1
    }
  }
  return marked ? { left, top, width: right - left, height: bottom - top, marked } : null
}
/** One hole further in each direction, and just beside thin marks. */
function nearShifts({ at }: Places, { width }: Ground): Shift[] {
  const columns = at.map((place) => place % width)
  const rows = at.map((place) => Math.floor(place / width))
  const span = (values: Int32Array) => {
    let [low, high] = [values[0]!, values[0]!]
    for (const value of values) [low, high] = [Math.min(low, value), Math.max(high, value)]
    return high - low + 2
  }
  const [across, down] = [span(columns), span(rows)]
  // A line of any length is as thick as its area over its length.
  const thick = Math.ceil((1.3 * at.length) / Math.max(across, down)) + 2
  return [
    [across, 0],
    [across / 2, 0],
    [across / 4, 0],
    [0, down],
    [0, down / 2],
    [thick, 0],
    [0, thick],
    [thick, thick],
    [thick, -thick],
    [2 * thick, 0],
    [0, 2 * thick],
  ].flatMap(([x, y]) => [
    { x: Math.round(x!), y: Math.round(y!) },
    { x: -Math.round(x!), y: -Math.round(y!) },
  ])
}

/** Adds shifts until each place of the hole can be copied by one; null when the picture offers nothing at all. */
function reachingAll({ width, height, closed }: Ground, { at }: Places, shifts: Shift[]): Shift[] | null {
  const open = Int32Array.from(closed.keys()).filter((place) => !closed[place])
  if (!open.length) return null
  const all = shifts.filter(({ x, y }, index) => shifts.findIndex((one) => one.x === x && one.y === y) === index)
  const reaches = (place: number, { x, y }: Shift) => {
    const [column, row] = [(place % width) + x, Math.floor(place / width) + y]
    return column >= 0 && row >= 0 && column < width && row < height && !closed[row * width + column]
  }
  for (const place of at) {
    if (all.some((shift) => reaches(place, shift))) continue
    const [x, y] = [place % width, Math.floor(place / width)]
    let [nearest, away] = [open[0]!, Infinity]
    for (const other of open) {
      const distance = ((other % width) - x) ** 2 + (Math.floor(other / width) - y) ** 2
      if (distance < away) [nearest, away] = [other, distance]
    }
    // Somewhat beyond the nearest place, so that the neighbours are reached by the same way.
    const [dx, dy] = [(nearest % width) - x, Math.floor(nearest / width) - y]
    const further = { x: Math.round(dx * 1.5), y: Math.round(dy * 1.5) }
    all.push(reaches(place, further) ? further : { x: dx, y: dy })
    if (all.length > 250) return null
  }
  return all
}

/**
 * The shifts in the full size. Found on the small copy they are only roughly right, and edges would break at the seams:
 * each moves to where its seams fit best.
 */
function exactShifts(picture: Surface, part: Part, { ground, places, chosen, shifts: rough }: Plan): Shift[] {
  const { width, planes, step, most } = picture
  const [reds, greens, blues] = planes
  const scale = part.width / ground.width
  const reach = scale > 1.05 ? Math.ceil(scale / 2) : 0
  const shifts = rough.map(({ x, y }) => ({ x: Math.round(x * scale), y: Math.round(y * scale) }))
  if (!reach) return shifts
  /** Places on seams: the point, and the shift of the copy on the other side; −1 for the photo itself. */
  const seams: { x: number; y: number; other: number }[][] = shifts.map(() => [])
  const middle = (place: number) => ({
    x: part.left + Math.floor(((place % ground.width) + 0.5) * scale),
    y: part.top + Math.floor((Math.floor(place / ground.width) + 0.5) * scale),
  })
  for (let index = 0; index < places.at.length; index++) {
    const own = chosen[index]!
    const place = places.at[index]!
    for (let direction = 0; direction < 4; direction++) {
      const beside = places.beside[index * 4 + direction]!
      if (beside >= 0) {
        if (chosen[beside] !== own) seams[own]!.push({ ...middle(place), other: chosen[beside]! })
        continue
      }
      const next = place + [1, -1, ground.width, -ground.width][direction]!
      const inRow = direction > 1 || Math.floor(next / ground.width) === Math.floor(place / ground.width)
      if (inRow && next >= 0 && next < ground.hole.length && !ground.closed[next])
        seams[own]!.push({ ...middle(next), other: -1 })
    }
  }
  const difference = (one: number, other: number): number => {
    const [a, b] = [one * step, other * step]
    const [r, g, b2] = [reds[a]! - reds[b]!, greens[a]! - greens[b]!, blues[a]! - blues[b]!]
    return (r * r + g * g + b2 * b2) / (most * most)
  }
  const result = shifts.map((shift) => ({ ...shift }))
  const here: Shift = { x: 0, y: 0 }
  const isInside = (x: number, y: number) => x >= 1 && y >= 1 && x < width - 1 && y < picture.height - 1
  for (const [own, points] of seams.entries()) {
    if (!points.length) continue
    const every = Math.max(1, Math.floor(points.length / 220))
    const costOf = (shift: Shift): number => {
      const away = (shift.x - shifts[own]!.x) ** 2 + (shift.y - shifts[own]!.y) ** 2
      let [cost, count] = [1e-6 * away, 0]
      for (let index = 0; index < points.length; index += every) {
        const { x, y, other } = points[index]!
        const theirs = other < 0 ? here : result[other]!
        const [ax, ay, bx, by] = [x + shift.x, y + shift.y, x + theirs.x, y + theirs.y]
        if (!isInside(ax, ay) || !isInside(bx, by)) continue
        const [a, b] = [ay * width + ax, by * width + bx]
        cost +=
          difference(a, b) +
          difference(a + 1, b + 1) +
          difference(a - 1, b - 1) +
          difference(a + width, b + width) +
          difference(a - width, b - width)
        count++
      }
      return count ? cost / count : Infinity
    }
    let lowest = Infinity
    // Roughly over the whole reach first, then closely around the best place.
    for (const [far, pace] of reach > 2 ? [[reach, 3] as const, [2, 1] as const] : [[reach, 1] as const]) {
      const start = result[own]!
      for (let dy = -far; dy <= far; dy += pace) {
        for (let dx = -far; dx <= far; dx += pace) {
          const shift = { x: start.x + dx, y: start.y + dy }
          const cost = costOf(shift)
          if (cost < lowest) [lowest, result[own]] = [cost, shift]
        }
      }
    }
  }
  return result
}

/** The full size: between neighbouring places one copy fades into the next, each in the colours that fit there. */
function copyPieces(picture: Surface, hole: Uint8Array, part: Part, plan: Plan): void {
  const { ground, places, chosen, shifts } = plan
  const exact = exactShifts(picture, part, plan)
  const numbers = new Int32Array(ground.hole.length).fill(-1)
  for (const [index, place] of places.at.entries()) numbers[place] = index
  const { width, height, planes, step, most } = picture
  const [reds, greens, blues] = planes
  const fitting = fittingColours(ground, places, chosen, shifts).map((value) => value * most)
  const ways = Int32Array.from(exact, ({ x, y }) => y * width + x)
  const [scaleX, scaleY] = [ground.width / part.width, ground.height / part.height]
  for (let y = part.top; y < part.top + part.height; y++) {
    const down = (y - part.top + 0.5) * scaleY - 0.5
    const row = Math.floor(down)
    for (let x = part.left; x < part.left + part.width; x++) {
      const at = y * width + x
      if (!hole[at]) continue
      const across = (x - part.left + 0.5) * scaleX - 0.5
      const column = Math.floor(across)
      let [total, red, green, blue] = [0, 0, 0, 0]
      for (let corner = 0; corner < 4; corner++) {
        const [cx, cy] = [column + (corner & 1), row + (corner >> 1)]
        if (cx < 0 || cy < 0 || cx >= ground.width || cy >= ground.height) continue
        const index = numbers[cy * ground.width + cx]!
        if (index < 0) continue
        const near = (corner & 1 ? across - column : 1 - across + column) * (corner >> 1 ? down - row : 1 - down + row)
        const weight = near + 1e-5
        const shift = exact[chosen[index]!]!
        const [fx, fy] = [x + shift.x, y + shift.y]
        const inside = fx >= 0 && fy >= 0 && fx < width && fy < height
        const from =
          (inside ? at + ways[chosen[index]!]! : clamp(fy, 0, height - 1) * width + clamp(fx, 0, width - 1)) * step
        total += weight
        red += (reds[from]! + fitting[index * 3]!) * weight
        green += (greens[from]! + fitting[index * 3 + 1]!) * weight
        blue += (blues[from]! + fitting[index * 3 + 2]!) * weight
      }
      if (!total) continue
      reds[at * step] = clamp(red / total, 0, most)
      greens[at * step] = clamp(green / total, 0, most)
      blues[at * step] = clamp(blue / total, 0, most)
    }
  }
}

/** How strongly copies keep their own colours; it lets a change at the rim fade away inside. */
const ownColours = 0.003

/**
 * What has to be added to each copy so that no step shows at its seams. The differences between neighbours are taken
 * from the copies, the colours at the rim from the photo, and everything between is balanced out.
 */
function fittingColours(ground: Ground, places: Places, chosen: Uint8Array, shifts: Shift[]): Float32Array {
  const { width, colours } = ground
  const ways = shifts.map(({ x, y }) => y * width + x)
  const last = ground.closed.length - 1
  const read = (place: number, channel: number) => colours[channel]![clamp(place, 0, last)]!
  const own = new Float32Array(places.at.length * 3)
  for (const [index, place] of places.at.entries())
    for (let channel = 0; channel < 3; channel++)
      own[index * 3 + channel] = read(place + ways[chosen[index]!]!, channel)
  const solved = balanced(ground, places, own, ownColours, (index, other, place, next, channel) => {
    const way = ways[chosen[index]!]!
    const here = read(place + way, channel) - read(next + way, channel)
    const theirs = other < 0 ? way : ways[chosen[other]!]!
    return theirs === way ? here : (here + read(place + theirs, channel) - read(next + theirs, channel)) / 2
  })
  return solved.map((value, index) => value - own[index]!)
}

/** The colours of the rim go on into the hole and meet there: a first idea of what belongs where. */
function flowedInwards(ground: Ground, places: Places): Colours {
  const flowed = balanced(ground, places, new Float32Array(places.at.length * 3).fill(0.5), 1e-5, () => 0)
  return ground.colours.map((plane, channel) => {
    const whole = plane.slice()
    for (const [index, place] of places.at.entries()) whole[place] = flowed[index * 3 + channel]!
    return whole
  }) as unknown as Colours
}

const rounds = 180

/**
 * The colours of the hole in which each place differs from its neighbours by what `step` says and the rim stays as it
 * is; `start` counts a little too.
 */
function balanced(
  { width, colours, closed }: Ground,
  { at, beside }: Places,
  start: Float32Array,
  startWeight: number,
  step: (index: number, other: number, place: number, next: number, channel: number) => number,
): Float32Array {
  const ways = [1, -1, width, -width]
  const said = new Float32Array(at.length * 3)
  const count = new Float32Array(at.length)
  for (const [index, place] of at.entries()) {
    for (let direction = 0; direction < 4; direction++) {
      const other = beside[index * 4 + direction]!
      const next = place + ways[direction]!
      const isRim =
        other < 0 &&
        next >= 0 &&
        next < closed.length &&
        !closed[next] &&
        (direction > 1 || Math.floor(next / width) === Math.floor(place / width))
      if (other < 0 && !isRim) continue
      count[index]!++
      for (let channel = 0; channel < 3; channel++)
        said[index * 3 + channel]! += step(index, other, place, next, channel) + (isRim ? colours[channel]![next]! : 0)
    }
  }
  const solved = start.slice()
  for (let round = 0; round < rounds; round++) {
    for (let turn = 0; turn < at.length; turn++) {
      const index = round % 2 ? at.length - 1 - turn : turn
      const [right, left, below, above] = [
        beside[index * 4]!,
        beside[index * 4 + 1]!,
        beside[index * 4 + 2]!,
        beside[index * 4 + 3]!,
      ]
      for (let channel = 0; channel < 3; channel++) {
        let sum = said[index * 3 + channel]! + start[index * 3 + channel]! * startWeight
        if (right >= 0) sum += solved[right * 3 + channel]!
        if (left >= 0) sum += solved[left * 3 + channel]!
        if (below >= 0) sum += solved[below * 3 + channel]!
        if (above >= 0) sum += solved[above * 3 + channel]!
        // A step too far each time: it gets there sooner.
        solved[index * 3 + channel]! += (sum / (count[index]! + startWeight) - solved[index * 3 + channel]!) * 1.8
      }
    }
  }
  return solved
}

function fillSoftly(picture: Surface, hole: Uint8Array, part: Part, { width, height }: Ground, flowed: Colours): void {
  const { step, most } = picture
  for (const [channel, plane] of picture.planes.entries()) {
    const large = stretched(flowed[channel]!, width, height, part.width, part.height)
    for (let y = 0; y < part.height; y++) {
      for (let x = 0; x < part.width; x++) {
        const at = (y + part.top) * picture.width + x + part.left
        if (hole[at]) plane[at * step] = clamp(large[y * part.width + x]!) * most
      }
    }
  }
}
