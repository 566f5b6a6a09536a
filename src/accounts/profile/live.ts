import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { Doc, Query } from '@/platform/cloud/documents'
import type { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

type Watch<D> = (show: (documents: D) => void, fail: (error: unknown) => void) => Stop

/** What `watch` delivers, through `read`; undefined until then, null when it cannot be read. */
function useLive<D, T>(key: string | null, watch: Watch<D>, read: (documents: D) => T): T | null | undefined {
  const [latest, setLatest] = useState<{ key: string | null; value: T | null }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names what is watched
  useEffect(() => {
    if (key === null) return
    const fail = (error: unknown) => {
      logWarning(`${key} cannot be shown`, error)
      setLatest({ key, value: null })
    }
    return watch((documents) => {
      try {
        setLatest({ key, value: read(documents) })
      } catch (error) {
        fail(error)
      }
    }, fail)
  }, [key])
  return latest?.key === key ? latest.value : undefined
}

/** A document as it is now. */
export const useLiveDocument = <T>(path: string | null, read: (document: Doc) => T): T | null | undefined =>
  useLive(
    path,
    (show: (document: Doc | null) => void, fail: (error: PlatformError) => void) =>
      platform().cloud.documents.watch(path!, show, fail),
    (document) => document && read(document),
  )

/** All documents of a query as they are now. One that cannot be read fails the whole list. */
export const useLiveList = <T>(query: Query, read: (document: Doc) => T): T[] | null | undefined =>
  useLive(
    query.collection,
    (show: (documents: Doc[]) => void, fail: (error: PlatformError) => void) =>
      platform().cloud.documents.watchQuery(query, show, fail),
    (documents) => documents.map(read),
  )
