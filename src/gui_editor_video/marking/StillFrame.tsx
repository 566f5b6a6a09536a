/*
 * Takes one frame of an item, hides the faces in it and shows it on a canvas that can be zoomed,
 * while the children get the picture and the stage through two contexts. Until the frame is there,
 * or while the film is to show, a button over the picture remembers where it was tapped. That tap
 * goes along with the frame of the same second once it has loaded. The frame's bitmaps are closed
 * when another replaces it or the component goes away.
 */
import { type ComponentProps, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { OverPicture, OverStage } from '@/editing/canvas/OverPicture'
import { StageContext, useStage } from '@/editing/canvas/stage'
import { type Markable, MarkableContext } from '@/editing/marking/markable'
import type { TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { EditorCanvas } from '@/gui_editor/canvas/EditorCanvas'
import { withFacesHidden } from '@/gui_editor_video/faces/hiddenPictures'
import { frameToWorkOn, isPicture } from '@/gui_editor_video/items/itemFrame'
import styles from '@/gui_editor_video/marking/marking.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { PanZoomController, type Point } from '@/gui_widgets/images/panZoom'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { ValueNotifier } from '@/platform/notifier'

/** As sharp as a phone shows it. */
const frameSide = 1080

interface StillFrameProps {
  item: TimelineItem
  /** Of the file. */
  second: number
  /** The film shows meanwhile. */
  hidden: boolean
  /**
   * They are rendered inside both contexts even while the still is hidden, so they must cope with
   * a picture that is not there yet.
   */
  children: ReactNode
}

/** One frame of a clip in the place of the film: fingers mark it, and zoom it as a photo. */
export function StillFrame({ item, second, hidden, children }: StillFrameProps) {
  const { procFolder, playhead } = useFilmSession()
  const stage = useStage()
  const isPhoto = isPicture(item)
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  const [zoom] = useState(() => new PanZoomController())
  // Replaces the outer stage's overlay and zoom for everything below the provider. The tap button
  // is outside of it and keeps the outer stage.
  const own = useMemo(() => ({ ...stage, overlay, setOverlay, zoom }), [stage, overlay, zoom])
  const load = async () => {
    // On null the person has already been told, and hiding faces is skipped.
    const taken = await frameToWorkOn(item, procFolder, second, frameSide)
    return taken && { taken, image: await withFacesHidden(item, procFolder, taken, second) }
  }
  const frame = useLoaded(load, [item.activeVersion, second])
  /** A tap on the film, before this frame of it was there. */
  const early = useRef<{ second: number; at: Point } | null>(null)
  // The notifiers are made anew on each run, so the memo keeps them the same between renders. The
  // tap is read here during rendering, before the effect below clears it, and is passed on only if
  // its second equals this one exactly.
  const picture = useMemo(() => {
    const touched = early.current?.second === second ? early.current.at : undefined
    return { ...stillOf(frame), isFrame: !isPhoto, touched: frame ? touched : undefined }
  }, [frame, second, isPhoto])
  useEffect(() => {
    if (frame) early.current = null
    return () => {
      frame?.taken.close()
      frame?.image.close()
    }
  }, [frame])
  const isHidden = hidden || !frame
  return (
    <>
      {isHidden && (
        <OverPicture>
          <button
            type="button"
            className={styles.tap}
            tabIndex={-1}
            aria-hidden
            onClick={({ nativeEvent: { offsetX, offsetY }, currentTarget: { offsetWidth, offsetHeight } }) => {
              // The place is kept as a fraction of the button, free of its size on screen: a tap
              // at 90, 320 on a button of 360 by 640 gives 0.25 and 0.5.
              early.current = {
                second: fileSecond(item, playhead.value - item.startSec),
                at: { x: offsetX / offsetWidth, y: offsetY / offsetHeight },
              }
            }}
          />
        </OverPicture>
      )}
      <StageContext value={own}>
        <MarkableContext value={picture}>
          <OverStage>
            <div className={styles.still} hidden={isHidden}>
              <EditorCanvas session={picture} controller={zoom} onOverlay={setOverlay} />
            </div>
          </OverStage>
          {children}
        </MarkableContext>
      </StageContext>
    </>
  )
}

/**
 * Both bitmaps belong to the component until its effect closes them, so nothing that receives them
 * may use them after that.
 */
interface Frame {
  readonly taken: ImageBitmap
  /** What shows of it. */
  readonly image: ImageBitmap
}

/**
 * Without a frame the canvas still gets its notifiers, with null in them, so it can stay mounted
 * while loading.
 */
const stillOf = (frame?: Frame | null): Markable & ComponentProps<typeof EditorCanvas>['session'] => ({
  shown: new ValueNotifier(
    frame ? { image: frame.image, width: frame.image.width, height: frame.image.height, path: null } : null,
  ),
  compared: new ValueNotifier(null),
  live: new ValueNotifier(null),
  taken: frame?.taken,
  looked: frame ?? {},
  findFaces: async () => [],
})
