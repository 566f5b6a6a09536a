import { timeOf, type WireMap, type WireValue } from '@/platform/cloud/wire'

export interface Listed {
  id: string
  data: WireMap
}

/** The documents that have the field, by its value. */
export function inOrder(documents: Listed[], orderBy?: string, descending?: boolean): Listed[] {
  if (!orderBy) return documents
  const sorted = documents
    .filter((one) => orderBy in one.data)
    .sort((one, other) => compare(sortKey(one.data[orderBy]!), sortKey(other.data[orderBy]!)))
  return descending ? sorted.reverse() : sorted
}

/** Numbers, times, texts, then everything else: a list of mixed values has an order too. */
function sortKey(value: WireValue): [number, number | string] {
  if (typeof value === 'number') return [0, value]
  const ms = timeOf(value)
  if (ms !== null) return [1, ms]
  return typeof value === 'string' ? [2, value] : [3, 0]
}

function compare([kind, value]: [number, number | string], [otherKind, other]: [number, number | string]): number {
  if (kind !== otherKind) return kind - otherKind
  return value < other ? -1 : value > other ? 1 : 0
}
