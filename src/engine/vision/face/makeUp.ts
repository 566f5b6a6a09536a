/*
 * Puts make-up on one face, from numbered looks chosen for it. A look is a function that takes the
 * frame of a face and gives back a list of paints: shapes placed by landmarks and sized by the
 * face, with colour, softness and strength. The looks are set up once, when the module loads, but
 * their shapes are worked out anew for each face. madeUp goes through the areas from the ground
 * up, takes for each the look chosen for it or else the one of a whole set, and lays its paints
 * one after another on a copy of the picture. The untouched picture stays at hand for measuring,
 * so what is measured does not depend on what has been painted.
 */
import type { makeUpAreas } from '@/engine/vision/codes'
import { eyelashes, eyeliner, eyeShadow } from '@/engine/vision/face/eyeMakeUp'
import { seenEyes } from '@/engine/vision/face/eyes'
import { between, distanceOf, FaceFrame, type MeasuredFace, type Point, rounded } from '@/engine/vision/face/geometry'
import { at, chance, type Look, on, oval } from '@/engine/vision/face/makeUpShapes'
import { applyPaint, type Color, colorOf, lightOf, type Paint } from '@/engine/vision/face/paint'
import { softnessOf } from '@/engine/vision/face/sharpness'
import { uncovered } from '@/engine/vision/face/surface'
import { outlines } from '@/engine/vision/outlines'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/**
 * A new area needs a list in looks, or the types do not fit, and also a place in order, which no
 * type asks for: an area missing there is not painted.
 */
export type MakeUpArea = (typeof makeUpAreas)[number]

interface Worn {
  /** From 1. */
  readonly look: number
  /** From 0 to 1. */
  readonly strength: number
  /** In place of the look's own; a whole set keeps its colours. */
  readonly color?: Color
}

/** The looks that a face wears. */
export type MakeUp = { readonly [area in MakeUpArea]?: Worn }

// Lips

type Finish = 'matt' | 'satin' | 'gloss'
/**
 * Goes into the paint of the lip colour, while gleamOf is the strength of the separate light spot
 * on the lower lip. Even matt keeps a faint spot of 0.25.
 */
const shineOf: Readonly<Record<Finish, number>> = { matt: 1, satin: 1.1, gloss: 1.6 }
const gleamOf: Readonly<Record<Finish, number>> = { matt: 0.25, satin: 0.4, gloss: 0.6 }

/** Towards the corners of a mouth the red of its lips gets thinner than their landmarks lie: by so much of the way inwards. */
const besideCorners: { readonly [landmark: number]: readonly [inner: number, share: number] } = {
  146: [95, 0.45],
  91: [88, 0.15],
  375: [324, 0.45],
  321: [318, 0.15],
}

/**
 * Gives two paints, colour and gleam, or three with a liner. A stain has a wider soft edge and
 * less strength and cover than a lipstick.
 */
const lipstick =
  (hex: string, finish: Finish = 'satin', { liner, stain = false }: { liner?: string; stain?: boolean } = {}): Look =>
  (frame) => {
    const outline = rounded(
      outlines.lips.map((landmark) => {
        // A landmark without an entry is paired with itself at share 0 and stays where it is.
        // Landmark 146 moves 45% of the way to 95.
        const [inner = landmark, share = 0] = besideCorners[landmark] ?? []
        return between(frame.at(landmark), frame.at(inner), share)
      }),
    )
    // Lips that touch still have a small gap between landmarks 13 and 14. On a face 500 high the
    // mouth counts as open above 6; below that no mouth shape is handed on, and the lips are
    // painted as one closed area.
    const opens = distanceOf(frame.at(13), frame.at(14)) > frame.height * 0.012
    const lips: Paint = {
      shapes: [outline],
      soft: frame.width * (stain ? 0.035 : 0.012),
      mouth: opens ? rounded(outlines.mouth.map((landmark) => frame.at(landmark))) : undefined,
      color: colorOf(hex),
      strength: stain ? 0.6 : 0.8,
      cover: stain ? 0.2 : 0.7,
      shine: shineOf[finish],
      on: 'lips',
    }
    // Light from above lies on the fullest part of the lower lip.
    const [inner, outer] = [frame.at(14), frame.at(17)]
    // 42% of the way from the inner edge of the lower lip to its outer edge.
    const full = between(inner, outer, 0.42)
    const gleam: Paint = {
      shapes: [oval(frame.moved(full, -0.07, 0), frame.moved(full, 0.07, 0), distanceOf(inner, outer) * 0.3)],
      soft: frame.width * 0.02,
      color: colorOf('#ffe9e4'),
      strength: gleamOf[finish],
      cover: 0,
      gain: 1.5,
      tone: 0.25,
    }
    if (!liner) return [lips, gleam]
    const middle = between(frame.at(13), frame.at(14))
    // The outline drawn in by a quarter towards the middle of the mouth. The liner goes first over
    // the full outline, then the lip colour over this smaller shape with a softer edge, 0.03
    // instead of 0.012 of the width. So the liner stays as a rim that melts inwards; in the other
    // order it would cover the lip colour.
    const within = outline.map((point) => between(point, middle, 0.25))
    return [{ ...lips, color: colorOf(liner) }, { ...lips, shapes: [within], soft: frame.width * 0.03 }, gleam]
  }

// Cheeks and the shape of the face

const powder = (frame: FaceFrame, shapes: Point[][], hex: string, strength: number, soft = 0.09): Paint => ({
  shapes,
  soft: soft * frame.width,
  color: colorOf(hex),
  strength,
  cover: 0,
  on: 'skin',
  within: rounded(
    outlines.face.map((landmark) => frame.at(landmark)),
    2,
  ),
})

type BlushShape = 'apples' | 'lifted' | 'draped' | 'sun'

const blush =
  (hex: string, shape: BlushShape = 'apples'): Look =>
  (frame) => {
    // The callback works on one side of the face. Landmarks come in pairs, the right side's first,
    // and the side picks one of the two.
    const cheeks = on(frame, (side) => {
      const apple = at(frame, side, [50, 280])
      const bone = at(frame, side, [116, 345])
      const temple = at(frame, side, [127, 356])
      // All four shapes are worked out and one is taken. They run from the apple towards the bone,
      // or on towards the temple; a share below 0 starts the oval before the apple, on the side
      // away from the bone.
      const shapes = {
        apples: oval(between(apple, bone, -0.4), between(apple, bone, 0.9), frame.width * 0.1, -0.3),
        lifted: oval(between(apple, bone, 0.2), between(bone, temple, 0.35), frame.width * 0.09, -0.4),
        draped: oval(between(apple, bone, 0.4), between(bone, temple, 0.6), frame.width * 0.1, -0.3),
        sun: oval(between(apple, bone, -0.5), between(apple, bone, 0.8), frame.width * 0.1),
      }
      return { ...powder(frame, [shapes[shape]], hex, 0.36, 0.13), gain: 0.96 }
    })
    // Sun also reaches over the nose. That patch lies across both sides, so it is added once,
    // outside the callback, and weaker: 0.2 against 0.36 on the cheeks.
    if (shape !== 'sun') return cheeks
    const nose = oval(frame.moved(frame.at(5), -0.1, 0), frame.moved(frame.at(5), 0.1, 0), frame.height * 0.05)
    return [...cheeks, powder(frame, [nose], hex, 0.2, 0.05)]
  }

type ContourPart = 'cheeks' | 'jaw' | 'nose' | 'temples'

const contour =
  (hex: string, parts: readonly ContourPart[], strength = 0.55): Look =>
  (frame) =>
    on(frame, (side, out) => {
      const places: Readonly<Record<ContourPart, Point[]>> = {
        cheeks: oval(at(frame, side, [93, 323]), at(frame, side, [207, 427]), frame.width * 0.09, 0.6),
        jaw: oval(at(frame, side, [58, 288]), at(frame, side, [149, 378]), frame.width * 0.07, 0.3),
        nose: oval(
          frame.moved(frame.at(6), 0.065 * out, 0),
          frame.moved(frame.at(4), 0.08 * out, -0.02),
          frame.width * 0.03,
        ),
        temples: oval(at(frame, side, [54, 284]), at(frame, side, [162, 389]), frame.width * 0.08),
      }
      // One paint for each part, in the order of the list. The oval on the nose is only 0.03 of
      // the face's width thick, so the softness of 0.085 used elsewhere would wash it out.
      return parts.map((part) => ({
        ...powder(frame, [places[part]], hex, strength, part === 'nose' ? 0.034 : 0.085),
        gain: 0.86,
        tone: 0.3,
      }))
    })

type GlowPart = 'cheeks' | 'nose' | 'brows' | 'lip' | 'corners' | 'forehead'

const highlight =
  (hex: string, parts: readonly GlowPart[], strength = 0.55): Look =>
  (frame) => {
    const { width, height } = frame
    const glow = (shape: Point[], soft: number) => ({
      ...powder(frame, [shape], hex, strength, soft),
      gain: 1.45,
      tone: 0.4,
    })
    // Parts on the middle line of the face are made once here, those in pairs in the callback
    // below. A new part belongs in exactly one of the two: in both it would be painted double, in
    // neither it would be dropped without an error.
    const middle: Partial<Record<GlowPart, Paint>> = {
      nose: glow(oval(frame.at(6), frame.at(4), width * 0.025), 0.022),
      lip: glow(
        oval(frame.moved(frame.at(0), -0.03, -0.014), frame.moved(frame.at(0), 0.03, -0.014), height * 0.012),
        0.016,
      ),
      forehead: glow(
        oval(frame.moved(frame.at(151), -0.08, 0), frame.moved(frame.at(151), 0.08, 0), height * 0.07),
        0.06,
      ),
    }
    const beside = on(frame, (side, out) => {
      const places: Partial<Record<GlowPart, Paint>> = {
        cheeks: glow(oval(at(frame, side, [117, 346]), at(frame, side, [143, 372]), width * 0.045), 0.04),
        brows: glow(oval(at(frame, side, [224, 444]), at(frame, side, [113, 342]), height * 0.016), 0.022),
        corners: glow(
          oval(at(frame, side, [243, 463]), frame.moved(at(frame, side, [243, 463]), -0.02 * out, 0), width * 0.03),
          0.014,
        ),
      }
      return parts.flatMap((part) => places[part] ?? [])
    })
    // A part that one table lacks adds nothing there. The middle parts come first, whatever the
    // order in the list.
    return [...parts.flatMap((part) => middle[part] ?? []), ...beside]
  }

// Brows

const browLines = {
  right: { upper: [70, 63, 105, 66, 107], lower: [46, 53, 52, 65, 55] },
  left: { upper: [300, 293, 334, 296, 336], lower: [276, 283, 282, 295, 285] },
} as const

const eyebrows =
  (
    hex: string,
    { strength = 0.55, hairs = false, full = 0 }: { strength?: number; hairs?: boolean; full?: number } = {},
  ): Look =>
  (frame) =>
    on(frame, (side, out) => {
      // Both lines have five landmarks in the same order, from the temple inwards, so that points
      // with the same index lie over each other. The steps below rely on that.
      const lineOf = (line: 'upper' | 'lower') => browLines[side][line].map((landmark) => frame.at(landmark))
      const [upper, lower] = [lineOf('upper'), lineOf('lower')]
      // Shares count from the lower line to the upper one. By default the brow fills 0.2 to 0.86
      // of the height between them; with full at 0.14 it fills 0.13 to 1.
      const top = upper.map((point, index) => between(lower[index]!, point, 0.86 + full))
      const bottom = lower.map((point, index) => between(point, upper[index]!, 0.2 - full / 2))
      // The bottom line runs forwards and the top line back, which makes a ring that does not
      // cross itself. With hairs this layer is only the ground and gets 0.6 of the strength, as
      // the strokes add to it.
      const brow: Paint = {
        shapes: [rounded([...bottom, ...top.toReversed()], 3)],
        soft: frame.width * 0.016,
        color: colorOf(hex),
        strength: hairs ? strength * 0.6 : strength,
        cover: 0.5,
        on: 'hair',
      }
      if (!hairs) return brow
      // Each hair has its own thirtieth of the brow and a chance place within it, so they look
      // uneven but do not bunch up. Place runs from 0 to 4 over the five points: hair 15 with a
      // chance of 0.5 gets 15.5 / 30 * 4 = 2.07, just past the third point.
      const strokes = Array.from({ length: 30 }, (_, index) => {
        const place = ((index + 0.2 + 0.6 * chance(index)) / 30) * 4
        // There are four stretches between five points; the cap keeps the next point within the
        // line.
        const from = Math.min(3, Math.floor(place))
        const [low, high] = [bottom, top].map((line) => between(line[from]!, line[from + 1]!, place - from)) as [
          Point,
          Point,
        ]
        // Towards the temple they lie flatter.
        const lean = (0.018 + 0.02 * (1 - place / 4)) * out
        // Hairs start in the lower part of the brow and end in its upper part. Adding 40 and 80 to
        // the index keeps these draws apart from the one for the place.
        const start = between(low, high, 0.4 * chance(index + 40))
        const end = frame.moved(between(low, high, 0.7 + 0.3 * chance(index + 80)), lean, 0)
        // A thin triangle: two points close together at the root and one at the tip, so that the
        // hair tapers.
        return [frame.moved(start, -0.003, 0), end, frame.moved(start, 0.003, 0)]
      })
      return [brow, { ...brow, shapes: strokes, soft: frame.width * 0.005, strength: strength * 0.7, cover: 0.7 }]
    })

/**
 * Returns its argument as it is. It checks the names of the areas and gives all sets one type, so
 * that an area a set leaves out can still be asked for.
 */
const set = (parts: { readonly [area in Exclude<MakeUpArea, 'sets'>]?: number }) => parts

/** Whole looks, put together from the ones below. */
const sets = [
  set({ blush: 1, highlight: 1, eyelashes: 1, eyebrows: 1, lips: 1 }),
  set({ blush: 2, highlight: 2, eyeShadow: 1, eyelashes: 2, eyebrows: 1, lips: 7 }),
  set({ contour: 1, highlight: 1, eyeliner: 3, eyelashes: 3, eyebrows: 2, lips: 4 }),
  set({ eyeShadow: 4, eyeliner: 6, eyelashes: 2, eyebrows: 2, lips: 1 }),
  set({ blush: 2, highlight: 3, eyeShadow: 1, eyeliner: 1, eyelashes: 2, lips: 3 }),
  set({ blush: 6, highlight: 5, eyeShadow: 3, eyelashes: 1, eyebrows: 4, lips: 7 }),
  set({ contour: 1, highlight: 4, eyeShadow: 5, eyeliner: 4, eyelashes: 3, eyebrows: 1, lips: 6 }),
  set({ blush: 7, highlight: 6, eyeShadow: 6, eyeliner: 1, eyelashes: 6, eyebrows: 1, lips: 2 }),
]

/** All looks by their number, from 1. Content refers to them: new ones go to the end. */
const looks: { readonly [area in Exclude<MakeUpArea, 'sets'>]: readonly Look[] } = {
  blush: [
    blush('#e8667c'),
    blush('#f0805f'),
    blush('#d9667a', 'lifted'),
    blush('#c4503a', 'lifted'),
    blush('#b8506e', 'draped'),
    blush('#e07a5f', 'sun'),
    blush('#c25a8c', 'draped'),
    blush('#a84a52'),
  ],
  contour: [
    contour('#9a5f3c', ['cheeks'], 0.5),
    contour('#9a5f3c', ['cheeks', 'jaw']),
    contour('#8e5636', ['cheeks', 'nose', 'temples']),
    contour('#8e5636', ['nose'], 0.6),
    contour('#8e5636', ['jaw'], 0.62),
    contour('#9a6642', ['cheeks', 'temples'], 0.6),
    contour('#8a5538', ['cheeks', 'jaw', 'nose', 'temples']),
    contour('#a06a40', ['temples', 'jaw'], 0.6),
  ],
  highlight: [
    highlight('#fff0dc', ['cheeks']),
    highlight('#ffe6cf', ['cheeks', 'nose']),
    highlight('#fff4ec', ['cheeks', 'nose', 'lip', 'corners'], 0.55),
    highlight('#ffdfb0', ['cheeks', 'brows'], 0.6),
    highlight('#ffd9a0', ['cheeks', 'nose', 'forehead'], 0.5),
    highlight('#ffd6dc', ['cheeks', 'lip', 'brows'], 0.55),
    highlight('#f1ecff', ['cheeks', 'corners'], 0.6),
    highlight('#fff6ea', ['nose', 'lip', 'corners', 'brows'], 0.55),
  ],
  eyeliner: [
    eyeliner('#14100f', { thick: 0.6 }),
    eyeliner('#3a241c', { thick: 0.8 }),
    eyeliner('#100d0d', { thick: 1, wing: 0.6 }),
    eyeliner('#0c0a0a', { thick: 1.4, wing: 1 }),
    eyeliner('#100d0d', { thick: 0.9, wing: 0.4, under: true }),
    eyeliner('#1c1513', { thick: 1.3, under: true, smudged: true }),
    eyeliner('#1f3f8f', { thick: 1.1, wing: 0.6 }),
    eyeliner('#1d6b52', { thick: 1.1, wing: 0.8 }),
  ],
  eyelashes: [
    eyelashes({ length: 0.8, count: 16 }),
    eyelashes({ length: 1.05 }),
    eyelashes({ length: 1.2, peak: 0 }),
    eyelashes({ length: 1.2, count: 24, under: true }),
    eyelashes({ length: 1.4, count: 26, peak: 0.1 }),
    eyelashes({ length: 1.3, count: 23, peak: 0.45, under: true }),
    eyelashes({ length: 1.3, count: 23, uneven: true }),
    eyelashes({ length: 1, color: '#4a2c1c' }),
  ],
  eyeShadow: [
    eyeShadow('#b8836a', { height: 1.2, strength: 0.65 }),
    eyeShadow('#c26f7c', { outer: '#86404f', middle: '#f0bfb8', shine: 1.15, strength: 0.72 }),
    eyeShadow('#b07250', { outer: '#74422e', middle: '#dcab84', shine: 1.2, strength: 0.6 }),
    eyeShadow('#5a4a40', { height: 1.1, outer: '#261d18', lashes: '#1a1411', under: true, strength: 0.66 }),
    eyeShadow('#76543f', { height: 1.1, outer: '#3a261e', lashes: '#261915', middle: '#d0a88e', wing: 0.4 }),
    eyeShadow('#8a6aa8', { outer: '#4f3a70', middle: '#cdb4de' }),
    eyeShadow('#5f8060', { outer: '#34523a', wing: 0.6 }),
    eyeShadow('#4f78b0', { outer: '#263f70', middle: '#a8c8e8', height: 1.1, strength: 0.42 }),
  ],
  eyebrows: [
    eyebrows('#5a4032', { hairs: true }),
    eyebrows('#3a2a22', { hairs: true, strength: 0.7 }),
    eyebrows('#1c1614', { strength: 0.6 }),
    eyebrows('#8a6a48', { hairs: true, strength: 0.75 }),
    eyebrows('#2c201c', { hairs: true, strength: 0.8, full: 0.14 }),
    eyebrows('#7a4028', { hairs: true, strength: 0.65 }),
    eyebrows('#6a5c54', { strength: 0.5 }),
    eyebrows('#141010', { hairs: true, strength: 0.85, full: 0.08 }),
  ],
  lips: [
    lipstick('#c4736c'),
    lipstick('#c9566a'),
    lipstick('#e07f86', 'gloss'),
    lipstick('#b3122a', 'matt'),
    lipstick('#d93a3a', 'gloss'),
    lipstick('#7a1f38', 'matt'),
    lipstick('#d66c62'),
    lipstick('#b03a78'),
    lipstick('#c08272', 'matt', { liner: '#86483c' }),
    lipstick('#c0364c', 'satin', { stain: true }),
    lipstick('#8a4a3a', 'satin'),
    lipstick('#5a1f3c', 'gloss'),
  ],
}

/**
 * Numbers from 1 up to and including this count are valid.
 */
export const looksIn = (area: MakeUpArea): number => (area === 'sets' ? sets : looks[area]).length

/** From the ground up: lines and lashes lie over powder. */
const order = ['contour', 'blush', 'highlight', 'eyeShadow', 'eyebrows', 'eyeliner', 'eyelashes', 'lips'] as const

/**
 * Brows are not among them, so they are painted even beside an eye that is not seen.
 */
const onEyes: ReadonlySet<MakeUpArea> = new Set(['eyeShadow', 'eyeliner', 'eyelashes'])

/**
 * True for make-up without any area. A whole set makes it false, whatever the set holds, and an
 * area counts as soon as its key is there.
 */
export const isForEyes = (makeUp: MakeUp): boolean =>
  Object.keys(makeUp).every((area) => onEyes.has(area as MakeUpArea))

/** The picture with make-up on one face. What is chosen for an area replaces that of a whole look. */
export async function madeUp(
  picture: Pixels,
  face: MeasuredFace,
  makeUp: MakeUp,
  breathe: () => Promise<void>,
): Promise<Pixels> {
  const frame = new FaceFrame(face.landmarks)
  // Looks count from 1, lists from 0: set 1 is sets[0], and its lips: 1 leads to looks.lips[0].
  const whole = makeUp.sets && sets[makeUp.sets.look - 1]
  // Paint goes on this copy. The picture itself stays unchanged, as the light and the paints below
  // are still measured on it.
  const result = { width: picture.width, height: picture.height, data: picture.data.slice() }
  const softness = softnessOf(picture, frame)
  const eyes = seenEyes(picture, face)
  // Landmarks can lie outside the picture; they read the nearest pixel at its edge.
  const lightAt = ({ x, y }: Point) => {
    const column = Math.round(clamp(x, 0, picture.width - 1))
    const at = (Math.round(clamp(y, 0, picture.height - 1)) * picture.width + column) * 4
    return lightOf([picture.data[at]!, picture.data[at + 1]!, picture.data[at + 2]!])
  }
  // How surely something lies over the lips. At 0.8 clear or more this is 0, at 0.76 it is a half,
  // at 0.72 or less it is 1. Without a measurement the lips count as clear.
  const covered = smoothStep(1 - (face.clear?.lips ?? 1), 0.2, 0.28)
  for (const area of order) {
    const number = whole?.[area]
    // An area's own choice wins whole, with its strength and colour. Otherwise the look comes from
    // the set with the strength of the set. A number can only come from a chosen set, so
    // makeUp.sets is there.
    const worn: Worn | null = makeUp[area] ?? (number ? { look: number, strength: makeUp.sets!.strength } : null)
    const look = worn && looks[area][worn.look - 1]
    // Nothing chosen, or a number beyond the list: the area is left out and the others go on.
    if (!look) continue
    for (const paint of look(frame, lightAt)) {
      await breathe()
      // Make-up for an eye that is not seen is left out. Paints that name no side are not held
      // back.
      if (paint.side && onEyes.has(area) && !eyes.includes(paint.side)) continue
      // A colour that is worn replaces that of each paint of the look. Edges get at least the
      // softness of the photo, or a fine hair would look pasted on a blurred face: a softness of 2
      // becomes 3 where the photo has 3. Strengths multiply, so a lipstick of 0.8 worn at 0.5 goes
      // on with 0.4.
      applyPaint(result, picture, frame, face.surface ?? uncovered, {
        ...paint,
        color: worn.color ?? paint.color,
        covered,
        soft: Math.max(paint.soft, softness),
        strength: paint.strength * worn.strength,
      })
    }
  }
  return result
}
