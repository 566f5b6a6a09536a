import { type ReactNode, type Ref, useRef, useState } from 'react'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { FittedFrame } from '@/generate/FittedFrame'
import styles from '@/generate/ResultCarousel.module.css'
import { StandInNote } from '@/generate/StandInNote'
import { easeInOut } from '@/gui_widgets/animated/curves'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { useSize } from '@/remote_ui/widgets/useSize'

interface ResultCarouselProps {
  portrait: boolean
  /** Moves the carousel for the page's own previous and next actions. */
  controller?: Ref<Wheel>
  media: readonly string[]
  /** Cards after the media, such as those of results that are still being made. */
  extraCards?: readonly ReactNode[]
  /** The card that shows. */
  index: number
  onChange?: (index: number) => void
  previousDisabled: boolean
  nextDisabled: boolean
  onPrevious: () => void
  onNext: () => void
  /** A button on the current result. */
  action?: ReactNode
  gap?: number
  /** Room below and above the carousel in the portrait layout. */
  bottomReserve?: number
  topInset?: number
}

const arrowSize = 32

/** The share of a wide screen that one card takes. */
export const wideFraction = (width: number, gap: number): number =>
  width > 520 ? clamp((gap + 520) / width, 0.55, 0.9) : 0.9

/** The left edges of both arrows in the wide layout. */
export function arrowPlaces(width: number, gap: number): { previous: number; next: number } {
  const card = clamp(1.3 * wideFraction(width, gap) * width, 0, width)
  const margin = (width - card) / 2
  const inside = (left: number) => clamp(left, 16, width - 48)
  return { previous: inside(margin - gap / 2 - 16), next: inside(margin + card + gap / 2 - 16) }
}

/** The results of a page as a row of large cards, with an arrow on each side. */
export function ResultCarousel(props: ResultCarouselProps) {
  const { portrait, media, extraCards = [], action, gap = 12, bottomReserve = 197, topInset = 0 } = props
  const host = useRef<HTMLDivElement>(null)
  const { width } = useSize(host)
  const count = media.length + extraCards.length
  const fraction = portrait ? 0.9 : wideFraction(width, gap)
  const places = portrait ? undefined : arrowPlaces(width, gap)

  const results = media.map((path, index) => (
    <ResultCard key={path} path={path} number={index + 1} action={index === props.index && action} />
  ))
  const cards = [...results, ...extraCards]
  const arrow = (side: 'previous' | 'next') => (
    <NavArrow
      side={side}
      disabled={side === 'previous' ? props.previousDisabled : props.nextDisabled}
      onTap={side === 'previous' ? props.onPrevious : props.onNext}
      hidden={count < 2}
      left={places?.[side]}
    />
  )
  return (
    <div
      ref={host}
      className={styles.area}
      style={portrait ? { paddingBlock: `${topInset}px ${bottomReserve}px` } : undefined}
    >
      <div className={styles.stage}>
        <PageCarousel
          controller={props.controller}
          loop={false}
          durationMs={400}
          curve={easeInOut}
          initialIndex={props.index}
          viewportFraction={fraction}
          overflow={portrait ? 'clip' : 'visible'}
          onChange={props.onChange}
          pages={cards.map((card, index) => (
            <div key={index} className={styles.slot} style={{ padding: portrait ? '12px 10px' : `50px ${gap / 2}px` }}>
              <div className={styles.card}>{card}</div>
            </div>
          ))}
        />
        {(portrait || count > 1) && arrow('previous')}
        {(portrait || count > 1) && arrow('next')}
      </div>
    </div>
  )
}

/** A result is seen whole, whatever its shape. */
function ResultCard({ path, number, action }: { path: string; number: number; action: ReactNode }) {
  const { yourResult } = useTexts('common')
  const { mute, unmute } = useTexts('editor')
  const [muted, setMuted] = useState(true)
  const kind = mediaKindOf(path)
  return (
    <FittedFrame path={path}>
      <MediaImage src={path} fit="contain" muted={muted} label={`${yourResult} ${number}`} />
      <StandInNote path={path} />
      {kind === 'video' && (
        <IconButton
          // The icons are named after what a tap would do.
          icon={muted ? 'unmute' : 'mute'}
          label={muted ? unmute : mute}
          surface="glass"
          className={styles.sound}
          onClick={() => setMuted(!muted)}
        />
      )}
      {action && <div className={styles.action}>{action}</div>}
    </FittedFrame>
  )
}

interface NavArrowProps {
  side: 'previous' | 'next'
  disabled: boolean
  onTap: () => void
  hidden: boolean
  left: number | undefined
}

/** An arrow whose look comes from a layout. A dimmed one still answers: the page decides. */
function NavArrow({ side, disabled, onTap, hidden, left }: NavArrowProps) {
  const colors = useColorScheme()
  const dim = disabled ? 0.3 : 1
  return (
    <div
      className={styles.arrow}
      inert={hidden}
      style={{
        opacity: hidden ? 0 : 1,
        left: left ?? (side === 'previous' ? 16 : undefined),
        right: left === undefined && side === 'next' ? 16 : undefined,
      }}
    >
      <RemoteSurfaceView
        package="results"
        page="carousel_nav"
        data={{ page: { side, disabled, background: withAlpha(colors.panel, 0.8 * dim) } }}
        actions={{ [side]: onTap }}
        slots={{
          arrow: () => (
            <span style={{ display: 'flex', opacity: dim, rotate: side === 'next' ? '180deg' : undefined }}>
              <AppIcon icon="back_arrow" size={arrowSize / 2} color="var(--ink)" label="" />
            </span>
          ),
        }}
      />
    </div>
  )
}
