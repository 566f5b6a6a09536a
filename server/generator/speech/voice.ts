import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { soundRate, windowSeconds } from '@server/generator/speech/sound'
import { InferenceSession, Tensor } from 'onnxruntime-node'

/** Seconds of a film in which somebody speaks. */
export interface Span {
  readonly from: number
  readonly to: number
}

/** The network judges steps of 32 ms, and sees a little of what was before each. */
const [step, before] = [512, 64]
export const stepSeconds = step / soundRate
const stepsAtOnce = 500

/** How likely somebody speaks, for each step of a sound. Only these numbers stay in memory. */
export async function voiceIn(sound: AsyncIterable<Float32Array>): Promise<number[]> {
  const session = await InferenceSession.create(join(contentFolder(), 'assets/models/speech-finder.onnx'), {
    intraOpNumThreads: 1,
  })
  const likely: number[] = []
  const size = before + step
  const nothingHeard = () => new Tensor('float32', new Float32Array(128), [1, 1, 128])
  let [h, c] = [nothingHeard(), nothingHeard()]
  const frames = new Float32Array(stepsAtOnce * size)
  let [filled, count] = [before, 0]
  const judge = async () => {
    const input = new Tensor('float32', frames.slice(0, count * size), [count, size])
    const { speech_probs: answer, hn, cn } = await session.run({ input, h, c })
    likely.push(...(answer!.data as Float32Array))
    ;[h, c] = [hn as typeof h, cn as typeof c]
    frames.copyWithin(0, count * size - before, count * size)
    count = 0
  }
  try {
    for await (const block of sound)
      for (const value of block) {
        frames[count * size + filled++] = value
        if (filled < size) continue
        count++
        filled = before
        if (count === stepsAtOnce) await judge()
        else frames.copyWithin(count * size, count * size - before, count * size)
      }
    if (count) await judge()
  } finally {
    await session.release()
  }
  return likely
}

const [begins, goesOn] = [0.5, 0.35]
/** A shorter sound is no speech, a shorter pause no pause. */
const [shortestVoice, shortestPause] = [0.2, 0.16]

/** The passages in which somebody speaks. */
export function spansOf(likely: readonly number[]): Span[] {
  const spans: Span[] = []
  let speaks = false
  for (const [index, value] of likely.entries()) {
    speaks = value >= (speaks ? goesOn : begins)
    if (!speaks) continue
    const [from, to] = [index * stepSeconds, (index + 1) * stepSeconds]
    const last = spans.at(-1)
    if (last && from - last.to < shortestPause) spans[spans.length - 1] = { from: last.from, to }
    else spans.push({ from, to })
  }
  return spans.filter(({ from, to }) => to - from >= shortestVoice)
}

/** After so long a pause a new window begins: in long pauses the writer invents words. */
const longestPause = 3
const longest = windowSeconds - 1

/** Passages that are written together. Who speaks on and on is cut where the voice is weakest. */
export function windowsOf(spans: readonly Span[], likely: readonly number[]): Span[][] {
  const windows: Span[][] = []
  const add = (span: Span): void => {
    const window = windows.at(-1)
    if (!window || span.from - window.at(-1)!.to > longestPause) windows.push([span])
    else if (span.to - window[0]!.from <= longest) window.push(span)
    else {
      // It is full, and ends at the longest pause of its second half, where a sentence may end too.
      const pauses = [...window, span].map(({ from }, at) =>
        at && from - window[0]!.from > longest / 2 ? from - window[at - 1]!.to : 0,
      )
      const rest = window.splice(pauses.indexOf(Math.max(...pauses)) || window.length)
      windows.push(rest.length ? rest : [span])
      if (rest.length) add(span)
    }
  }
  for (const { from, to } of spans) {
    let start = from
    while (to - start > longest) {
      const cut = weakestIn(likely, start + longest / 2, start + longest)
      add({ from: start, to: cut })
      start = cut
    }
    add({ from: start, to })
  }
  return windows
}

function weakestIn(likely: readonly number[], from: number, to: number): number {
  const [first, last] = [Math.floor(from / stepSeconds), Math.floor(to / stepSeconds)]
  let weakest = first
  for (let index = first; index < last; index++) if (likely[index]! < likely[weakest]!) weakest = index
  return weakest * stepSeconds
}

/** The first and last sounds of a sentence are soft. */
const margin = 0.2

/** What the writer hears of a window: a little more than the speech, but nothing of the neighbouring windows. */
export const withMargins = (windows: readonly (readonly Span[])[]): Span[] =>
  windows.map((window, index) => ({
    from: Math.max(0, windows[index - 1]?.at(-1)?.to ?? 0, window[0]!.from - margin),
    to: Math.min(windows[index + 1]?.[0]?.from ?? Number.POSITIVE_INFINITY, window.at(-1)!.to + margin),
  }))
