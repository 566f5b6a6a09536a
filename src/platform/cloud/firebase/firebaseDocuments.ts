/*
 * Implements document reads, writes, watches and transactions on Firestore. Paths are checked
 * before they reach the SDK. Data is converted on both ways: the SDK's timestamps become dates on
 * reading, and the app's field changes become the SDK's special values on writing. Errors come out
 * as platform errors, through the promise or through onError.
 */
import type { FirebaseApp } from 'firebase/app'
import * as sdk from 'firebase/firestore'
import {
  type DataValue,
  type Doc,
  type Documents,
  type FieldChange,
  newDocumentId,
  type Query,
  type Write,
} from '@/platform/cloud/documents'
import { asPlatformError, translated } from '@/platform/cloud/firebase/firebaseErrors'
import { isChange } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'

export function firebaseDocuments(app: FirebaseApp): Documents {
  // Optional fields may be undefined; without this setting Firestore would throw on them.
  const store = sdk.initializeFirestore(app, { ignoreUndefinedProperties: true })
  const at = (path: string) => sdk.doc(store, checked(path))
  const queryOf = ({ collection, orderBy, descending }: Query) => {
    const all = sdk.collection(store, checked(collection))
    // Firestore leaves documents without the orderBy field out of an ordered result. An unordered
    // query returns them too, and count uses that form.
    return orderBy ? sdk.query(all, sdk.orderBy(orderBy, descending ? 'desc' : 'asc')) : all
  }
  // The "!" holds because a query result contains only documents that exist.
  const listOf = (found: sdk.QuerySnapshot) => found.docs.map((one) => readDoc(one)!)

  return {
    get: async (path) => readDoc(await translated(sdk.getDoc(at(path)))),
    find: async (query) => listOf(await translated(sdk.getDocs(queryOf(query)))),
    count: async (collection) => (await translated(sdk.getCountFromServer(queryOf({ collection })))).data().count,
    watch: (path, onDoc, onError) =>
      sdk.onSnapshot(
        at(path),
        (found) => onDoc(readDoc(found)),
        (error) => onError(asPlatformError(error)),
      ),
    watchQuery: (query, onDocs, onError) =>
      sdk.onSnapshot(
        queryOf(query),
        (found) => onDocs(listOf(found)),
        (error) => onError(asPlatformError(error)),
      ),
    async add(collection, data, id = newDocumentId()) {
      // With an id of the caller's choosing this replaces a document that already has it.
      await translated(sdk.setDoc(at(`${collection}/${id}`), writeMap(data, false)))
      return id
    },
    set: (path, data, merge = false) => translated(sdk.setDoc(at(path), writeMap(data, merge), { merge })),
    remove: (path) => translated(sdk.deleteDoc(at(path))),
    transact: (steps) =>
      translated(
        sdk.runTransaction(store, (transaction) =>
          steps({
            get: async (path) => readDoc(await transaction.get(at(path))),
            set: (path, data, merge = false) => void transaction.set(at(path), writeMap(data, merge), { merge }),
          }),
        ),
      ),
  }
}

/** The SDK would join an empty segment away, and a path built from a missing name would mean another document. */
function checked(path: string): string {
  // For example "users//notes" splits into "users", "" and "notes" and is refused, as are an empty
  // path and a slash at either end.
  if (path.split('/').some((one) => !one || one === '.' || one === '..'))
    throw new PlatformError('invalid-argument', 'This is not the path of a document or collection')
  return path
}

/**
 * A missing document has no data and gives null; an empty one gives an empty map.
 */
function readDoc(found: sdk.DocumentSnapshot): Doc | null {
  const data = found.data()
  return data ? { id: found.id, data: readValue(data) as Doc['data'] } : null
}

/**
 * Goes down through lists and maps, so nested times become dates too. A Date holds milliseconds,
 * so finer parts of a timestamp are lost.
 */
function readValue(value: unknown): DataValue {
  if (value instanceof sdk.Timestamp) return value.toDate()
  if (Array.isArray(value)) return value.map(readValue)
  if (typeof value !== 'object' || value === null) return value as DataValue
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, readValue(inner)]))
}

/** A field that is removed from a document that is replaced is simply not there. */
function writeMap(data: Write, merge: boolean): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(data)
      .filter(([, value]) => merge || !isChange(value) || value.change !== 'remove')
      .map(([name, value]) => [name, writeValue(value, merge)]),
  )
}

function writeValue(value: DataValue | FieldChange, merge: boolean): unknown {
  // Must come before the general case, or a change would be stored as a map with a field "change".
  // An increment without an amount adds 1, while 0 stays 0.
  if (isChange(value)) {
    if (value.change === 'now') return sdk.serverTimestamp()
    return value.change === 'remove' ? sdk.deleteField() : sdk.increment(value.by ?? 1)
  }
  // Dates are objects as well; taken apart like a map, one would be written as an empty map. The
  // SDK converts them itself.
  if (value instanceof Date || typeof value !== 'object' || value === null) return value
  return Array.isArray(value) ? value.map((one) => writeValue(one, merge)) : writeMap(value, merge)
}
