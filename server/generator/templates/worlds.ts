/*
 * Draws ten looks, computing the picture for one moment, `seconds`, from the shot's film frames,
 * its mask of the people and its outline around them. Typically the surroundings are repainted
 * first and the people are laid back over them by the mask, with near drops or flakes on top.
 * Movement is worked out from `seconds` and scattered things come from seeded random numbers, so
 * no frame depends on the one drawn before it. What holds for the whole shot is kept through
 * `shot.once`. In the mask 1 is wholly person, and the outline is negative inside people.
 */
import { blended } from '@server/generator/pixels/blend'
import { graded, hex } from '@server/generator/pixels/colour'
import { emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, randomFrom } from '@server/generator/pixels/random'
import { stretchedValues } from '@server/generator/pixels/values'
import { dim, dotAt, each, type Ink, lightOf, shine, towards, turned } from '@server/generator/templates/drawing'
import type { Shot } from '@server/generator/templates/shot'
import { arriving, feetOf, inFront, isCut, noise, ownFrame, type Template } from '@server/generator/templates/template'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A round thing, painted pixel by pixel: `share` answers how much of it a pixel shows, from its middle to −1 and 1. */
function dot(
  to: Picture,
  [x, y]: readonly [number, number],
  [wide, high]: readonly [number, number],
  colour: readonly [number, number, number],
  share: (across: number, down: number) => number,
): void {
  // The box is cut to the picture, so a dot that lies partly outside writes no pixel beyond the
  // planes, and one wholly outside leaves the loops empty.
  const [left, right] = [Math.max(0, Math.ceil(x - wide)), Math.min(to.width - 1, x + wide)]
  for (let row = Math.max(0, Math.ceil(y - high)); row <= Math.min(to.height - 1, y + high); row++)
    for (let column = left; column <= right; column++) {
      // Offsets are divided by the half sizes, so `share` sees the same −1 to 1 for a stretched
      // drop as for a round flake. The corners of the box reach it too, and it must answer 0
      // there.
      const strength = share((column - x) / wide, (row - y) / high)
      if (strength <= 0) continue
      const at = row * to.width + column
      // Each plane moves part of the way to the colour: from 0.2 towards 0.97 at strength 0.5
      // gives 0.585. The cap at 1 keeps a strong `share` from overshooting the colour.
      for (const [part, plane] of planesOf(to).entries())
        plane[at]! += (colour[part]! - plane[at]!) * Math.min(1, strength)
    }
}

/** Half a second is played, drawn back like a record, and played again. */
export const scratch: Template = {
  reach: { back: 0.65, ahead: 0.14 },
  // `back` is the place in the film within a beat: it runs to 0.5, returns to 0.5 − 0.22 · 2 =
  // 0.06 at part 0.72, then hurries to about 1, where the next beat takes over without a jump. The
  // lag is greatest at 0.72, with 0.66 · 0.5 = 0.33 s; `before` adds 0.14 s, which makes 0.47 s
  // and stays within the 0.65 of `reach`.
  draw(shot, seconds) {
    const beat = seconds / 0.5
    const [whole, part] = [Math.floor(beat), turned(beat)]
    const back = part < 0.5 ? part : part < 0.72 ? 0.5 - (part - 0.5) * 2 : 0.06 + (part - 0.72) * 3.36
    const now = (whole + back) * 0.5
    // Full strength while the film is drawn back, otherwise a kick at the start of the beat that
    // dies quickly: 0.41 at part 0.1 and 0.01 at part 0.5. Zoom, colour split and torn strips all
    // hang on it.
    const pull = part >= 0.5 && part < 0.72 ? 1 : Math.exp(-part * 9)
    const [frame, before, after] = [shot.frame(now), shot.frame(now - 0.14), shot.frame(now + 0.14)]
    const { width, height, unit: u } = shot
    const zoom = 1 + 0.06 * pull
    const box = shot.where(now)
    const [x0, y0] = [box.x + box.width / 2, box.y + box.height * 0.4]
    const person = shot.person(now)
    const split = 9 * u * pull
    return each(emptyPicture(width, height), (ink, at, x, y) => {
      const strip = pull > 0.4 ? noise(Math.floor(y / (26 * u)), whole * 7 + Math.floor(part * 8)) : 0
      // Strips above 0.66 slip sideways, and people far less than their surroundings: a strip of
      // 0.86 moves the background by 0.2 · 190 = 38 units but a person by 0.2 · 40 = 8.
      const slip = strip > 0.66 ? (strip - 0.66) * (190 - 150 * person[at]!) * u : 0
      const row = Math.round(clamp(y0 + (y - y0) / zoom, 0, height - 1)) * width
      // Gives an index into the planes. Dividing the distance from the middle by the zoom reads
      // nearer to it, which enlarges the picture, and the clamp repeats the border pixels instead
      // of running into the next row.
      const from = (shift: number) => row + Math.round(clamp(x0 + (x - x0) / zoom + slip + shift, 0, width - 1))
      const [one, other] = [from(-split), from(split)]
      ink[0] = mix(frame.red[one]!, before.red[one]!, 0.75 * pull)
      ink[1] = frame.green[from(0)]!
      ink[2] = mix(frame.blue[other]!, after.blue[other]!, 0.75 * pull)
    })
  },
}

/** When the world begins to stop, and when it stands. */
const [slows, stands] = [0.45, 0.95]

/** The rain stops in the air, and only they go on. */
export const frozen: Template = {
  needs: { seconds: stands + 0.4 },
  reach: { held: [stands] },
  // Before `stands` the film runs on and merely loses its colour; from then on the still frame
  // takes over the surroundings while the people keep moving. `since` goes from 0 to 1 between the
  // two moments.
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const since = clamp((seconds - slows) / (stands - slows))
    let place = ownFrame(shot, seconds)
    if (seconds >= stands) {
      // Where they stood when it stopped, the film itself shows what was behind them as soon as they leave.
      const free = shot.once('stopped', () => shot.outline(stands).map((away) => smoothStep(away, 6 * u, 14 * u)))
      place = blended(place, shot.frame(stands), free)
    }
    each(place, (ink) => {
      // The light is read before the ink is tinted, since all three parts of the cold colour are
      // built from it.
      const light = lightOf(ink)
      towards(ink, [light * 0.44 + 0.015, light * 0.56 + 0.03, light * 0.7 + 0.06], 0.3 + 0.55 * since)
    })
    // How far the rain has come: it falls, slows down and hangs.
    const fallen = Math.min(seconds, slows) + (stands - slows) * (since - (since * since) / 2)
    // This is the slope of `fallen`, so the streaks shorten just as the drops slow down. Halfway,
    // at 0.7 s, the speed is 0.5 and the rain has come 0.45 + 0.5 · 0.375 = 0.6375; at 0.95 s it
    // stops at 0.7.
    const speed = 1 - since
    const rain = (isBefore: boolean) => {
      for (const { x, y, near } of drops) {
        // Every drop belongs to exactly one of the two passes, so none is painted twice. `near`
        // also sets size and speed, which makes the drops before the people the large, fast ones.
        if (near > 0.62 !== isBefore) continue
        const wide = (2.4 + near * 8) * u
        const high = wide * 1.2 + speed * (14 + near * 60) * u
        const middle = [x * width, (y * height + fallen * (700 + near * 900) * u) % height] as const
        // Clear inside, dark above and bright below, with a small light: a drop that hangs.
        dot(place, middle, [wide, high], [0.95, 0.95, 0.95], (p, q) => {
          const light =
            Math.exp(-((p + 0.3) ** 2 + (q + 0.35) ** 2) * 14) + smoothStep(q * 0.9 + 0.15, 0.45, 0.95) * 0.8
          return smoothStep(Math.hypot(p, q), 1, 0.8) * (0.22 + 0.75 * Math.min(1, light)) * (1 - speed * 0.55)
        })
      }
    }
    // The order gives the depth: far drops, then the people over them, then near drops over both.
    // `inFront` is used for what it does to `place`, as its result is not taken.
    rain(false)
    inFront(place, shot, seconds)
    rain(true)
    return place
  },
}

/**
 * The seed makes the same things at the same places whenever the module loads. All calls of `one`
 * share one random source, so reordering the fields or adding a draw moves everything that
 * follows. It must stand above the constants that call it while the module loads.
 */
const scattered = <T>(seed: number, count: number, one: (random: () => number) => T): T[] => {
  const random = randomFrom(seed)
  return Array.from({ length: count }, () => one(random))
}
/**
 * Squaring crowds the drops into the distance: a draw of 0.5 becomes 0.25, and a draw must exceed
 * about 0.79 to pass the 0.62 that puts a drop before the people.
 */
const drops = scattered(21, 380, (random) => ({ x: random(), y: random(), near: random() ** 2 }))

/** How much of a disc the people hide in the middle of the film. */
function hiddenShare(shot: Shot, { x, y }: { x: number; y: number }, radius: number): number {
  // A single moment stands for the whole film, so the answer does not change from frame to frame.
  const outline = shot.outline(shot.length / 2)
  let [hidden, count] = [0, 0]
  for (let row = Math.max(0, Math.ceil(y - radius)); row < Math.min(shot.height, y + radius); row++)
    for (let column = Math.max(0, Math.ceil(x - radius)); column < Math.min(shot.width, x + radius); column++) {
      // Pixels outside the disc or the picture are not counted, so the share refers to the visible
      // part of the disc. Without any pixel the divisor is 1 and the answer 0.
      if (Math.hypot(column - x, row - y) > radius) continue
      count++
      if (outline[row * shot.width + column]! < 0) hidden++
    }
  return hidden / Math.max(1, count)
}

/** A red sun rises behind them on paper. */
export const redSun: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const radius = Math.min(width, height) * 0.37
    // The place of the sun is found once per shot from the middle of the film; taken from the box
    // of each moment, it would wander with the people.
    const stands = shot.once('sun', () => {
      const box = shot.where(shot.length / 2)
      const middle = box.x + box.width / 2
      const y = Math.max(radius * 1.05, box.y + box.height * 0.3)
      // Whoever hides it wholly gets it beside them, on the free side; between several people it shines through.
      const hidden = hiddenShare(shot, { x: middle, y }, radius)
      // Up to 55 % hidden the sun stays behind them, and from 75 % it moves by half the box. In a
      // width of 1000 with a middle of 600 and a box 400 wide, it goes to 600 − 200 = 400, the
      // side with more room.
      const aside = (box.width / 2) * smoothStep(hidden, 0.55, 0.75)
      return { x: clamp(middle > width / 2 ? middle - aside : middle + aside, radius * 0.95, width - radius * 0.95), y }
    })
    // The sun starts one radius below the lower edge, so nothing of it shows until it begins to
    // rise.
    const [x0, y0] = [stands.x, mix(height + radius, stands.y, arriving(seconds / 0.9))]
    const grain = shot.once('paper', () => {
      const values = new Float32Array(width * height)
      for (let at = 0; at < values.length; at++)
        values[at] = (layered(noise, (at % width) / (3 * u), Math.floor(at / width) / (3 * u), 3) - 0.5) * 0.07
      return values
    })
    const ground = hex('#f3e6cf')
    const place = each(emptyPicture(width, height, ground), (ink, at, x, y) => {
      const away = Math.hypot(x - x0, y - y0)
      if (away < radius + 2) {
        // Inside this block `height` is no longer that of the picture but the height within the
        // sun, 1 at its top and 0 at its foot. The green part falls with it from 0.36 to 0.2, so
        // the sun is more orange above.
        const height = clamp((y0 + radius - y) / (2 * radius))
        towards(ink, [0.9, 0.2 + 0.16 * height, 0.14], smoothStep(away, radius + 1, radius - 1))
        // Bands of haze sink over the lower half of the sun.
        const low = (y - y0) / radius
        // Haze covers what lies above `edge` in a band: about half of it at `low` 0.1, where
        // `edge` is 0.495, and about a fifth at the foot, where it is 0.81. As `seconds` is
        // subtracted, the bands wander downwards, one band in four seconds.
        const edge = 0.46 + low * 0.35
        if (low > 0.1) towards(ink, ground, smoothStep(turned(low * 7 - seconds * 0.25), edge - 0.03, edge + 0.03))
      }
      for (let part = 0; part < 3; part++) ink[part]! += grain[at]!
    })
    // The grain is added again at half strength after the people are in place. They share the
    // paper this way, while the ground carries one and a half times the grain.
    return each(inFront(place, shot, seconds), (ink, at) => {
      for (let part = 0; part < 3; part++) ink[part]! += grain[at]! * 0.5
    })
  },
}

/** A printed page: dots, and lines that shoot at the people. */
export const manga: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    // The lines are redrawn ten times a second; between two steps the noise gets the same number
    // and they hold still, as in drawn animation.
    const step = Math.floor(seconds * 10)
    const box = shot.where(seconds)
    const [x0, y0] = [box.x + box.width / 2, box.y + Math.min(box.height, height - box.y) * 0.4]
    const [person, outline] = [shot.person(seconds), shot.outline(seconds)]
    // However large they are, the lines reach into the picture.
    const rx = Math.min(width * 0.3, Math.max(box.width * 0.8, 150 * u))
    const ry = Math.min(height * 0.34, Math.max(box.height * 0.62, 200 * u))
    return each(ownFrame(shot, seconds), (ink, at, x, y) => {
      // Everything printed below is derived from this light, so it is taken before the page
      // overwrites the ink.
      const light = lightOf(ink)
      const dots = dotAt(x, y, 7 * u, 0.66 * smoothStep(light, 0.66, 0.16))
      const printed = smoothStep(dots, 0.12, -0.12)
      // Wholly covered pixels skip the page, since the last step paints the person over it anyway.
      // Soft edges need both.
      if (person[at]! < 1) {
        const [p, q] = [(x - x0) / rx, (y - y0) / ry]
        // The direction from the middle becomes a number from 0 to 255, with 127.5 straight to the
        // right. Noise read along it stays the same outwards, which is what makes rays.
        const turn = (Math.atan2(q, p) / (2 * Math.PI) + 0.5) * 255
        const start = 0.95 + noise(turn + 60, step * 3.1) * 0.7
        // Speed lines are pointed towards the person.
        const edge = mix(1.02, 0.52, smoothStep(Math.hypot(p, q), start, start + 1.1))
        const page = 1 - 0.2 * printed
        towards(ink, [page, page, page], 1)
        towards(ink, [0.04, 0.04, 0.05], smoothStep(noise(turn, step * 7.3), edge, edge + 0.035))
      }
      const tone = 0.3 + smoothStep(light, 0.1, 0.82) * 0.75
      const black = Math.max(smoothStep(light, 0.24, 0.18), printed * smoothStep(light, 0.62, 0.45) * 0.6)
      const grey = mix(tone, 0.05, black)
      // The white rim is full up to 6.5 units from the people and gone at 8; the test for 12
      // merely spares distant pixels the work. Inside the people the rim is white as well, and the
      // next step covers it.
      if (outline[at]! < 12 * u) towards(ink, [1, 1, 1], smoothStep(outline[at]!, 8 * u, 6.5 * u))
      towards(ink, [grey, grey, grey], person[at]!)
    })
  },
}

/** Night falls, and a lamp follows them. */
export const spotlight: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const [box, person, feet] = [shot.where(seconds), shot.person(seconds), feetOf(shot, seconds)]
    const cut = isCut(shot, seconds)
    // It flickers once before it burns.
    const on = seconds < 0.3 ? (seconds > 0.1 && seconds < 0.18 ? 0.5 : 0) : 1
    const reach = Math.max(box.width * 0.85, box.height * 0.42)
    const lamp = { x: feet.x + width * 0.05, y: -height * 0.9 }
    return each(ownFrame(shot, seconds), (ink, at, x, y) => {
      // `down` is 0 at the lamp and 1 at the feet, and the beam widens with it: with a reach of
      // 200, half of the way down it is 100 pixels plus 8 units to either side.
      const down = clamp((y - lamp.y) / (feet.y - lamp.y), 0, 1.2)
      const across = Math.abs(x - mix(lamp.x, feet.x, down)) / (reach * down + 8 * u)
      const beam = y < feet.y ? smoothStep(across, 1.08, 0.72) : 0
      // The pool is a flat ellipse on the ground, so it is left out when the body is cut off and
      // no feet stand there.
      const pool = cut
        ? 0
        : smoothStep(Math.hypot((x - feet.x) / reach, (y - feet.y + 6 * u) / (reach * 0.26)), 1.08, 0.8)
      const light = lightOf(ink) * 0.1
      // The warm colour has to be taken before the next line darkens the ink to night, or the lamp
      // would light up the dark version.
      const warm: Ink = [ink[0] * 1.12 + 0.02, ink[1] * 1.04 + 0.01, ink[2] * 0.92]
      towards(ink, [light + 0.008, light + 0.01, light * 1.9 + 0.03], 1)
      towards(ink, warm, Math.max(pool, person[at]!) * on)
      if (!beam || !on) return
      const dust = 0.7 + 0.6 * (noise(x / (60 * u) + seconds * 0.4, y / (60 * u) - seconds * 0.3) - 0.5)
      shine(ink, [1, 0.93, 0.78], beam * on * (0.2 - 0.11 * down) * dust * (1 - person[at]! * 0.7))
    })
  },
}

/**
 * The power leaves about three flakes in ten above the 0.42 that puts them before the people.
 * `sway` shifts the swing so that the flakes do not move in step.
 */
const flakes = scattered(5, 620, (random) => ({ x: random(), y: random(), near: random() ** 2.4, sway: random() * 6 }))

/** Winter: everything green turns white, and flakes fall behind and before them. */
export const snow: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const time = seconds + 4
    const place = each(ownFrame(shot, seconds), (ink) => {
      const light = lightOf(ink)
      // Green counts by its lead over blue and slightly lowered red: 0.3, 0.45, 0.2 leads by 0.45
      // − 0.276 = 0.174, which is over 0.12 and thus full. It has to be measured before the first
      // tint removes the difference.
      const green = smoothStep(ink[1] - Math.max(ink[2], ink[0] * 0.92), 0, 0.12)
      towards(ink, [light * 0.82 + 0.1, light * 0.88 + 0.12, light * 0.94 + 0.17], 0.78)
      towards(ink, [0.86, 0.9, 0.96], green * smoothStep(light, 0.12, 0.5) * 0.75 + 0.1)
    })
    const fall = (isBefore: boolean) => {
      for (const { x, y, near, sway } of flakes) {
        if (near > 0.42 !== isBefore) continue
        const radius = (1.3 + near * 8.5) * u
        const drift = Math.sin(time * 1.1 + sway) * 22 * u * (0.4 + near) + time * 26 * u
        // A flake returns on the other side while 20 units outside the picture. The largest
        // reaches 9.8 · 1.68, about 16.5 units, so the jump stays unseen; larger flakes need a
        // wider margin.
        const middle = [
          turned((x * width + drift) / (width + 40 * u)) * (width + 40 * u) - 20 * u,
          turned((y * height + time * (70 + near * 260) * u) / (height + 40 * u)) * (height + 40 * u) - 20 * u,
        ] as const
        const soft = 0.5 + near * 1.2
        // Near flakes are blurred: for `near` 0 the edge fades from 0.725 to 1.2 of the radius,
        // for 1 from 0.065 to 1.68. The box below grows by `outer`, or the blur would be cut off
        // square.
        const [outer, inner] = [1 + soft * 0.4, 1 - soft * 0.55]
        dot(
          place,
          middle,
          [radius * outer, radius * outer],
          [0.97, 0.98, 1],
          (p, q) => smoothStep(Math.hypot(p, q) * outer, outer, inner) * (0.95 - near * 0.4),
        )
      }
    }
    fall(false)
    const person = shot.person(seconds)
    each(inFront(place, shot, seconds), (ink, at) => {
      if (person[at]! > 0.02) towards(ink, [ink[0] * 0.96, ink[1] * 0.99, ink[2] * 1.05 + 0.015], person[at]!)
    })
    fall(true)
    return place
  },
}

const bubbles = scattered(9, 46, (random) => ({
  x: random(),
  y: random(),
  size: 3 + random() ** 3 * 17,
  sway: random() * 6,
}))

/** The street lies in the sea. */
export const underwater: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const [frame, person] = [shot.frame(seconds), shot.person(seconds)]
    const net = lightNet(width, height, u, seconds)
    // The shift sideways depends on the row alone and the one up or down on the column alone, so
    // both are worked out once per line and not for each pixel. They stay within 9 and 3 units.
    const across = Float32Array.from(
      { length: height },
      (_, y) => Math.sin(y / (38 * u) + seconds * 2.1) * 4 * u + Math.sin(y / (90 * u) - seconds * 1.3) * 5 * u,
    )
    const down = Float32Array.from({ length: width }, (_, x) => Math.sin(x / (55 * u) + seconds * 1.7) * 3 * u)
    const result = each(emptyPicture(width, height), (ink, at, x, y) => {
      const column = Math.round(clamp(x + across[y]!, 0, width - 1))
      const from = Math.round(clamp(y + down[x]!, 0, height - 1)) * width + column
      ink[0] = frame.red[from]!
      ink[1] = frame.green[from]!
      ink[2] = frame.blue[from]!
      // The mask is read at the shifted place as well; read at `at`, it would not bend with the
      // people.
      const [light, deep, inside] = [lightOf(ink), y / height, person[from]!]
      const green = light * (0.72 - 0.2 * deep) + 0.14 - 0.05 * deep
      // The sea takes 90 % of the surroundings but just 26 % of the people, who keep most of their
      // own colour.
      towards(ink, [light * 0.14 + 0.01, green, light * (0.72 - 0.1 * deep) + 0.3 - 0.06 * deep], 0.9 - inside * 0.64)
      shine(ink, [0.6, 1, 0.95], net[at]! * (0.26 - 0.18 * inside) * (1 - deep * 0.35))
      const ray = smoothStep(noise((x - y * 0.45) / (105 * u) + seconds * 0.12, seconds * 0.25), 0.5, 0.85)
      shine(ink, [0.7, 1, 1], ray * 0.3 * (1 - deep) * (1 - inside * 0.6))
    })
    for (const { x, y, size, sway } of bubbles) {
      const radius = size * u
      // A bubble rises from one radius below the picture to one radius above it before it starts
      // again, so it never appears or vanishes in view. Large ones are faster: size 3 climbs 117
      // units a second, size 20 climbs 270.
      const row = height + radius - ((y * height + seconds * (90 + size * 9) * u) % (height + radius * 2))
      const middle = [x * width + Math.sin(seconds * 3 + sway) * 9 * u, row] as const
      dot(result, middle, [radius, radius], [0.96, 0.96, 0.96], (p, q) => {
        const away = Math.hypot(p, q)
        const gleam = Math.exp(-((p + 0.35) ** 2 + (q + 0.4) ** 2) * 22) * 0.9
        // The middle is almost clear at 0.08 and the rim is bright. Beyond the circle the answer
        // must be 0, because the gleam alone would still tint the corners of the box.
        return away > 1 ? 0 : smoothStep(away, 1, 0.9) * (0.08 + 0.6 * smoothStep(away, 0.6, 0.95)) + gleam
      })
    }
    return result
  },
}

/** The net that light draws through waves: it gathers where two slow noises meet. */
function lightNet(width: number, height: number, unit: number, seconds: number): Values {
  // Worked out at a third of the width and height, about a ninth of the pixels, and stretched at
  // the end; the factors of 3 below turn small pixels back into places of the full picture.
  const [w, h] = [Math.ceil(width / 3), Math.ceil(height / 3)]
  const small = new Float32Array(w * h)
  for (let at = 0; at < small.length; at++) {
    const [p, q] = [((at % w) * 3) / (50 * unit), (Math.floor(at / w) * 3) / (30 * unit)]
    const one = noise(p + seconds * 0.5, q + seconds * 0.2)
    const other = noise(p - seconds * 0.4 + 31, q + seconds * 0.35 + 7)
    // The light is 1 where the two noises are equal and already down to a third when they differ
    // by 0.1, which leaves thin lines. The last factor lets whole patches fade.
    small[at] = Math.exp(-Math.abs(one - other) * 11) * (0.35 + 0.65 * noise(p * 0.35 + 70, q * 0.35 - seconds * 0.3))
  }
  return stretchedValues(small, w, h, width, height)
}

/** They walk in colour through an old film. */
export const oldFilm: Template = {
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const tick = Math.floor(seconds * 16)
    // Seeded by the tick, so all frames within a sixteenth of a second share the same damage. The
    // draws below depend on their order.
    const random = randomFrom(tick * 77 + 3)
    // Rounded to whole pixels because it goes into a row index, which a fraction would break.
    const shake = Math.round((random() - 0.5) * 4 * u)
    const flicker = 0.93 + random() * 0.12
    // A scratch keeps its place for five ticks, about 0.3 s, while its width and whether it shows
    // change with the tick.
    const scratches = [0, 1, 2, 3].map((line) => ({
      x: (noise(Math.floor(tick / 5) * 3.3 + line * 17, line) * 1.6 - 0.3) * width,
      wide: (0.6 + noise(line, tick) * 0.9) * u,
      light: random() > 0.45 ? 0.3 : 0,
    }))
    const dust = Array.from({ length: 9 }, () => [random() * width, random() * height, (1.5 + random() ** 3 * 9) * u])
    const [frame, person] = [shot.frame(seconds), shot.person(seconds)]
    const columns = Float32Array.from({ length: width }, (_, x) =>
      scratches.reduce((sum, line) => sum + (Math.abs(x - line.x) < line.wide ? line.light : 0), 0),
    )
    return each(ownFrame(shot, seconds), (ink, at, x, y) => {
      if (person[at] === 1) return towards(ink, [ink[0] * 1.06, ink[1], ink[2] * 0.97], 1)
      // The shake moves the old film alone; the people come from the unshaken frame and walk
      // steadily through it.
      const from = clamp(y + shake, 0, height - 1) * width + x
      const seen = lightOf([frame.red[from]!, frame.green[from]!, frame.blue[from]!])
      // Darkens towards the corners, where it reaches 0.5 · 1.5 = 0.75 and leaves a quarter of the
      // tone.
      const edge = ((x / width - 0.5) ** 2 + (y / height - 0.5) ** 2) * 1.5
      let tone = clamp((seen - 0.5) * 1.25 + 0.5) * flicker * (1 - edge) + columns[x]!
      tone += (noise(x / (1.5 * u) + tick * 31, y / (1.5 * u)) - 0.5) * 0.16
      for (const [column, row, size] of dust as [number, number, number][])
        if (
          Math.abs(x - column) < size &&
          Math.abs(y - row) < size &&
          Math.hypot(x - column, y - row) < size * (0.6 + 0.5 * noise(x / (3 * u), y / (3 * u)))
        )
          tone = 0.9
      // Kept before the film tone overwrites the ink. It is the same colour as in the early return
      // above, so soft edges join the inside without a seam.
      const own: Ink = [ink[0] * 1.06, ink[1], ink[2] * 0.97]
      towards(ink, [tone * 0.95 + 0.05, tone * 0.87 + 0.04, tone * 0.72 + 0.03], 1)
      towards(ink, own, person[at]!)
    })
  },
}

/** Only they have colour. */
export const colourOnly: Template = {
  draw(shot, seconds) {
    const person = shot.person(seconds)
    const grey = each(ownFrame(shot, seconds), (ink, at) => {
      const light = lightOf(ink)
      towards(ink, [light * 0.9, light * 0.9, light * 0.92], 1 - person[at]!)
    })
    // The contrast is raised after the colour is taken out, and for the people too, so both parts
    // keep matching.
    return graded(grey, { contrast: 1.12 })
  },
}

/** They step out of a picture in a white frame. */
export const popOut: Template = {
  needs: { height: 0.4 },
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    // The frame is measured at the middle of the film and not at `seconds`, so it stands still
    // while the people move.
    const middle = shot.length / 2
    const box = shot.where(middle)
    const low = Math.min(height, box.y + box.height)
    const cut = isCut(shot, middle)
    // With a box from 100 to 600 the window runs from 220 to 550, so the head rises above it and
    // the feet come below.
    const [top, bottom] = [mix(box.y, low, 0.24), cut ? height * 0.93 : mix(low, box.y, 0.1)]
    const [left, right] = [width * 0.07, width * 0.93]
    const [frame, person, outline] = [shot.frame(seconds), shot.person(seconds), shot.outline(seconds)]
    const border = 13 * u
    const own: Ink = [0, 0, 0]
    return each(emptyPicture(width, height, hex('#17151c')), (ink, at, x, y) => {
      // The distance to the window's edge, negative inside: with `left` at 70, a pixel at 60 is 10
      // outside. Film, white border and shadow are told apart by this one number.
      const off = Math.max(left - x, x - right, top - y, y - bottom)
      own[0] = frame.red[at]!
      own[1] = frame.green[at]!
      own[2] = frame.blue[at]!
      if (off < -1.2) return towards(ink, own, 1)
      dim(ink, 1 - 0.45 * Math.exp(-Math.max(0, off - border) / (22 * u)))
      if (off < border) towards(ink, [0.98, 0.97, 0.95], smoothStep(off, border, border - 1.2))
      if (off < 0) towards(ink, own, smoothStep(off, 0, -1.2))
      // Without a shade on the frame nobody would seem to step out of it.
      if (off > 0 && off < border && outline[at]! > 0) dim(ink, 1 - 0.35 * Math.exp(-outline[at]! / (12 * u)))
      // Feet may stand below the frame, but not the cut edge of a body.
      towards(ink, own, person[at]! * (cut && y > bottom ? 0 : 1))
    })
  },
}
