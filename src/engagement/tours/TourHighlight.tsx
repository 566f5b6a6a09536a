/*
 * Lays a button over the page and keeps a hole in it aligned with an element of the page below.
 * Each frame measures the element and writes the result straight to the button's style, so
 * following a moving page needs no React render.
 */
import { useEffect, useRef } from 'react'
import styles from '@/engagement/tours/TourHighlight.module.css'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

const margin = 8

interface TourHighlightProps {
  element: HTMLElement
  text: string | null
}

/** Darkens everything but one element and says what it is for. A tap anywhere goes on. */
export function TourHighlight({ element, text }: TourHighlightProps) {
  const { next } = useTexts('common')
  const close = useClose()
  const view = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    element.scrollIntoView({ block: 'center', inline: 'center' })
    // The page below may still move: pictures arrive, bars come and go.
    let frame = requestAnimationFrame(function follow() {
      const { top, left, width, height } = element.getBoundingClientRect()
      // Widens the hole by the margin on each side: an element 100 px wide at left 20 gives left
      // 12 and width 116.
      const values = { top: top - margin, left: left - margin, width: width + 2 * margin, height: height + 2 * margin }
      for (const [name, value] of Object.entries(values)) view.current?.style.setProperty(`--${name}`, `${value}px`)
      // Set while the element's centre lies in the lower half of the window.
      view.current?.classList.toggle(styles.above!, top + height / 2 > innerHeight / 2)
      frame = requestAnimationFrame(follow)
    })
    // Each pass stores its newest request in frame, so cancelling that one ends the loop.
    return () => cancelAnimationFrame(frame)
  }, [element])

  return (
    <button ref={view} type="button" className={styles.view} aria-label={text ?? next} onClick={() => close()}>
      <span className={styles.hole} />
      {text && <span className={`textStyle13 ${styles.text}`}>{text}</span>}
    </button>
  )
}
