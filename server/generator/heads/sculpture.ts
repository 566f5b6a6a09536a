import { canon } from '@server/generator/characters/face'
import type { Features } from '@server/generator/characters/fitted'
import { place } from '@server/generator/faces/landmarks'
import { calmBrow } from '@server/generator/heads/brows'
import { cushion, withinOutline } from '@server/generator/heads/outline'
import { faced } from '@server/generator/heads/relief'
import { type Distance, egg, joined, without } from '@server/generator/render/solid'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What tells one face from another; 0 is usual, most values lie between -1 and 1. */
export interface FaceForm {
  /** All known places of the face, as ways from the plain one: a grown face is copied from them. */
  features: Features
  /** Of the whole face. */
  wide: number
  /** Of its lower half. */
  jaw: number
  /** Outline of the right half from the forehead down to the chin, as ways from the usual one. */
  outline: readonly (readonly [right: number, up: number])[]
  chin: number
  /** Of the chin alone. */
  square: number
  eyes: number
  /** How far they are open. */
  open: number
  /** Outer corners up. */
  tilt: number
  apart: number
  /** How far the upper lid hides its own fold, as most have it in East Asia: 0 to 1. */
  lid: number
  nose: number
  noseLength: number
  lips: number
  mouth: number
  /** How far the corners of the lips go up: 0 to 1. */
  smile: number
  /** 0 is a closed smile, 1 a laugh. */
  laugh: number
}

/** What the years make of a face, each from 0 to 1. */
export interface Age {
  /** 0 is a child of seven, 1 a grown person. */
  grown: number
  /** Strong bones of brows, nose and jaw. */
  strong: number
  /** Lips get thin, cheeks sink, nose and ears grow. */
  old: number
}

export const childhood: Age = { grown: 0, strong: 0, old: 0 }

export interface EyeForm {
  centre: Vec
  radius: number
  /** Half the opening's width, and its height over and below the corners. */
  wide: number
  upper: number
  lower: number
  /** In radians. */
  tilt: number
  /** How clearly the upper lid folds: 0 to 1. */
  fold: number
}

export interface Sculpture {
  distance: Distance
  /** The same without its features, for what lies on it. */
  skull: Distance
  /** How far in front the skin lies at a place of the face. */
  front(x: number, y: number): number
  /** The left one of the picture is its mirror image. */
  eye: EyeForm
  /** Places along the right one, from the nose outwards. */
  brow: readonly Place[]
  mouth: MouthForm
  /** Height of its tip. */
  nose: number
  /** Middle of the right one. */
  cheek: readonly [x: number, y: number]
  chin: number
  age: Age
}

interface MouthForm {
  half: number
  /** Height of the line between the lips. */
  line(x: number): number
  /** How far a laugh opens below that line. */
  gap(x: number): number
  /** How far in front the skin lies along it. */
  depth(x: number): number
  /** Thickness of the lips. */
  upper(x: number): number
  lower(x: number): number
}

/** Inside the lids, from the eye's middle: outwards and up. */
export function openingOf({ wide, upper, lower, tilt }: EyeForm): (out: number, up: number) => number {
  const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)]
  const bow = (high: number) => (wide * wide + high * high) / (2 * high)
  const [top, low] = [bow(upper), bow(lower)]
  return (out, up) => {
    const [x, y] = [out * cos + up * sin, up * cos - out * sin]
    return Math.max(Math.hypot(x, y - upper + top) - top, Math.hypot(x, y + lower - low) - low)
  }
}

/** Of a grown face, from the forehead down to the chin. */
export const usualOutline = [
  [0, 8.25],
  [3.6, 7.87],
  [6.17, 6.22],
  [6.83, 4.95],
  [7.17, 3.6],
  [7.28, 1.93],
  [7.2, 0.4],
  [7.1, -1.13],
  [6.85, -2.77],
  [6.38, -4.49],
  [5.7, -5.77],
  [4.92, -6.66],
  [3.96, -7.45],
  [3.14, -8],
  [2.28, -8.45],
  [1.28, -8.8],
  [0, -8.92],
] as const

/** A face has no corners: each place of its outline lies between its neighbours. */
const smoothed = (outline: FaceForm['outline']): FaceForm['outline'] =>
  outline.map(([right, up], index) => {
    const [before, after] = [outline[index - 1], outline[index + 1]]
    return before && after ? [right / 2 + (before[0] + after[0]) / 4, up / 2 + (before[1] + after[1]) / 4] : [right, up]
  })

/** Where a laugh makes a face round, and where the years do. */
const cheeks = (y: number) => Math.exp(-(((y + 2.5) / 3.5) ** 2))
const jowls = (y: number) => Math.exp(-(((y + 6) / 2.2) ** 2))

type Place = readonly [x: number, y: number]

/** The right brow from the nose outwards. */
const browEdges = [
  [336, 285],
  [296, 295],
  [334, 282],
  [293, 283],
  [300, 276],
] as const

/** A child's nose: of its bridge most melts into the face, so that the tip alone is seen. */
function withToyNose(head: Distance, { nose, noseLength }: FaceForm): Distance {
  const size = 1 + 0.22 * nose
  const low = -0.75 - 0.34 * noseLength
  return (x, y, z) => {
    const body = head(x, y, z)
    if (z < 3 || y > 5 || y < -5) return body
    const way = clamp((2 - y) / (2 - low))
    const bridge = Math.hypot(x, (y - mix(2, low, way)) * 0.8, z - mix(4.5, 5.9, way ** 1.4)) - 0.5
    const tip = egg(x, y - low, z - 6.2, 0.86 * size, 0.74, 0.85)
    const wings = egg(Math.abs(x) - 0.74 * size, y - low + 0.2, z - 5.75, 0.5 * size, 0.44, 0.65)
    return joined(joined(body, bridge, 1.5), joined(tip, wings, 0.5), 0.8)
  }
}

/** The tip and the wings of a grown nose: the places known of a face are too few for them. */
function withWings(head: Distance, { height, ahead, half }: { height: number; ahead: number; half: number }): Distance {
  return (x, y, z) => {
    const body = head(x, y, z)
    const side = Math.abs(x)
    if (z < 3 || side > half + 1.5 || Math.abs(y - height) > 2.5) return body
    const tip = egg(x, y - height - 0.05, z - ahead + 0.62, half * 0.56, 0.68, 0.78)
    const wings = egg(side - half * 0.66, y - height + 0.14, z - ahead + 1.25, half * 0.36, 0.46, 0.78)
    const nostrils = egg(side - half * 0.36, y - height + 0.66, z - ahead + 0.85, half * 0.2, 0.17, 0.36)
    return without(joined(body, joined(tip, wings, 0.3), 0.55), nostrils, 0.15)
  }
}

/** A head around the skull that all hair is made for: large above; a child's has the whole face in its lower half. */
export function sculptureOf(form: FaceForm, { grown, strong, old }: Age = childhood, hasEars = true): Sculpture {
  const by = (child: number, adult: number) => mix(child, adult, grown)
  // Large eyes suit everybody, but round cheeks would make grown people all alike.
  const shaped = Math.min(1, grown * 1.35)
  // Lips that are hardly apart would show neither teeth nor a smile.
  const laugh = form.laugh < 0.4 ? 0 : mix(0.6, 1, form.laugh)
  // Round cheeks are enough for a child.
  const broad = by(Math.min(1, form.wide), form.wide)
  const long = 1 - by(0.055, 0.04) * broad
  const wide = 1 + by(0.05, 0.045) * broad
  const jaw = by(Math.min(1, form.jaw), form.jaw)
  const eyeX = by(3.12, 3.2) + by(0.14, 0.16) * form.apart
  const eyeY = by(1.8, 2.4)
  const differs = smoothed(smoothed(form.outline))
  const outline = usualOutline.map(([x, y], index): readonly [number, number] => {
    const [own, up] = differs[index]!
    // A smile broadens cheeks, and on a woman a heavy jaw is the first thing that is wrong. Below a raised camera every
    // jaw is narrow.
    const right =
      own * mix(1, own > 0 ? mix(0.3, 1, strong) : 0.5, smoothStep(y, 5, -5)) +
      0.22 * laugh * cheeks(y) +
      0.38 * old * jowls(y)
    // Jaw and chin recede from the viewer, and would look narrower than they are.
    return [
      (0.97 + 0.02 * smoothStep(y, -1, -6) + 0.04 * smoothStep(y, -6, -8)) * (x + 2 * right),
      (y - 2.6) * 0.97 + eyeY + 1.5 * up,
    ]
  })
  const chin = mix(-6.5 * long - 0.32 * form.chin, outline.at(-1)![1], shaped)
  /** How wide this face is at a height of a child's head, beside the usual one: no child has a heavy jaw. */
  const widths = form.outline
    .slice(4, -3)
    .map(([right], index) => 1 + clamp((1.5 * right) / usualOutline[index + 4]![0], -0.03, 0.05 - 0.007 * index))
  const ownWidth = (y: number) => {
    const way = clamp((2.4 - y) / 7.2) * (widths.length - 1.001)
    return mix(widths[way | 0]!, widths[(way | 0) + 1]!, way % 1)
  }
  // A friend would draw what is special about a face a little larger.
  const features = form.features.map((way) => times(way, 1.3))
  /** Places of the person's own face, and the heights where they are drawn. */
  const own = (index: number) => plus(canon.points[index]!, features[index]!)
  const drawnAt = (y: number) => (y - 2.6) * 0.97 + eyeY
  const nose = by(-0.75 - 0.34 * form.noseLength, drawnAt(own(place.noseBase)[1]) + 0.5)
  const [cheekX, cheekY] = [by(3.5, 4.05) * wide, by(-1.75, -0.75 + 0.45 * form.smile) * long]
  const full = by(2.5, 1.5) + 0.24 * (jaw > 0 ? 0.4 : 1) * jaw * (1 - 0.6 * grown)
  const chinWide = by(1.7 + 0.25 * form.square, 1.85 + 0.4 * strong + 0.22 * form.square) + by(0.12, 0) * jaw

  const within = withinOutline(outline)
  const low = (y: number) => smoothStep(y, 1, chin)
  const cushioned = cushion(
    within,
    6.3,
    (y) => mix(-1.6, 1.2, low(y)),
    (y) => mix(6.6, 3.4, low(y)),
  )
  const round: Distance = (x, y, z) => egg(x, y - 0.5 - (chin + 5.9) * 0.5, z + 1.1, 6.7 * wide, 6.5 * long, 6.7)
  const face =
    shaped === 0
      ? round
      : shaped === 1
        ? cushioned
        : (x: number, y: number, z: number) => mix(round(x, y, z), cushioned(x, y, z), shaped)
  const soft = by(3, 2.8)
  const base: Distance = (x, y, z) => {
    const side = Math.abs(x) / mix(ownWidth(y), 1, shaped)
    let body = egg(x, y - 4.5, z + 4, 8.2, 9, 9.4)
    body = joined(body, face(side, y, z), soft)
    body = joined(body, Math.hypot(side - cheekX, y - cheekY, z - by(2.2, 2)) - full, 2.4)
    return joined(body, egg(x, y - chin - 1.4, z - by(3.1, 3.7), chinWide, by(1.35, 1.5), 1.6), by(3.4, 2))
  }
  const depthAt = (distance: Distance) => (x: number, y: number) => {
    let z = 9
    for (let step = 0; step < 40; step++) {
      const away = distance(x, y, z)
      if (away < 0.005) break
      z -= away * 0.8
    }
    return z
  }
  const half = by(2.1, 2.85) + by(0.32, 0.4) * Math.max(-1.5, form.mouth) * (1 - 0.5 * laugh) + by(0.22, 0.4) * laugh
  const height = by(mix(nose, chin, 0.5), drawnAt(own(13)[1]) - 0.1) + 0.12 * laugh
  const taper = (x: number) => Math.sqrt(Math.max(0, 1 - (x / half) ** 2))
  const thin = 1 - 0.4 * old
  const lips = {
    half,
    line: (x: number) =>
      height +
      by(0.4 + 0.28 * form.smile, 0.08 + 0.55 * form.smile) *
        (1 - 0.3 * laugh) *
        (Math.min(1.2, Math.abs(x) / half) ** by(2, 2.5) - 0.4),
    gap: (x: number) => by(0.98, 1.35) * laugh * taper(x) ** 1.5,
    // A laugh draws them thin.
    upper: (x: number) =>
      (by(0.28, 0.5 - 0.27 * strong) + by(0.12, 0.18 - 0.08 * strong) * form.lips) *
      thin *
      (1 - 0.3 * laugh) *
      taper(x) ** 1.3 *
      (1 - by(0.18, 0.28) * Math.exp(-((x / by(0.3, 0.4)) ** 2))),
    lower: (x: number) =>
      (by(0.38, 0.62 - 0.27 * strong) + by(0.14, 0.22 - 0.1 * strong) * form.lips) *
      thin *
      (1 - 0.35 * laugh) *
      taper(x) ** by(1.2, 1.3),
  }
  // Around the eyes a grown face is drawn larger than life.
  const lifeSize = (away: number) => mix(0.74, 1, smoothStep(away, 1.6, 4))
  const plain = grown
    ? faced(base, depthAt(base), features, {
        within,
        from(x, y) {
          const [out, up] = [Math.abs(x) - eyeX, y - eyeY]
          const size = lifeSize(Math.hypot(out, up))
          const [across, high] = [(eyeX + out * size) / 0.97, (up * size) / 0.97 + 2.6]
          // Noses are drawn smaller.
          const beside = Math.exp(-((across / 3) ** 2) - ((y - nose - 0.3) / 2.4) ** 2)
          return [across * (1 + (0.42 - 0.34 * strong) * beside), high]
        },
        isMouth: (x, y) => smoothStep(Math.hypot(x / (half + 0.9), (y - height) / 1.9), 1, 0.7),
      })
    : withToyNose(base, form)
  const wing = own(place.rightWing)[0] * (0.74 + 0.18 * strong)
  const bare = grown ? withWings(plain, { height: nose, ahead: depthAt(plain)(0, nose), half: wing }) : plain
  const smooth = depthAt(bare)
  const radius = by(2.75, 2.25)
  const halfEye = by(2.02, 1.98 - 0.12 * strong) + 0.16 * form.eyes
  // Larger than in life, but as narrow or as round beside other people's as there.
  const openEye =
    2 * halfEye * (by(0.49, 0.41 - 0.03 * old) + by(0.08, 0.075) * Math.min(1.2, form.open)) * (1 - 0.14 * form.lid)
  const eye: EyeForm = {
    centre: [eyeX, eyeY, by(2.5, smooth(eyeX, eyeY) + 0.28 - radius)],
    radius,
    wide: halfEye,
    upper: 0.6 * openEye,
    lower: 0.4 * openEye,
    tilt: by(0.05, 0.03) + by(0.13, 0.2) * Math.max(-0.2, form.tilt) + 0.08 * form.lid,
    fold: 1 - form.lid,
  }
  // They lie as far over the lid as in life, or large eyes would push them up.
  const [ownEye, ownLid] = [(own(362)[0] + own(263)[0]) / 2, own(386)[1]]
  const brow = calmBrow(
    browEdges.map(([upper, lower]): Place => {
      const [x, y] = times(plus(own(upper), own(lower)), 0.5)
      return [eyeX + (x - ownEye) * (x < ownEye ? 1.06 : 0.96), eyeY + eye.upper + (y - ownLid) * by(0.9, 0.97)]
    }),
  )
  const opening = openingOf(eye)
  /** The lips' line in steps, with the depth of the skin there. */
  const steps = 24
  const depths = Array.from({ length: steps + 1 }, (_, index) => {
    const x = (index / steps) * half * 1.15
    return smooth(x, lips.line(x))
  })
  const mouth: MouthForm = {
    ...lips,
    depth(x) {
      const way = clamp(Math.abs(x) / (half * 1.15)) * steps
      const from = Math.min(steps - 1, way | 0)
      return mix(depths[from]!, depths[from + 1]!, way - from)
    },
  }

  const earY = by(0.7, 0.3)
  const distance: Distance = (x, y, z) => {
    let body = bare(x, y, z)
    const side = Math.abs(x)
    // Lids lie around the ball.
    const [out, up, deep] = [side - eye.centre[0], y - eye.centre[1], z - eye.centre[2]]
    const ball = Math.hypot(out, up, deep) - eye.radius - 0.14
    if (ball < 1.2) {
      body = joined(body, ball, 1.1)
      if (deep > 0) body = without(body, opening(out, up), 0.14)
    }
    if (side < half + 1 && y < height + 2 && y > height - 3 && z > 2) {
      const x1 = Math.min(side, half)
      const [line, skin] = [mouth.line(x1), mouth.depth(x1)]
      const gap = mouth.gap(x1)
      const [top, low] = [mouth.upper(x1), mouth.lower(x1)]
      const beyond = side - x1
      const upper = Math.hypot(beyond, (y - line - top * 0.62) * 0.9, z - skin + 0.12) - top * 0.8
      const lower = Math.hypot(beyond, (y - line + gap + low * 0.62) * 0.9, z - skin + 0.16) - low * 0.85
      body = joined(body, Math.min(upper, lower), 0.4)
      if (!gap) return body
      const middle = line - gap / 2
      const slit = Math.hypot(beyond, Math.max(0, Math.abs(y - middle) - gap / 2), Math.max(0, skin - z - 0.3 - gap))
      body = without(body, slit - 0.05, 0.16)
    }
    // Ears are shallow bowls.
    if (hasEars && side > 5.5 && y > -4 && y < 5) {
      const size = by(0.88, 0.82 + 0.12 * strong + 0.1 * old)
      const [ex, ey, ez] = [side - by(8.15, 8), y - earY, z + 2.3].map((way) => way / size) as [number, number, number]
      const lean = ex + ez * 0.45
      const ear = egg(lean, ey, ez, 0.75, 2.05, 1.55)
      const bowl = egg(lean - 0.55, ey - 0.15, ez - 0.15, 0.62, 1.35, 0.95)
      body = joined(body, without(ear, bowl, 0.4) * size, 0.6)
    }
    return body
  }
  return {
    distance,
    skull: base,
    front: depthAt(distance),
    eye,
    brow,
    mouth,
    nose,
    cheek: [cheekX, cheekY],
    chin,
    age: { grown, strong, old },
  }
}
