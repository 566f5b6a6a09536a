/*
 * Reads the gallery store into React state on mounting and again whenever the store reports a
 * change; callers get the same load to try again by hand.
 */
import { useCallback, useEffect, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { type GalleryItem, galleryStore } from '@/funnel_vintagecam/gallery/galleryStore'

/** What the gallery holds, newest first; null until it is read or when that failed. */
export function useGalleryItems() {
  const [state, setState] = useState<{ items: readonly GalleryItem[] | null; failed: boolean }>({
    items: null,
    failed: false,
  })
  const load = useCallback(() => {
    galleryStore()
      .load()
      .then(
        (items) => setState({ items, failed: false }),
        (error) => {
          logWarning('The camera gallery could not be read', error)
          // Items of an earlier read stay, so failed can be true while items is not null.
          setState((old) => ({ ...old, failed: true }))
        },
      )
  }, [])
  useEffect(() => {
    load()
    // React runs what listen returns as the effect's cleanup.
    return galleryStore().changes.listen(load)
  }, [load])
  return { ...state, load }
}
