/*
 * Shows results in a carousel whose position the parent owns. A move in the carousel goes up
 * through `onChange`, and the index that comes back down drives the carousel through the wheel.
 * The arrows push the wheel instead of setting the index, and the overlay is drawn on the page
 * that matches the parent's index.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import styles from '@/generate/ResultPages.module.css'
import { StandInNote } from '@/generate/StandInNote'
import { easeInOut } from '@/gui_widgets/animated/curves'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface ResultPagesProps {
  paths: readonly string[]
  /**
   * Counted from zero; the spoken label adds one, so index 0 reads as result 1.
   */
  index: number
  onChange: (index: number) => void
  /** Lies over the result that shows. */
  overlay?: ReactNode
  /** The start of the names of the events that tell how a person moves; without it nothing is told. */
  eventKey?: string
}

/** The results of a page, one at a time, in the place of its preview. */
export function ResultPages({ paths, index, onChange, overlay, eventKey }: ResultPagesProps) {
  const texts = useTexts('common')
  const wheel = useRef<Wheel>(null)
  // Is -1 for no results and 0 for a single one, and in both cases the arrows are left out.
  const last = paths.length - 1
  // `initialIndex` gives only the start, so a later change by the parent has to be passed on here.
  // After a move that began in the carousel, this chooses the page it has just reported.
  useEffect(() => wheel.current?.choose(index), [index])
  // Logs the index from before the move: going on from the first of three results tells of index 0
  // and a total of 3.
  const step = (direction: 'next' | 'previous') => {
    if (eventKey)
      logAnalyticsEvent(`${eventKey}_result_nav`, { direction, current_index: index, total_results: paths.length })
    wheel.current?.advance(direction === 'next' ? 1 : -1)
  }
  return (
    <>
      <PageCarousel
        controller={wheel}
        loop={false}
        initialIndex={index}
        curve={easeInOut}
        onChange={(next) => {
          // The parent has to store this index, or the overlay and the disabled arrows stay with
          // the old page.
          onChange(next)
          if (eventKey) logAnalyticsEvent(`${eventKey}_carousel_change`, { index: next, total_results: paths.length })
        }}
        pages={paths.map((path, place) => (
          <div key={path} className={styles.result}>
            <MediaImage
              src={path}
              fit="contain"
              width="100%"
              height="100%"
              label={`${texts.yourResult} ${place + 1}`}
            />
            <StandInNote path={path} />
            {place === index && overlay}
          </div>
        ))}
      />
      {last > 0 && (
        <>
          <IconButton
            icon="back_arrow"
            label={texts.back}
            size={40}
            surface="glass"
            className={`${styles.arrow} ${styles.previous}`}
            disabled={index === 0}
            onClick={() => step('previous')}
          />
          <IconButton
            icon="back_arrow"
            label={texts.next}
            size={40}
            surface="glass"
            className={`${styles.arrow} ${styles.next}`}
            disabled={index === last}
            onClick={() => step('next')}
          />
        </>
      )}
    </>
  )
}
