import { type CSSProperties, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useReducedMotion } from '@/gui_widgets/animated/clock'
import { type Curve, linear } from '@/gui_widgets/animated/curves'
import { FlowPageScope } from '@/gui_widgets/animated/flowPageScope'
import styles from '@/gui_widgets/animated/PageCarousel.module.css'
import { useSlideMedia } from '@/gui_widgets/animated/slideMedia'
import { useWheel, type Wheel, wheelOffset } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

export interface PageCarouselProps {
  pages: readonly ReactNode[]
  /** The share of the width that one page takes. */
  viewportFraction?: number
  initialIndex?: number
  /** Whether the first page follows the last one. */
  loop?: boolean
  durationMs?: number
  curve?: Curve
  /** Pages follow one another by themselves: videos when they end, others after this time. */
  autoPlayMs?: number
  /** The medium of each page, for that. */
  media?: readonly string[]
  /** Shows what stands beside the middle page, beyond the carousel's own edges. */
  overflow?: 'clip' | 'visible'
  onChange?: (index: number) => void
  controller?: Ref<Wheel>
  style?: CSSProperties
  children?: ReactNode
}

const noMedia: readonly string[] = []

/** Pages side by side, one in the middle: swiped, moved by arrow keys, or by itself. It takes the height it is given. */
export function PageCarousel({
  pages,
  viewportFraction = 1,
  initialIndex = 0,
  loop = true,
  durationMs = 300,
  curve = linear,
  autoPlayMs,
  media = noMedia,
  overflow = 'clip',
  onChange,
  controller,
  style,
  children,
}: PageCarouselProps) {
  const host = useRef<HTMLDivElement>(null)
  const elements = useRef<(HTMLDivElement | null)[]>([])
  const count = pages.length
  const wheel = useWheel(host, {
    count,
    initialIndex,
    loop,
    durationMs,
    curve,
    pitch: () => (host.current?.clientWidth ?? 0) * viewportFraction,
    draw: (position) => {
      for (const [index, element] of elements.current.entries()) {
        if (!element) continue
        const offset = loop ? wheelOffset(index, position, count) : index - position
        element.style.setProperty('--offset', `${offset}`)
        // Pages that nobody can see are not drawn; their videos rest.
        element.style.visibility = Math.abs(offset) * viewportFraction < (overflow === 'clip' ? 1 : 2) ? '' : 'hidden'
      }
    },
  })
  useImperativeHandle(controller, () => wheel)
  const [stopped, setStopped] = useState(false)
  const still = useReducedMotion()
  const moves = autoPlayMs !== undefined && autoPlayMs > 0 && count > 1
  useSlideMedia(host, {
    index: wheel.index,
    count,
    paths: media,
    pageMs: autoPlayMs ?? 0,
    active: moves && !stopped,
    next: () => wheel.advance(1),
  })
  const texts = useTexts('common')
  const shown = useRef(wheel.index)
  useEffect(() => {
    if (shown.current === wheel.index) return
    shown.current = wheel.index
    onChange?.(wheel.index)
  }, [wheel.index, onChange])

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      role="group"
      aria-label={texts.stepOfCount({ step: wheel.index + 1, count })}
      ref={host}
      className={styles.carousel}
      style={{ overflow, ...style }}
      tabIndex={count > 1 ? 0 : undefined}
      onKeyDown={(event) => {
        const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
        if (by === undefined || event.target !== event.currentTarget) return
        event.preventDefault()
        wheel.advance(getComputedStyle(event.currentTarget).direction === 'rtl' ? -by : by)
      }}
    >
      {pages.map((page, index) => (
        <div
          key={index}
          ref={(element) => {
            elements.current[index] = element
          }}
          className={styles.page}
          style={{ width: `${viewportFraction * 100}%`, insetInlineStart: `${(1 - viewportFraction) * 50}%` }}
          inert={index !== wheel.index && viewportFraction >= 1}
        >
          <FlowPageScope current={!stopped}>{page}</FlowPageScope>
        </div>
      ))}
      {moves && !still && (
        <IconButton
          icon={stopped ? 'play' : 'pause'}
          label={stopped ? texts.play : texts.pause}
          surface="glass"
          size={32}
          className={styles.stop}
          onClick={() => setStopped(!stopped)}
        />
      )}
      {children}
    </div>
  )
}
