/*
 * Turns what a caller wrote into the plain fields that a document will hold, without changing the
 * map it was given. writeFields walks the named fields and calls itself where a merge goes into a
 * map; other values go to resolve, which checks them and fills in markers, maps with a single "$"
 * key. One depth count runs through both, and whatever does not fit throws "invalid-argument".
 */
import {
  addKey,
  isMap,
  nowKey,
  removeKey,
  timeKey,
  type WireMap,
  type WireValue,
  wireTime,
} from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'

export type WriteKind = 'set' | 'merge' | 'update'

/** Deeper data is a mistake or an attack; real documents stay under ten. */
const deepest = 30
/** Every write copies the map that it changes, and a profile has some dozens. */
const mostFields = 2000
const firstSecond = -62_135_596_800
const lastSecond = 253_402_300_799

const invalid = (message: string) => new PlatformError('invalid-argument', message)

/**
 * The fields after a write. "set" replaces them all, "merge" goes into maps, "update" replaces the named ones.
 * Values that only the server knows (its time, a sum) are filled in here.
 */
export function writeFields(before: WireMap, written: WireMap, kind: WriteKind, nowMs: number, depth = 0): WireMap {
  if (depth > deepest) throw invalid('The data is nested too deeply')
  // A "set" starts from nothing, so an addition in it counts from 0 whatever the document held.
  const fields: WireMap = kind === 'set' ? {} : { ...before }
  for (const [name, value] of Object.entries(written)) {
    checkName(name)
    const old = fields[name]
    if (isMap(value) && removeKey in value) {
      delete fields[name]
    } else if (kind === 'merge' && isPlainMap(value)) {
      // Merging {a: {y: 2}} into {a: {x: 1}} gives {a: {x: 1, y: 2}}. An old value that is no
      // plain map gives way to the new one.
      fields[name] = writeFields(isPlainMap(old) ? old : {}, value, 'merge', nowMs, depth + 1)
    } else {
      fields[name] = resolve(value, old, nowMs, depth)
    }
  }
  if (Object.keys(fields).length > mostFields) throw invalid(`A map has at most ${mostFields} fields`)
  return fields
}

function resolve(value: WireValue, old: WireValue | undefined, nowMs: number, depth: number): WireValue {
  if (depth > deepest) throw invalid('The data is nested too deeply')
  if (Array.isArray(value)) return value.map((item) => resolve(item, undefined, nowMs, depth + 1))
  if (!isMap(value)) return value
  // A single leading "$" marks a special value; a name that begins with "$$" is an ordinary field.
  const [special, ...others] = Object.keys(value).filter((name) => /^\$(?!\$)/.test(name))
  if (special === undefined) {
    // This map replaces the old one whole, so a removal inside it has nothing to delete and is
    // left out.
    return Object.fromEntries(
      Object.entries(value)
        .filter(([, inner]) => !(isMap(inner) && removeKey in inner))
        .map(([name, inner]) => {
          checkName(name)
          return [name, resolve(inner, undefined, nowMs, depth + 1)]
        }),
    )
  }
  if (others.length || Object.keys(value).length !== 1) throw invalid(`"${special}" stands alone in its map`)
  const content = value[special]
  if (special === nowKey) return wireTime(nowMs)
  if (special === timeKey && isTime(content)) return value
  // Adding 2 to 5 stores 7; where the old value is absent or no number, it stores 2.
  if (special === addKey && typeof content === 'number') return (typeof old === 'number' ? old : 0) + content
  throw invalid(`"${special}" is not a value that a document can hold here`)
}

function isTime(value: WireValue | undefined): boolean {
  if (!Array.isArray(value) || value.length !== 2 || !value.every(Number.isInteger)) return false
  const [seconds, nanoseconds] = value as number[]
  return seconds! >= firstSecond && seconds! <= lastSecond && nanoseconds! >= 0 && nanoseconds! <= 999_999_999
}

function isPlainMap(value: WireValue | undefined): value is WireMap {
  return isMap(value) && !Object.keys(value).some((name) => /^\$(?!\$)/.test(name))
}

function checkName(name: string): void {
  if (name === '' || /^__.*__$/.test(name)) throw invalid(`"${name}" cannot name a field`)
}
