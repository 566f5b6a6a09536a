/*
 * Shows one frame of a clip on the stage while it is being marked. The frame is loaded from the
 * clip's file and wrapped so that the editor's canvas and the marking tools can treat it like a
 * photo. The component passes the outer stage on with its own zoom and overlay, so that neither is
 * shared with the film.
 */
import { type ComponentProps, type ReactNode, useEffect, useMemo, useState } from 'react'
import { OverStage } from '@/editing/canvas/OverPicture'
import { StageContext, useStage } from '@/editing/canvas/stage'
import { type Markable, MarkableContext } from '@/editing/marking/markable'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { EditorCanvas } from '@/gui_editor/canvas/EditorCanvas'
import styles from '@/gui_editor_video/cutting/cutting.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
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
   * Rendered inside both contexts, so tools in here find this frame and its overlay.
   */
  children: ReactNode
}

/** One frame of a clip in the place of the film: fingers mark it, and zoom it as a photo. */
export function StillFrame({ item, second, hidden, children }: StillFrameProps) {
  const { procFolder } = useFilmSession()
  const stage = useStage()
  // State and not a ref: the canvas hands its element over after rendering, and the stage's value
  // has to change then.
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  const [zoom] = useState(() => new PanZoomController())
  const own = useMemo(() => ({ ...stage, overlay, setOverlay, zoom }), [stage, overlay, zoom])
  const path = filmFilePath(procFolder, mediumOf(item))
  // Depends on the path and the second, not on the item, so edits that leave both alone load
  // nothing.
  const image = useLoaded(() => thumbnailPlayer().frame(path, second, frameSide), [path, second])
  // The notifiers must stay the same as long as the image does, or their listeners would be left
  // with old ones.
  const picture = useMemo(() => stillOf(image ?? null), [image])
  // Frees the bitmap when another takes its place or the component goes.
  useEffect(() => () => image?.close(), [image])
  return (
    <StageContext value={own}>
      <MarkableContext value={picture}>
        <OverStage>
          <div className={styles.still} hidden={hidden || !image}>
            <EditorCanvas session={picture} controller={zoom} onOverlay={setOverlay} />
          </div>
        </OverStage>
        {children}
      </MarkableContext>
    </StageContext>
  )
}

const stillOf = (image: ImageBitmap | null): Markable & ComponentProps<typeof EditorCanvas>['session'] => ({
  shown: new ValueNotifier(image && { image, width: image.width, height: image.height, path: null }),
  compared: new ValueNotifier(null),
  live: new ValueNotifier(null),
  looked: image ?? {},
  // Marking here gets no faces to choose from.
  findFaces: async () => [],
})
