/*
 * Shows a chat's media as pages of a carousel, or the chosen one alone on the whole page. The
 * caller owns both the selection and the full view: a turned page or a tap only reports through
 * onSelect and onFullView, and the new props then decide what is drawn. The ref to the carousel
 * carries orders the other way, for the arrows and for a selection that changes outside.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { ChatVideoPlayer } from '@/features/create_chat/chat/ChatVideoPlayer'
import { isVideo } from '@/features/create_chat/chat/chatState'
import styles from '@/features/create_chat/chat/OutputViewer.module.css'
import { FittedFrame } from '@/generate/FittedFrame'
import { StandInNote } from '@/generate/StandInNote'
import { easeInOut } from '@/gui_widgets/animated/curves'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface OutputViewerProps {
  outputs: readonly string[]
  selected: number
  onSelect: (index: number) => void
  /** Shows before the first result. */
  firstSource: string | undefined
  /** The chosen medium fills the page and can be zoomed. */
  fullView: boolean
  onFullView: (on: boolean) => void
  /** Without it there is no editor for this medium. */
  onEdit?: () => void
}

/** The results of a chat, one at a time. */
export function OutputViewer(props: OutputViewerProps) {
  const { outputs, selected, onSelect, firstSource, fullView, onFullView, onEdit } = props
  const texts = useTexts('common')
  const { zoomIn } = useTexts('editor')
  const wheel = useRef<Wheel>(null)
  // Turns the carousel when the selection changes from outside, for instance to a new result. If
  // its index already equals the selection it is left alone, so a page that it reported itself is
  // not chosen a second time.
  useEffect(() => {
    if (wheel.current && wheel.current.index !== selected) wheel.current.choose(selected)
  }, [selected])

  // The source stands in only while there are no results; the first result replaces it.
  const media = outputs.length ? outputs : firstSource ? [firstSource] : []
  // A selection past the end falls back to the last medium: 3 with two media gives index 1.
  // Without media the index is -1, which reads undefined and draws nothing. This return has to
  // stay below the hooks, which must run on every render.
  const current = media[Math.min(selected, media.length - 1)]
  if (current === undefined) return null
  if (fullView)
    return (
      <div className={`${styles.viewer} ${styles.full}`}>
        {isVideo(current) ? (
          <ChatVideoPlayer path={current} />
        ) : (
          <ZoomedPicture onTap={() => onFullView(false)}>
            <MediaImage src={current} fit="contain" label={texts.yourResult} />
          </ZoomedPicture>
        )}
        <IconButton
          icon="cancel"
          surface="glass"
          className={styles.close}
          label={texts.dismiss}
          onClick={() => onFullView(false)}
        />
      </div>
    )
  // Both arrows count outputs, not media, so a source shown alone has none: 0 < -1 is false.
  return (
    <div className={styles.viewer}>
      <PageCarousel
        controller={wheel}
        loop={false}
        durationMs={300}
        curve={easeInOut}
        initialIndex={selected}
        onChange={onSelect}
        pages={media.map((path) => (
          <div key={path} className={styles.page}>
            <FittedFrame path={path}>
              <button type="button" className={styles.tap} aria-label={zoomIn} onClick={() => onFullView(true)}>
                <MediaImage src={path} fit="contain" />
              </button>
              <StandInNote path={path} />
              {outputs.length > 0 && onEdit && (
                <IconButton icon="edit" surface="glass" className={styles.edit} label={texts.edit} onClick={onEdit} />
              )}
            </FittedFrame>
          </div>
        ))}
      />
      {selected > 0 && outputs.length > 1 && (
        <IconButton
          icon="back_arrow"
          size={40}
          surface="glass"
          label={texts.back}
          className={`${styles.arrow} ${styles.previous}`}
          onClick={() => wheel.current?.advance(-1)}
        />
      )}
      {selected < outputs.length - 1 && (
        <IconButton
          icon="back_arrow"
          size={40}
          surface="glass"
          label={texts.next}
          className={`${styles.arrow} ${styles.next}`}
          onClick={() => wheel.current?.advance(1)}
        />
      )}
    </div>
  )
}

/** How long a tap waits for a second one, which zooms. */
const doubleTapMs = 320

/**
 * Tells a single tap from a double one. The first tap starts a timer that calls onTap, and a
 * second tap before it runs out cancels it, so zooming does not also close the view.
 */
function ZoomedPicture({ children, onTap }: { children: ReactNode; onTap: () => void }) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A timer still running when the picture goes away would otherwise call onTap afterwards.
  useEffect(() => () => clearTimeout(timer.current), [])
  return (
    <PanZoomView
      maxScale={8}
      onTapUp={() => {
        const second = timer.current !== undefined
        clearTimeout(timer.current)
        // Taps at 0 and 200 ms: the first stores a timer, the second clears it and stores
        // undefined, so a third tap counts as a first one again.
        timer.current = second ? undefined : setTimeout(onTap, doubleTapMs)
      }}
    >
      {children}
    </PanZoomView>
  )
}
