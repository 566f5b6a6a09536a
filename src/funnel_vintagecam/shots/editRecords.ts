import { isJsonObject, type JsonObject } from '@/app/json'
import { clamp } from '@/platform/numbers'

/** How the vintage camera and its gallery edit a capture, and how those edits are stored. */

export const cropRatios = [
  'original',
  'square',
  'fourFive',
  'threeFour',
  'twoThree',
  'fourThree',
  'sixteenNine',
  'nineSixteen',
] as const
export type VintageCamCropRatio = (typeof cropRatios)[number]

export const lightLeakTones = ['warm', 'cool', 'neutral'] as const
export type VintageCamLightLeakTone = (typeof lightLeakTones)[number]

/** Shares of the picture. */
export interface VintageCamCropRect {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export interface VintageCamEditRecord {
  readonly brightness: number
  readonly contrast: number
  readonly saturation: number
  /** A camera model of the catalogue; null for none. */
  readonly photoLookId: string | null
  readonly videoLookId: string | null
  readonly lutIntensity: number
  readonly cropRatio: VintageCamCropRatio
  readonly cropRect: VintageCamCropRect
  readonly lightLeakIntensity: number
  readonly lightLeakTone: VintageCamLightLeakTone
  /** Shares of the clip. */
  readonly trimStart: number
  readonly trimEnd: number
}

export const plainEditRecord: VintageCamEditRecord = {
  brightness: 100,
  contrast: 100,
  saturation: 100,
  photoLookId: null,
  videoLookId: null,
  lutIntensity: 100,
  cropRatio: 'original',
  cropRect: { left: 0, top: 0, right: 1, bottom: 1 },
  lightLeakIntensity: 0,
  lightLeakTone: 'warm',
  trimStart: 0,
  trimEnd: 1,
}

/** A fresh capture as it was seen, as its first edit; null for one that stays as it came. */
export function initialEditRecordFor(
  settings:
    | ({ lookId: string | null; lutIntensity: number } & Partial<
        Pick<VintageCamEditRecord, 'cropRect' | 'lightLeakIntensity' | 'lightLeakTone'>
      >)
    | null,
  kind: 'photo' | 'video',
): VintageCamEditRecord | null {
  if (!settings?.lookId) return null
  const { lookId, ...rest } = settings
  return { ...plainEditRecord, ...rest, ...(kind === 'video' ? { videoLookId: lookId } : { photoLookId: lookId }) }
}

/** The edits of one capture, oldest first, and the one in force. */
export interface EditRecordStack {
  readonly records: readonly VintageCamEditRecord[]
  readonly index: number
}

export function editStack(records: readonly VintageCamEditRecord[], index = records.length - 1): EditRecordStack {
  if (records.length === 0) return { records: [plainEditRecord], index: 0 }
  return { records, index: clamp(Math.trunc(index), 0, records.length - 1) }
}

const mostRecords = 50

/** The same stack when the record is in force already; what could be redone goes. */
export function pushEditRecord(stack: EditRecordStack, record: VintageCamEditRecord): EditRecordStack {
  const { records, index } = stack
  if (isSameRecord(records[index]!, record)) return stack
  return editStack([...records.slice(0, index + 1), record].slice(-mostRecords))
}

export const stepEditIndex = (stack: EditRecordStack, step: -1 | 1): EditRecordStack =>
  stack.records[stack.index + step] ? { ...stack, index: stack.index + step } : stack

/** The records whose files stay for a way back: the five nearest to the one in force. */
export const nearestFiveRecords = ({ records, index }: EditRecordStack): VintageCamEditRecord[] =>
  records
    .map((record, at) => ({ record, away: Math.abs(at - index) }))
    .sort((one, other) => one.away - other.away)
    .slice(0, 5)
    .map(({ record }) => record)

export const isSameRecord = (one: VintageCamEditRecord, other: VintageCamEditRecord): boolean =>
  one === other || vintageCamEditToJson(one) === vintageCamEditToJson(other)

/** Stored reals keep their fraction (100.0): the names of rendered files come from this very text. */
const real = (value: number): string => (Number.isInteger(value) ? `${value}.0` : String(value))

/** The record as JSON text, always with the same keys in the same order. */
export function vintageCamEditToJson(record: VintageCamEditRecord): string {
  const { left, top, right, bottom } = record.cropRect
  const fields = {
    brightness: record.brightness,
    contrast: record.contrast,
    saturation: record.saturation,
    photoLookId: JSON.stringify(record.photoLookId ?? 'none'),
    videoLookId: JSON.stringify(record.videoLookId ?? 'none'),
    lutIntensity: real(record.lutIntensity),
    cropRatio: `"${record.cropRatio}"`,
    cropRect: `{"left":${real(left)},"top":${real(top)},"right":${real(right)},"bottom":${real(bottom)}}`,
    lightLeakIntensity: record.lightLeakIntensity,
    lightLeakTone: `"${record.lightLeakTone}"`,
    trimStart: real(record.trimStart),
    trimEnd: real(record.trimEnd),
  }
  const entries = Object.entries(fields).map(([key, text]) => `"${key}":${text}`)
  return `{${entries.join(',')}}`
}

export const editStackToJson = ({ index, records }: EditRecordStack): string =>
  `{"index":${index},"records":[${records.map(vintageCamEditToJson).join(',')}]}`

/** Absent numbers take their default; anything else in place of one means a damaged file. */
function numberOr(fallback: number, json: JsonObject, key: string): number {
  const value = json[key] ?? fallback
  if (typeof value !== 'number') throw new TypeError(`"${key}" is no number: ${JSON.stringify(value)}`)
  return value
}
const integerOr = (fallback: number, json: JsonObject, key: string) => Math.trunc(numberOr(fallback, json, key))

function lookOr(fallback: string, value: unknown): string | null {
  if (typeof value !== 'string') return fallback
  return value === 'none' ? null : value
}

const oneOf = <T extends string>(names: readonly [T, ...T[]], value: unknown): T =>
  names.find((name) => name === value) ?? names[0]

export function editRecordFromJson(json: JsonObject): VintageCamEditRecord {
  const rect = isJsonObject(json.cropRect) ? json.cropRect : {}
  return {
    brightness: integerOr(100, json, 'brightness'),
    contrast: integerOr(100, json, 'contrast'),
    saturation: integerOr(100, json, 'saturation'),
    // Captures of before the looks had names were made with these two.
    photoLookId: lookOr('meridian-35', json.photoLookId),
    videoLookId: lookOr('handycam-retro', json.videoLookId),
    lutIntensity: numberOr(100, json, 'lutIntensity'),
    cropRatio: oneOf(cropRatios, json.cropRatio),
    cropRect: {
      left: numberOr(0, rect, 'left'),
      top: numberOr(0, rect, 'top'),
      right: numberOr(1, rect, 'right'),
      bottom: numberOr(1, rect, 'bottom'),
    },
    lightLeakIntensity: integerOr(0, json, 'lightLeakIntensity'),
    lightLeakTone: oneOf(lightLeakTones, json.lightLeakTone),
    trimStart: numberOr(0, json, 'trimStart'),
    trimEnd: numberOr(1, json, 'trimEnd'),
  }
}

export function editStackFromJson(json: JsonObject): EditRecordStack {
  const records = Array.isArray(json.records) ? json.records.filter(isJsonObject).map(editRecordFromJson) : []
  return editStack(records, numberOr(records.length - 1, json, 'index'))
}

/** The same for the same edits on every device: rendered files are named after it (32-bit FNV-1a, decimal). */
export function stableParamsHash(record: VintageCamEditRecord): string {
  let hash = 0x811c9dc5
  for (const byte of new TextEncoder().encode(vintageCamEditToJson(record))) hash = Math.imul(hash ^ byte, 16777619)
  return String(hash >>> 0)
}
