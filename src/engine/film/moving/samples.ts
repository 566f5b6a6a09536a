import type { TransitionConfig } from '@/engine/film/film'
import { drawAnimation } from '@/engine/film/moving/animations'
import { drawTransition } from '@/engine/film/moving/transitions'
import type { Layer } from '@/engine/gpu/gpu'
import { kernelText } from '@/engine/gpu/kernelText'
import type { Passes } from '@/engine/gpu/passes'
import { clamp } from '@/platform/numbers'

/** An entry of a catalogue as its tile plays it. */
export interface Sample {
  /** Animations are named after their slot. */
  readonly kind: 'transition' | 'effect' | 'start' | 'end' | 'combo' | 'text' | 'filter'
  /** The file that tells how it moves, or the colour table of a filter. */
  readonly path: string
  /** So long it takes by itself, or shows. Effects have no end. */
  readonly seconds: number
  /** What a text says. */
  readonly words?: string
  /** What a transition begins with. */
  readonly uniforms?: TransitionConfig['uniforms']
}

/** Between two runs the picture rests, or one would not see what moves. */
const restSeconds = 0.9

/** What shows after so many seconds: how far the entry is, and whether the pictures have changed places. */
export function sampleMoment({ kind, seconds }: Sample, after: number): { time: number; swapped: boolean } {
  if (kind === 'effect') return { time: after, swapped: false }
  if (kind === 'text') return { time: after % seconds, swapped: false }
  if (kind === 'combo') return { time: (after / seconds) % 1, swapped: false }
  const lap = seconds + restSeconds
  const within = after % lap
  // What comes in plays at once; all others show the picture first.
  const time = clamp((within - (kind === 'start' ? 0 : restSeconds)) / seconds)
  return { time, swapped: kind === 'transition' && Math.floor(after / lap) % 2 === 1 }
}

/** The second that tells most about an entry, for people who want no motion. */
export function tellingSecond({ kind, seconds }: Sample): number {
  if (kind === 'effect') return 1.3
  // Its words stand for the second half of their time.
  if (kind === 'text') return 0.9 * seconds
  if (kind === 'combo') return 0.1 * seconds
  return kind === 'start' ? 0.2 * seconds : restSeconds + (kind === 'end' ? 0.7 : 0.45) * seconds
}

/** Null when the text is broken. */
export function drawSample(
  passes: Passes,
  text: string,
  sample: Sample,
  pictures: readonly [Layer, Layer],
  after: number,
): Layer | null {
  const { time, swapped } = sampleMoment(sample, after)
  const [one, other] = pictures
  if (sample.kind === 'transition')
    return drawTransition(passes.gpu, text, swapped ? [other, one] : [one, other], time, sample.uniforms)
  if (sample.kind !== 'effect') return drawAnimation(passes.gpu, text, one, time, one)
  return passes.kernel(one, kernelText(text), { intensity: 1, seconds: time })
}
