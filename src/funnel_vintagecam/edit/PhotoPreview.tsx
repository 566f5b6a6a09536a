/*
 * Shows a photo with its record's looks, crop and frame applied by the engine. The record is first
 * turned into looks and a part; one effect opens a live photo with them and mounts it, and another
 * passes on later changes without opening it again. Until the live photo is ready, the gallery's
 * small picture or a ring takes its place.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import { SeenBefore } from '@/funnel_vintagecam/edit/SeenBefore'
import type { OpenedShot } from '@/funnel_vintagecam/edit/useShotEditor'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import type { VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { developmentOf } from '@/funnel_vintagecam/shots/shotLooks'

interface PhotoPreviewProps {
  item: GalleryItem
  shot: Extract<OpenedShot, { kind: 'photo' }>
  record: VintageCamEditRecord
  /** Lies over the shot without what the camera puts around it. */
  bareUnder: ReactNode
}

/** A photo as its record says, drawn as its file will be. */
export function PhotoPreview({ item, shot, record, bareUnder }: PhotoPreviewProps) {
  const isBare = Boolean(bareUnder)
  const host = useRef<HTMLDivElement>(null)
  const [live, setLive] = useState<LivePhoto | null>(null)
  // Memoised so that the two objects stay the same between renders. Otherwise the effect that
  // shows them would run on every render, since a fresh object counts as a change.
  const { looks, part } = useMemo(() => {
    const { id, kind, capturedAt } = item
    const faces = shot.faces[0]?.boxes ?? []
    const { looks = {}, crop, frame } = developmentOf(record, { id, kind, capturedAt, faces }, shot.catalogue) ?? {}
    return { looks, part: { crop, ...(!isBare && { frame }) } }
  }, [item, shot, record, isBare])
  // Holds the values of the first render, so the opening effect can depend on the photo alone and
  // a moved slider doesn't open it anew. What changed in the meantime is caught up by the show
  // effect once the live photo is set.
  const first = useRef({ looks, part })
  useEffect(() => {
    // If the cleanup runs before the photo has opened, it finds nothing to close, and the flag
    // makes the late arrival close itself without being mounted.
    let closed = false
    let opened: LivePhoto | null = null
    let stop = () => {}
    // The engine closes what it gets.
    void createImageBitmap(shot.photo)
      .then((photo) => engine().openLivePhoto(photo, first.current.looks, first.current.part))
      .then(
        (made) => {
          opened = made
          if (closed) return made.close()
          stop = made.mount(host.current!)
          setLive(made)
        },
        (error) => logWarning('VintageCam shows a photo without its look', error),
      )
    return () => {
      closed = true
      stop()
      opened?.close()
    }
  }, [shot.photo])
  useEffect(() => live?.show(looks, part), [live, looks, part])
  return (
    <>
      {!live && <SeenBefore item={item} isBare={isBare} />}
      <div ref={host} className={styles.picture} />
      {live && bareUnder}
    </>
  )
}
