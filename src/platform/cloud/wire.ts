import type { DataValue, Doc, FieldChange, Write } from '@/platform/cloud/documents'

/**
 * How document fields travel between the app and the embedded backend, and how the backend keeps them. JSON has no
 * times and no changes, so these are maps with one key that starts with "$"; a field whose own name starts with "$"
 * gets a second one.
 */
export type WireValue = null | boolean | number | string | WireValue[] | WireMap
export type WireMap = { [field: string]: WireValue }

export const timeKey = '$time'
export const nowKey = '$now'
export const removeKey = '$remove'
export const addKey = '$add'

/** A time as seconds and nanoseconds since 1970. */
export function wireTime(ms: number): WireMap {
  const seconds = Math.floor(ms / 1000)
  return { [timeKey]: [seconds, Math.round((ms - seconds * 1000) * 1e6)] }
}

export function isMap(value: unknown): value is WireMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The milliseconds of a time on the wire; null for any other value. */
export function timeOf(value: WireValue | undefined): number | null {
  if (!isMap(value) || !Array.isArray(value[timeKey])) return null
  const [seconds, nanoseconds] = value[timeKey] as number[]
  return seconds! * 1000 + Math.floor(nanoseconds! / 1e6)
}

export function encodeFields(data: Write): WireMap {
  return Object.fromEntries(
    Object.entries(data)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name.startsWith('$') ? `$${name}` : name, encodeValue(value)]),
  )
}

export function decodeFields(data: WireMap): Doc['data'] {
  return Object.fromEntries(
    Object.entries(data).map(([name, value]) => [name.startsWith('$$') ? name.slice(1) : name, decodeValue(value)]),
  )
}

function encodeValue(value: DataValue | FieldChange): WireValue {
  if (value instanceof Date) return wireTime(value.getTime())
  if (Array.isArray(value)) return value.map(encodeValue)
  if (typeof value !== 'object' || value === null) return value
  if (isChange(value)) {
    if (value.change === 'add') return { [addKey]: value.by ?? 1 }
    return { [value.change === 'now' ? nowKey : removeKey]: true }
  }
  return encodeFields(value)
}

function decodeValue(value: WireValue): DataValue {
  if (Array.isArray(value)) return value.map(decodeValue)
  if (!isMap(value)) return value
  const ms = timeOf(value)
  return ms === null ? decodeFields(value) : new Date(ms)
}

/** Tells a change of a field from a map that is data. */
export function isChange(value: unknown): value is FieldChange {
  if (typeof value !== 'object' || value === null || !('change' in value)) return false
  return (
    ['now', 'remove', 'add'].includes(value.change as string) &&
    Object.keys(value).every((key) => key === 'change' || key === 'by')
  )
}
