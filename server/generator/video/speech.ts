/*
 * Turns a file's sound into one loudness level for each 30 ms, sets a limit between the file's own
 * quiet and loud levels, and joins the windows that reach it into timed segments. Silent files
 * give an empty list.
 */
import { soundIn } from '@server/generator/video/film'

export interface Segment {
  startMs: number
  endMs: number
  text: string
  cueId: string
}

const windowMs = 30
/** Shorter pauses belong to a sentence, shorter sounds are no speech. */
const pauseMs = 420
const shortestMs = 240
const longestMs = 4200

/** Where somebody speaks, by how loud it is against the quiet parts. What is said only a speech service can tell. */
export async function speechIn(file: string): Promise<Segment[]> {
  const levels = await loudness(file)
  if (!levels.length) return []
  const sorted = [...levels].sort((one, other) => one - other)
  const quiet = sorted[Math.floor(sorted.length * 0.15)]!
  const loud = sorted[Math.floor(sorted.length * 0.92)]!
  if (loud < 0.004) return []
  // With quiet at 0.01 and loud at 0.11 the limit is 0.026.
  const limit = Math.max(0.003, quiet + (loud - quiet) * 0.16)
  const found: { start: number; end: number }[] = []
  for (const [index, level] of levels.entries()) {
    if (level < limit) continue
    const [start, end] = [index * windowMs, (index + 1) * windowMs]
    const last = found.at(-1)
    // Both bounds must hold, so unbroken sound is cut before it reaches 4200 ms and the next
    // window opens a new segment.
    if (last && start - last.end < pauseMs && end - last.start < longestMs) last.end = end
    else found.push({ start, end })
  }
  return found
    .filter(({ start, end }) => end - start >= shortestMs)
    .map(({ start, end }, index) => ({ startMs: start, endMs: end, text: '…', cueId: `cue_${index + 1}` }))
}

async function loudness(file: string): Promise<number[]> {
  const levels: number[] = []
  // These run on from one sample to the next, since a window may span two; an unfinished last
  // window is dropped.
  let [sum, count] = [0, 0]
  for await (const sample of soundIn(file)) {
    const data = new Float32Array(sample.numberOfFrames)
    sample.copyTo(data, { planeIndex: 0, format: 'f32-planar' })
    const size = Math.round((sample.sampleRate * windowMs) / 1000)
    sample.close()
    for (const value of data) {
      sum += value * value
      if (++count < size) continue
      levels.push(Math.sqrt(sum / count))
      ;[sum, count] = [0, 0]
    }
  }
  return levels
}
