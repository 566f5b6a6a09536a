import type { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

export type DataValue = null | boolean | number | string | Date | DataValue[] | { [field: string]: DataValue }
export interface FieldChange {
  change: 'now' | 'remove' | 'add'
  by?: number
}
export type Write = { [field: string]: DataValue | FieldChange }
export interface Doc {
  id: string
  data: { [field: string]: DataValue }
}
export interface Query {
  collection: string
  orderBy?: string
  descending?: boolean
}
export interface Transaction {
  get(path: string): Promise<Doc | null>
  set(path: string, data: Write, merge?: boolean): void
}
/** An id to give to `Documents.add`. */
export const newDocumentId = (): string => crypto.randomUUID().replaceAll('-', '').slice(0, 20)

export interface Documents {
  get(path: string): Promise<Doc | null> // from the server, else the last copy seen
  find(query: Query): Promise<Doc[]>
  count(collection: string): Promise<number>
  watch(path: string, onDoc: (doc: Doc | null) => void, onError: (error: PlatformError) => void): Stop // now, and on every change
  watchQuery(query: Query, onDocs: (docs: Doc[]) => void, onError: (error: PlatformError) => void): Stop
  add(collection: string, data: Write, id?: string): Promise<string> // known before, the id finds what a lost answer told of
  set(path: string, data: Write, merge?: boolean): Promise<void>
  remove(path: string): Promise<void>
  transact<T>(steps: (transaction: Transaction) => Promise<T>): Promise<T>
}
