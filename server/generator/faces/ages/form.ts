import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { curve } from '@server/generator/faces/wrinkles'
import { areaOf, eachWithin } from '@server/generator/pixels/mesh'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/*
 * What the years add to a face, as flesh that stands out or sinks in on a plain head seen from the front. There it always
 * lies in the same places; the landmarks of a photo carry it over to every face and pose. All lengths are shares of the
 * way from ear to ear.
 */

/** Places of the plan for one length from ear to ear. */
const scale = 480
const [left, top] = [-0.56, -0.69]
const [width, height] = [Math.round(1.12 * scale), Math.round(1.28 * scale)]

export interface Form {
  /** Bags, folds and hanging cheeks. */
  flesh: Values
  /** Wrinkles. */
  lines: Values
  width: number
  height: number
  scale: number
}

/** Where the plain face's points lie on the plan. */
export const plan: readonly Point[] = (() => {
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [x, -y, -z])))
  return canon.points.map(([x, y]) => ({
    x: ((x - face.centre.x) / face.size - left) * scale,
    y: ((-y - face.centre.y) / face.size - top) * scale,
  }))
})()

type Profile = (away: number, along: number) => number

/** Adds a profile along a line; `away` grows to the left of its way. */
function drawn(to: Values, line: readonly (readonly [number, number])[], reach: number, profile: Profile): void {
  const points = curve(
    line.map(([x, y]) => ({ x: (x - left) * scale, y: (y - top) * scale })),
    3,
  )
  const far = reach * scale
  const nearest = new Float32Array(to.length).fill(Infinity)
  const [aways, alongs] = [new Float32Array(to.length), new Float32Array(to.length)]
  for (let index = 0; index + 1 < points.length; index++) {
    const [a, b] = [points[index]!, points[index + 1]!]
    const [dx, dy] = [b.x - a.x, b.y - a.y]
    const long = Math.hypot(dx, dy) || 1
    for (
      let y = Math.max(0, Math.floor(Math.min(a.y, b.y) - far));
      y <= Math.min(height - 1, Math.max(a.y, b.y) + far);
      y++
    )
      for (
        let x = Math.max(0, Math.floor(Math.min(a.x, b.x) - far));
        x <= Math.min(width - 1, Math.max(a.x, b.x) + far);
        x++
      ) {
        const t = clamp(((x - a.x) * dx + (y - a.y) * dy) / (long * long))
        const [ox, oy] = [x - a.x - dx * t, y - a.y - dy * t]
        const squared = ox * ox + oy * oy
        const at = y * width + x
        if (squared > far * far || squared >= nearest[at]!) continue
        const side = (dy * (x - a.x) - dx * (y - a.y)) / long < 0 ? -1 : 1
        nearest[at] = squared
        aways[at] = (side * Math.sqrt(squared)) / scale
        alongs[at] = (index + t) / (points.length - 1)
      }
  }
  for (let at = 0; at < to.length; at++) if (nearest[at]! < Infinity) to[at]! += profile(aways[at]!, alongs[at]!)
}

/** Flesh that hangs over a line: steep right beside it, so that its shade ends there and fades on the way up. */
const hanging =
  (deep: number, edge: number, reach: number, from = 0.15, until = 0.8): Profile =>
  (away, along) => {
    const ends = smoothStep(along, 0, from) * smoothStep(along, 1, until)
    const over = (1 - Math.exp(-Math.max(0, away) / edge)) * Math.exp(-((away / reach) ** 2))
    const groove = -0.12 * Math.exp(-((away / (edge * 0.3)) ** 2))
    return deep * ends * (over + groove)
  }

/** Skin that folds in itself: a narrow valley between two soft cushions, deep in some places and gone in others. */
const wrinkle = (deep: number, wide: number, seed: number): Profile => {
  const noise = noiseFrom(seed)
  return (away, along) => {
    const strength = smoothStep(along, 0, 0.35) * smoothStep(along, 1, 0.6) * (0.15 + 1.3 * noise(along * 4, seed))
    const shift = away + (noise(along * 4, 3.3) - 0.5) * wide * 1.1
    return deep * strength * (0.35 * Math.exp(-((shift / (wide * 3.2)) ** 2)) - Math.exp(-((shift / wide) ** 2)))
  }
}

let form: Form | undefined

/** Always the same, so it is drawn once. */
export function oldForm(): Form {
  form ??= drawnForm()
  return form
}

const seed = 7

function drawnForm(): Form {
  const flesh = new Float32Array(width * height)
  const lines = new Float32Array(width * height)
  const random = randomFrom(seed)
  const near = (value: number, by: number) => value + (random() - 0.5) * by
  const dome = (u: number, v: number, wide: number, tall: number, high: number) => {
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++) {
        const away = ((x / scale + left - u) / wide) ** 2 + ((y / scale + top - v) / tall) ** 2
        if (away < 9) flesh[y * width + x]! += high * Math.exp(-away)
      }
  }
  for (const side of [-1, 1]) {
    const on = (...points: [number, number][]) => points.map(([u, v]): [number, number] => [u * side, v])
    // What lies left of a line on one half lies right of it on the other.
    const mirrored =
      (profile: Profile): Profile =>
      (away, along) =>
        profile(side * away, along)
    const own = near(1, 0.25)
    // The cheek over the fold from the nose to the mouth.
    drawn(
      flesh,
      on([0.114, -0.04], [0.136, 0.015], [0.168, 0.075], [0.195, 0.135], [0.21, 0.195], [0.21, 0.26]),
      0.2,
      mirrored(hanging(0.017 * own, 0.026, 0.12, 0.25, 0.5)),
    )
    // Where it ends the skin folds.
    drawn(
      lines,
      on([0.122, -0.01], [0.142, 0.03], [0.172, 0.085], [0.198, 0.145], [0.212, 0.205]),
      0.04,
      wrinkle(0.003, 0.006, seed + 60 + side),
    )
    // From the corner of the mouth to the jaw.
    drawn(
      flesh,
      on([0.172, 0.225], [0.19, 0.28], [0.196, 0.34], [0.188, 0.4], [0.17, 0.45]),
      0.15,
      mirrored(hanging(0.009 * own, 0.024, 0.08, 0.35, 0.4)),
    )
    // The bag below the eye.
    drawn(
      flesh,
      on([0.112, -0.2], [0.14, -0.152], [0.19, -0.124], [0.245, -0.124], [0.3, -0.16]),
      0.1,
      mirrored(hanging(0.011 * own, 0.016, 0.045, 0.3, 0.5)),
    )
    // The upper lid, which hangs most over the outer corner.
    drawn(
      flesh,
      on([0.15, -0.275], [0.21, -0.279], [0.27, -0.258], [0.32, -0.213]),
      0.08,
      mirrored(hanging(0.007, 0.01, 0.03, 0.5, 0.8)),
    )
    // Cheeks and temples lose their fat.
    dome(0.34 * side, 0.1, 0.09, 0.12, -0.008)
    dome(0.43 * side, -0.36, 0.05, 0.09, -0.014)
    // A cheek that has smiled for a life lies in bows around the mouth.
    for (const [row, [u, upper, lower]] of (
      [
        [0.262, 0.0, 0.3],
        [0.312, 0.03, 0.34],
        [0.358, 0.05, 0.29],
      ] as const
    ).entries()) {
      const bow = near(0, 0.012)
      drawn(
        lines,
        on(
          [u - 0.03 + bow, upper],
          [u + 0.004, mix(upper, lower, 0.33) + bow],
          [u + 0.008 + bow, mix(upper, lower, 0.66)],
          [u - 0.028, lower + bow],
        ),
        0.03,
        wrinkle((0.0023 - row * 0.0004) * near(1, 0.5), near(0.0075, 0.003), seed + 130 + row * 3 + side),
      )
    }
    // Rays beside the eye, and thin skin below it.
    for (let ray = 0; ray < 5; ray++) {
      const angle = -0.62 + ray * 0.3 + near(0, 0.1)
      const long = near(0.085, 0.04)
      const start = 0.022 + 0.012 * random()
      const of = (far: number, bend: number): [number, number] => [
        0.312 + Math.cos(angle + bend) * far,
        -0.222 + Math.sin(angle + bend) * far,
      ]
      drawn(
        lines,
        on(of(start, 0), of(start + long * 0.5, 0.05), of(start + long, 0.18)),
        0.02,
        wrinkle(0.0023, 0.0052, seed + ray * 7 + side),
      )
    }
    for (let row = 0; row < 4; row++) {
      const low = row * 0.013
      drawn(
        lines,
        on(
          [0.135 + row * 0.01, -0.186 + low],
          [0.2, -0.178 + low],
          [0.265, -0.19 + low],
          [0.31 + row * 0.012, -0.205 + low * 1.4],
        ),
        0.015,
        wrinkle(0.0011, 0.003, seed + 40 + row * 5 + side),
      )
    }
  }
  // Thin lips pull the skin around them into pleats.
  for (let pleat = 0; pleat < 13; pleat++) {
    const u = -0.132 + pleat * 0.022 + near(0, 0.01)
    const [upper, lower] = [0.118 + near(0, 0.02) + Math.abs(u) * 0.16, 0.176 + Math.abs(u) * 0.14]
    drawn(
      lines,
      [
        [u * 1.16, upper],
        [u * 1.06 + near(0, 0.004), mix(upper, lower, 0.5)],
        [u, lower],
      ],
      0.012,
      wrinkle(0.0019 * near(1, 0.9), 0.0036, seed + 160 + pleat),
    )
    if (pleat % 2) continue
    drawn(
      lines,
      [
        [u * 0.9, 0.288 - Math.abs(u) * 0.2],
        [u * 0.98, 0.315 - Math.abs(u) * 0.2],
        [u * 1.08, 0.345 - Math.abs(u) * 0.2],
      ],
      0.012,
      wrinkle(0.0013 * near(1, 0.9), 0.0038, seed + 180 + pleat),
    )
  }
  // Each furrow of the forehead is a few shorter ones that run beside each other for a while.
  for (let row = 0; row < 4; row++) {
    const v = -0.438 - row * 0.046 + near(0, 0.012)
    for (let part = 0; part < 4; part++) {
      const [from, until] = [-0.31 + part * 0.14 + near(0, 0.05), -0.04 + part * 0.13 + near(0, 0.06)]
      const bow = (u: number, off: number): [number, number] => [
        u,
        v + off + 0.008 * Math.cos(Math.min(Math.abs(u), 0.3) * 21) + u * u * 0.3,
      ]
      const lean = near(0, 0.012)
      drawn(
        lines,
        [
          bow(from, -lean),
          bow(mix(from, until, 0.35), near(0, 0.004)),
          bow(mix(from, until, 0.7), near(0, 0.004)),
          bow(until, lean),
        ],
        0.03,
        wrinkle((0.0021 - row * 0.0001) * near(1, 0.8), near(0.0052, 0.0024), seed + 90 + row * 4 + part),
      )
    }
  }
  return {
    flesh: blurred(flesh, width, height, 0.007 * scale),
    lines: blurred(lines, width, height, 0.0015 * scale),
    width,
    height,
    scale,
  }
}

/** For every pixel of a photo its place on the plan, and how surely it lies on the face. */
export interface Places {
  x: Values
  y: Values
  inside: Values
}

export function placesOf(landmarks: Float32Array, wide: number, tall: number, even: number): Places {
  const [x, y, inside] = [0, 1, 2].map(() => new Float32Array(wide * tall)) as [Values, Values, Values]
  for (let first = 0; first < canon.triangles.length; first += 3) {
    const corners = canon.triangles.slice(first, first + 3)
    const [a, b, c] = corners.map((index) => ({ x: landmarks[index * 3]!, y: landmarks[index * 3 + 1]! })) as [
      Point,
      Point,
      Point,
    ]
    // What looks away from the viewer is hidden.
    if (areaOf(a, b, c) * front <= 0) continue
    const [p, q, r] = corners.map((index) => plan[index]!) as [Point, Point, Point]
    eachWithin([a, b, c], wide, tall, 0.001, (at, second, third) => {
      x[at] = p.x * (1 - second - third) + q.x * second + r.x * third
      y[at] = p.y * (1 - second - third) + q.y * second + r.y * third
      inside[at] = 1
    })
  }
  // Between two triangles the plan would bend like paper.
  const cover = blurred(inside, wide, tall, even)
  const smooth = (values: Values) => blurred(values, wide, tall, even).map((value, at) => value / (cover[at]! + 1e-4))
  return { x: smooth(x), y: smooth(y), inside: cover.map((value) => smoothStep(value, 0.55, 0.98)) }
}

const front = areaOf(...(canon.triangles.slice(0, 3).map((index) => plan[index]!) as [Point, Point, Point]))
