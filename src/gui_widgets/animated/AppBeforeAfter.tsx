import { type ReactNode, useRef, useState } from 'react'
import styles from '@/gui_widgets/animated/AppBeforeAfter.module.css'
import { useClock, useReducedMotion } from '@/gui_widgets/animated/clock'
import { easeInOut, inverse } from '@/gui_widgets/animated/curves'
import { useHorizontalDrag } from '@/gui_widgets/animated/drag'
import { PageDots } from '@/gui_widgets/animated/PageDots'
import { placeSplit, SplitGrip, SplitPair } from '@/gui_widgets/animated/SplitPair'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { MediaFit } from '@/gui_widgets/video/StillImage'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

export interface BeforeAfterItem {
  before: string
  after: string
  label: string
  tag: string
  title: string
}

interface BeforeAfterProps {
  /** One pair, used when there are no items. */
  before?: string
  after?: string
  /** Pairs that are played one after another. */
  items?: BeforeAfterItem[]
  fit?: MediaFit
  radius?: number
  /** One sweep there and back; with items, the time of each. */
  durationMs?: number
  fadeMs?: number
  /** Sets neighbouring cards out of step. */
  delayMs?: number
  interactive?: boolean
  sweep?: boolean
  initialSplit?: number
  /** Darkens the lower part, for texts. */
  mask?: boolean
  labelBackground?: string
  labelBorder?: string
  beforeLabel?: string
  afterLabel?: string
  tagColor?: string
  titleColor?: string
  dots?: boolean
  dotColor?: string
  dotColor0?: string
  dotColor1?: string
  /** The first time that a person drags the divider. */
  onDrag?: () => void
  child?: ReactNode
}

const [near, far] = [0.08, 0.92]

/** The divider of a single pair at `t` of its way there. */
export const sweepSplit = (t: number): number => near + (far - near) * easeInOut(t)

/** Where in its sweep a single pair starts, so that `delayMs` shifts its phase. */
export const sweepStartMs = (delayMs: number, durationMs: number): number => {
  const round = 2 * halfSweepMs(durationMs)
  return ((delayMs % round) + round) % round
}
const halfSweepMs = (durationMs: number) => Math.max(Math.trunc(durationMs / 2), 1)

/** The divider of one of several pairs, `q` of the way through its slot: it rests, sweeps left, rests and sweeps back. */
export function slotSplit(q: number, durationMs: number, fadeMs: number): number {
  const share = fadeMs < durationMs ? clamp(q / ((durationMs - fadeMs) / durationMs)) : q
  if (share < 0.0625) return far
  if (share < 0.3125) return far - (far - near) * easeInOut((share - 0.0625) / 0.25)
  if (share < 0.75) return near
  return far - (far - near) * (1 - easeInOut(clamp((share - 0.75) / 0.25)))
}

/** How much of the next pair already shows at the end of a slot. */
export function slotFade(q: number, durationMs: number, fadeMs: number): number {
  const past = q * durationMs - (durationMs - fadeMs)
  return past <= 0 ? 0 : clamp(past / fadeMs)
}

const noItem: BeforeAfterItem = { before: '', after: '', label: '', tag: '', title: '' }

/** Two pictures on top of each other with a divider that sweeps by itself and can be dragged. */
export function AppBeforeAfter({
  before = '',
  after = '',
  items = [],
  fit = 'cover',
  radius = 0,
  durationMs = 5000,
  fadeMs = 500,
  delayMs = 0,
  interactive = true,
  sweep = true,
  initialSplit = 0.5,
  mask = false,
  labelBackground = 'rgb(0 0 0 / 40%)',
  labelBorder = 'rgb(255 255 255 / 25%)',
  beforeLabel = '',
  afterLabel = '',
  tagColor = '#7fc1ff',
  titleColor = '#fff',
  dots = false,
  dotColor = 'rgb(255 255 255 / 35%)',
  dotColor0 = '#1255d8',
  dotColor1 = '#38aeff',
  onDrag,
  child,
}: BeforeAfterProps) {
  const texts = useTexts('common')
  const card = useRef<HTMLDivElement>(null)
  const current = useRef<HTMLDivElement>(null)
  const next = useRef<HTMLDivElement>(null)
  const still = useReducedMotion()
  const count = items.length
  const single = count === 0
  const [shown, setShown] = useState(0)
  const [dragging, setDragging] = useState(false)
  const [drag] = useState({ split: initialSplit, held: false, place: initialSplit, reported: false })
  const half = halfSweepMs(durationMs)

  const clock = useClock(
    card,
    {
      durationMs: single ? half : Math.max(durationMs, 1) * count,
      repeat: true,
      reverse: single,
      run: !dragging,
      startMs: single ? sweepStartMs(delayMs, durationMs) : 0,
    },
    (t) => {
      const slot = t * count
      const index = single ? 0 : Math.floor(slot) % count
      const q = slot - Math.floor(slot)
      if (index !== shown) {
        drag.held = false
        drag.split = initialSplit
        setShown(index)
      }
      const fixed = dragging || drag.held || still || !(single || sweep)
      drag.place = fixed ? drag.split : single ? sweepSplit(t) : slotSplit(q, durationMs, fadeMs)
      placeSplit(current.current, drag.place)
      card.current?.setAttribute('aria-valuenow', `${Math.round(drag.place * 100)}`)
      if (single) return
      placeSplit(next.current, sweep ? far : initialSplit)
      current.current!.style.opacity = `${1 - slotFade(q, durationMs, fadeMs)}`
    },
  )

  const take = () => {
    drag.split = drag.place
    if (!drag.reported) onDrag?.()
    drag.reported = true
    setDragging(true)
  }
  const moveTo = (split: number) => {
    drag.split = drag.place = clamp(split, 0.05, 0.95)
    placeSplit(current.current, drag.split)
  }
  const release = () => {
    setDragging(false)
    // A single pair sweeps on from the finger; one of several keeps its place until the next one comes.
    if (single && !still) clock.elapsedMs = inverse(easeInOut, clamp((drag.split - near) / (far - near))) * half
    else drag.held = true
  }
  useHorizontalDrag(
    card,
    interactive
      ? { start: take, move: (dx) => moveTo(drag.split + dx / (card.current?.clientWidth || 1)), end: release }
      : null,
  )
  const onKeyDown = (event: React.KeyboardEvent) => {
    const step = { ArrowLeft: -0.05, ArrowRight: 0.05 }[event.key]
    if (step === undefined) return
    event.preventDefault()
    take()
    moveTo(drag.split + step)
    release()
  }

  const pairOf = (item: BeforeAfterItem) => (
    <SplitPair
      left={<MediaImage src={item.before} fit={fit} />}
      right={<MediaImage src={item.after} fit={fit} />}
      divider={<SplitGrip />}
    />
  )
  const item = items[shown] ?? items[0]
  const following = items[(shown + 1) % Math.max(count, 1)]
  const gradient = `linear-gradient(to right, ${dotColor0}, ${dotColor1})`

  return (
    <div className={styles.frame}>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: the role is there whenever the card can be dragged */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the same */}
      <div
        ref={card}
        className={styles.card}
        style={{ borderRadius: Math.max(radius, 0) }}
        role={interactive ? 'slider' : undefined}
        tabIndex={interactive ? 0 : undefined}
        aria-label={interactive ? texts.compareBeforeAfter : undefined}
        aria-valuemin={interactive ? 0 : undefined}
        aria-valuemax={interactive ? 100 : undefined}
        onKeyDown={interactive ? onKeyDown : undefined}
      >
        {following && count > 1 && (
          <div ref={next} className={styles.pair} key={`${(shown + 1) % count}`}>
            {pairOf(following)}
          </div>
        )}
        <div ref={current} className={styles.pair} key={single ? 'single' : `${shown}`}>
          {pairOf(item ?? { ...noItem, before, after })}
        </div>
        {mask && <span className={styles.mask} />}
        {beforeLabel && (
          <span className={`${styles.badge} ${styles.before}`} style={{ background: labelBackground }}>
            {beforeLabel}
          </span>
        )}
        {afterLabel && (
          <span className={`${styles.badge} ${styles.after}`} style={{ background: gradient }}>
            {afterLabel}
          </span>
        )}
        {item?.label && (
          <span className={styles.chip} style={{ background: labelBackground, borderColor: labelBorder }}>
            {item.label}
          </span>
        )}
        {(item?.tag || item?.title) && (
          <span className={styles.texts}>
            <span className={styles.tag} style={{ color: tagColor }}>
              {item.tag}
            </span>
            <span className={styles.title} style={{ color: titleColor }}>
              {item.title}
            </span>
          </span>
        )}
        {child && <div className={styles.child}>{child}</div>}
      </div>
      {dots && count > 0 && (
        <div className={styles.dots}>
          <PageDots
            count={count}
            active={shown}
            size={5}
            activeWidth={20}
            gap={6}
            color={dotColor}
            color0={dotColor0}
            color1={dotColor1}
          />
        </div>
      )}
    </div>
  )
}
