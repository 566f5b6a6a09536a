/*
 * Describes acts such as smiling or nodding as functions of time and finds the one that a wish
 * asks for. poseOf runs the function of an act for a share of the film, sets what it leaves out to
 * zero and lays blinks over the eyes. The acts combine visits, which rise, stay and fall back to
 * zero, with waves, which swing a whole number of times; that is what lets the end of a film meet
 * its start.
 */
import type { Expression } from '@server/generator/faces/expressions'
import type { Wish } from '@server/generator/words/wish'
import { clamp, smoothStep } from '@/platform/numbers'

/** How a head is held at a moment, and what its face does. Turns are in radians, all else runs from 0 to 1. */
export interface Pose {
  /** To the picture's right, and down. */
  yaw: number
  pitch: number
  /** Clockwise. */
  roll: number
  moods: Partial<Record<Expression, number>>
  /** How far each eye of the picture is closed. */
  left: number
  right: number
  /** How much of the second picture of the face shows, such as an older one. */
  other: number
}

/** What a person does; `share` runs from 0 to 1, and the end leads back to the start. */
type Act = (share: number) => Partial<Pose>

/**
 * times has to be a whole number, or the ends of the film no longer meet. shift counts in full
 * swings: 0.3 begins three tenths of a swing later in the curve.
 */
const wave = (share: number, times = 1, shift = 0): number => Math.sin((share * times + shift) * Math.PI * 2)
/** Comes, stays and goes. */
const visit = (share: number, from: number, to: number, slope = 0.13): number =>
  smoothStep(share, from, from + slope) * (1 - smoothStep(share, to - slope, to))

const acts = {
  smile: (share) => {
    // Rises from 0.08 to 0.28, holds until 0.77 and is back at zero at 0.97.
    const way = visit(share, 0.08, 0.97, 0.2)
    return { yaw: way * 0.05, roll: way * 0.035, pitch: -way * 0.03, moods: { smile: way * 1.15 } }
  },
  laugh: (share) => {
    const way = visit(share, 0.1, 0.95, 0.16)
    // Nine shakes over the film, heard of only between 0.25 and 0.85. They move the laugh between
    // 0.72 and 1 of its strength, so it does not drop away between them.
    const shake = wave(share, 9) * visit(share, 0.25, 0.85)
    return {
      pitch: -way * 0.09 + shake * 0.016,
      roll: way * 0.05,
      moods: { laugh: way * (0.86 + 0.14 * shake) },
      left: way * 0.18,
      right: way * 0.18,
    }
  },
  wink: (share) => {
    // With this short slope the eye is fully closed from 0.43 to 0.55; the other eye only blinks.
    const wink = visit(share, 0.36, 0.62, 0.07)
    return {
      roll: -wink * 0.07,
      yaw: wink * 0.05,
      moods: { smile: 0.35 * visit(share, 0.1, 0.95), wink: wink * 0.8 },
      right: wink,
    }
  },
  surprise: (share) => {
    const way = visit(share, 0.22, 0.9, 0.08)
    return { pitch: -way * 0.06, moods: { surprise: way * 0.9 } }
  },
  // The first glance ends at 0.46 and the second starts at 0.5, so the head passes the middle
  // before it turns the other way, up to 0.24 each time.
  look: (share) => ({
    yaw: (visit(share, 0.06, 0.46, 0.12) - visit(share, 0.5, 0.94, 0.12)) * 0.24,
    pitch: wave(share, 2) * 0.02,
    moods: { smile: 0.25 * visit(share, 0.5, 0.98) },
  }),
  nod: (share) => ({
    pitch: wave(share, 3) * 0.085 * visit(share, 0.1, 0.9),
    moods: { smile: 0.55 * visit(share, 0.1, 0.98, 0.2) },
  }),
  no: (share) => ({
    yaw: wave(share, 3) * 0.14 * visit(share, 0.1, 0.9),
    moods: { sad: 0.15 * visit(share, 0.1, 0.9) },
  }),
  talk: (share) => {
    const speaks = visit(share, 0.06, 0.94, 0.05)
    // Two rhythms of 7 and 11 swings make the mouth move unevenly. Their weights add up to 1, so
    // the sum stays within 1, and its absolute value opens the mouth on both halves of a swing.
    const mouth = Math.abs(wave(share, 7) * 0.6 + wave(share, 11, 0.3) * 0.4)
    // Clamping drops the negative half of the wave, so that the lips are pursed only now and then.
    return {
      yaw: wave(share, 2) * 0.05,
      pitch: wave(share, 3, 0.1) * 0.025,
      roll: wave(share, 1) * 0.02,
      moods: { laugh: speaks * mouth * 0.5, kiss: speaks * clamp(wave(share, 3, 0.4)) * 0.3 },
    }
  },
  sing: (share) => {
    const sings = visit(share, 0.06, 0.95, 0.08)
    return {
      yaw: wave(share) * 0.09,
      roll: wave(share, 2) * 0.06,
      moods: { surprise: sings * (0.35 + 0.3 * Math.abs(wave(share, 4))), smile: 0.3 },
      left: sings * 0.25,
      right: sings * 0.25,
    }
  },
  kiss: (share) => {
    // The kiss fades from 0.52 to 0.62 while the smile sets in at 0.6. That smile ends exactly at
    // 1, the latest a visit may end without breaking the loop.
    const kiss = visit(share, 0.25, 0.62, 0.1)
    return {
      pitch: kiss * 0.03,
      yaw: kiss * 0.04,
      moods: { kiss, smile: 0.7 * visit(share, 0.6, 1, 0.14) },
      left: kiss * 0.5,
      right: kiss * 0.5,
    }
  },
  sad: (share) => {
    const way = visit(share, 0.08, 0.97, 0.2)
    return { pitch: way * 0.09, roll: way * 0.03, moods: { sad: way * 0.85 }, left: way * 0.12, right: way * 0.12 }
  },
  angry: (share) => {
    const way = visit(share, 0.1, 0.95, 0.14)
    return { pitch: way * 0.05, yaw: wave(share, 2) * 0.03 * way, moods: { angry: way * 0.9 } }
  },
  dream: (share) => {
    const way = visit(share, 0.12, 0.9, 0.16)
    return { pitch: -way * 0.06, roll: way * 0.05, moods: { smile: way * 0.45 }, left: way, right: way }
  },
  dance: (share) => ({
    yaw: wave(share, 4) * 0.1,
    roll: wave(share, 4, 0.12) * 0.1,
    pitch: wave(share, 8) * 0.035,
    moods: { smile: 0.75 * visit(share, 0.02, 0.99, 0.1) },
  }),
  // The second picture fades in from 0.14 to 0.44, stays until 0.66 and is gone at 0.96.
  age: (share) => ({ yaw: wave(share) * 0.05, moods: { smile: 0.2 }, other: visit(share, 0.14, 0.96, 0.3) }),
} satisfies Record<string, Act>

/**
 * A new act becomes a name here by itself, but it also needs a row in words, because wordsFor
 * relies on finding one.
 */
export type ActName = keyof typeof acts
export const actNames = Object.keys(acts) as ActName[]

/** The words that name an act; the first one that fits is played. */
const words: readonly (readonly [ActName, readonly string[]])[] = [
  ['wink', ['wink', 'twinkle']],
  ['laugh', ['laugh', 'giggle', 'joke', 'funny']],
  ['sing', ['sing', 'song', 'karaoke']],
  ['kiss', ['kiss', 'kisses', 'love']],
  ['talk', ['talk', 'speak', 'say', 'tell', 'chat', 'story']],
  ['dance', ['dance', 'groove', 'party', 'beat']],
  ['surprise', ['surprise', 'surprised', 'amaze', 'amazed', 'shock', 'shocked', 'wow', 'gasp']],
  ['nod', ['nod', 'yes', 'agree']],
  ['no', ['no', 'shake', 'refuse']],
  ['look', ['look', 'turn', 'watch', 'curious', 'search']],
  ['age', ['older', 'old', 'age', 'years', 'grandma', 'grandpa']],
  ['sad', ['sad', 'cry', 'tears', 'lonely']],
  ['angry', ['angry', 'furious', 'mad', 'scowl']],
  ['dream', ['dream', 'sleep', 'breathe', 'relax', 'meditate', 'eyes']],
  ['smile', ['smile', 'happy', 'joy', 'cheerful', 'warm']],
]

/** Acts that show what is behind the lips. */
export const opensMouth: ReadonlySet<ActName> = new Set(['laugh', 'talk', 'sing'])

export const wordsFor = (act: ActName): readonly string[] => words.find(([name]) => name === act)![1]

/**
 * The order of the rows settles sentences that fit several: "Grandpa laughs about a joke" has
 * words of both laugh and age, and laugh stands higher.
 */
export const actIn = (wish: Wish): ActName | undefined => words.find(([, names]) => wish.has(...names))?.[0]

/** People blink every few seconds, also while they do something. */
const blinkAt = (share: number, shift: number): number =>
  [0.17, 0.71].reduce((most, moment) => {
    // Distance to the blink around the loop, whichever way is shorter: from 0.02 to 0.71 it is
    // 0.31 across the seam, not 0.69.
    const away = Math.abs(((share + shift - moment + 1.5) % 1) - 0.5)
    // Fully closed within 0.004 of the moment and open again from 0.026 on.
    return Math.max(most, 1 - smoothStep(away, 0.004, 0.026))
  }, 0)

/**
 * shift moves only the blinks and not the act, so people who do the same thing can blink at
 * different moments.
 */
export function poseOf(act: ActName, share: number, shift = 0): Pose {
  const { yaw = 0, pitch = 0, roll = 0, moods = {}, left = 0, right = 0, other = 0 }: Partial<Pose> = acts[act](share)
  const blink = blinkAt(share, shift)
  // The larger value wins, so a blink neither opens an eye that the act holds closed nor pushes it
  // beyond 1.
  return { yaw, pitch, roll, moods, other, left: Math.max(left, blink), right: Math.max(right, blink) }
}
