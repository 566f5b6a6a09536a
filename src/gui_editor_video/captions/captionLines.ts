import { isJsonObject, type JsonObject } from '@/app/json'
import type { CaptionLine } from '@/gui_editor_video/film/edits/captions'

/** One spoken word, as the backend hears it. Those with the same number are read together. */
interface CaptionCue {
  readonly startMs: number
  readonly endMs: number
  readonly text: string
  readonly cueId: number
}

function readCue(json: unknown): CaptionCue {
  if (!isJsonObject(json)) throw new SyntaxError('A spoken word is damaged')
  const whole = (key: string) => numberIn(json, key)
  const text = json.text ?? ''
  if (typeof text !== 'string') throw new SyntaxError('A spoken word is no text')
  return { startMs: whole('startMs'), endMs: whole('endMs'), text, cueId: whole('cueId') }
}

function numberIn(json: JsonObject, key: string): number {
  const value = json[key] ?? 0
  if (typeof value !== 'number') throw new SyntaxError(`A spoken word's "${key}" is no number`)
  return value
}

/** The words of the backend's answer in the order in which they are said. Throws when that is damaged. */
export function parseCaptionCues(text: string): CaptionCue[] {
  const json: unknown = JSON.parse(text)
  const segments = (isJsonObject(json) && json.segments) || []
  if (!Array.isArray(segments)) throw new SyntaxError('The spoken words are no list')
  return segments.map(readCue).sort((one, other) => one.startMs - other.startMs)
}

/** Whether somebody says more than the answer holds. */
export const missesWords = (text: string): boolean => {
  const json: unknown = JSON.parse(text)
  return isJsonObject(json) && json.unclear === true
}

/** These letters stand without spaces between words. */
const spaceless = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}ー、。，！？]/u

/** Words with what parts them in their script. */
const parted = (words: readonly CaptionCue[]): string[] =>
  words.map(({ text }, at) => {
    const next = words[at + 1]?.text
    return next === undefined || spaceless.test(text.slice(-1)) || spaceless.test(next.slice(0, 1)) ? text : `${text} `
  })

/** What is read at once, in the order in which it is said. */
export function groupCaptionLines(cues: readonly CaptionCue[]): CaptionLine[] {
  const groups = new Map<number, CaptionCue[]>()
  for (const cue of cues) groups.set(cue.cueId, [...(groups.get(cue.cueId) ?? []), cue])
  const lines = Array.from(groups.values(), (group) => {
    const spoken = group.sort((one, other) => one.startMs - other.startMs)
    const startSec = spoken[0]!.startMs / 1000
    const texts = parted(spoken)
    const words = spoken.map(({ startMs, endMs }, at) => ({
      text: texts[at]!,
      startSec: startMs / 1000 - startSec,
      endSec: endMs / 1000 - startSec,
    }))
    return { startSec, endSec: spoken.at(-1)!.endMs / 1000, text: texts.join(''), words }
  })
  return lines.sort((one, other) => one.startSec - other.startSec)
}
