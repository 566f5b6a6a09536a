/*
 * Shows a list of features one at a time, advancing by itself and by swipes. Both ways go through
 * show, which records the new item, the one it replaces and the direction in a single state. An
 * effect then runs a tween that moves the two texts by writing to their elements, and clears the
 * replaced item when it ends. While a replaced item is recorded, further steps are ignored.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { tween, useTicks } from '@/gui_widgets/animated/clock'
import { arrive, standard } from '@/gui_widgets/animated/curves'
import { useHorizontalDrag } from '@/gui_widgets/animated/drag'
import styles from '@/gui_widgets/animated/FeatureReel.module.css'
import { fontWeight } from '@/gui_widgets/animated/fontWeight'
import { PageDots } from '@/gui_widgets/animated/PageDots'
import { rem } from '@/gui_widgets/theme/textStyles'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

export interface FeatureReelItem {
  video: string
  badge: string
  title: string
  body: string
}

export interface FeatureReelProps {
  items: readonly FeatureReelItem[]
  intervalMs: number
  transitionMs: number
  /**
   * In pixels: how far a text travels while it fades in or out.
   */
  slideDistance: number
  videoHeight: number
  maskColor: string
  /**
   * Share of the height at which the fade into maskColor begins; 0.6 leaves the upper 60%
   * uncovered.
   */
  maskStart: number
  badgeColor0: string
  badgeColor1: string
  badgeTextColor: string
  badgeSize: number
  badgeWeight: number
  titleColor: string
  titleSize: number
  titleWeight: number
  bodyColor: string
  bodySize: number
  textInset: number
  textBottom: number
  dots: boolean
  dotsBottom: number
  dotColor: string
  dotColor0: string
  dotColor1: string
}

/** A swipe that is released slower than this, in pixels a second, changes nothing. */
const swipeSpeed = 100

/** Shift, in slide distances, and opacity of the two texts at `t`; `way` is 1 towards the next item and -1 back. */
export function reelTexts(t: number, way: 1 | -1) {
  // With way 1 and both curves at 0.25, the old text has shift -0.25 and opacity 0.75, the new one
  // shift 0.75 and opacity 0.25. Only the opacity is clamped, so a curve that overshoots still
  // carries the text past its place.
  const [leaving, coming] = [standard(t), arrive(t)]
  return {
    outgoing: { shift: -way * leaving, opacity: clamp(1 - leaving) },
    incoming: { shift: way * (1 - coming), opacity: clamp(coming) },
  }
}

/** Presents features one at a time: the medium above, its texts sliding across each other below. */
export function FeatureReel(props: FeatureReelProps) {
  const { items, transitionMs, slideDistance, maskColor } = props
  const count = items.length
  const host = useRef<HTMLDivElement>(null)
  const [incoming, outgoing] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)]
  // A previous that is not null means that a transition is running; it is also what keeps the
  // outgoing text mounted.
  const [{ current, previous, way }, setShown] = useState<{ current: number; previous: number | null; way: 1 | -1 }>({
    current: 0,
    previous: null,
    way: 1,
  })

  const place = (element: HTMLElement | null, { shift, opacity }: { shift: number; opacity: number }) => {
    if (!element) return
    element.style.transform = `translateX(${shift * slideDistance}px)`
    element.style.opacity = `${opacity}`
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: one run for each change of the item
  useEffect(() => {
    // Runs at first and again after each transition, when the render has just taken away the
    // opacity of the hidden text; it puts the text exactly at rest.
    if (previous === null) return place(incoming.current, { shift: 0, opacity: 1 })
    let stop: Stop = () => {}
    stop = tween(
      transitionMs,
      (t) => {
        const texts = reelTexts(t, way)
        place(outgoing.current, texts.outgoing)
        place(incoming.current, texts.incoming)
      },
      () => setShown((shown) => ({ ...shown, previous: null })),
    )
    // Ends the tween when the reel goes away or the item changes, so that it does not write on.
    return () => stop()
  }, [current, previous])

  // Works on the newest state rather than that of the render that made it. Adding count keeps the
  // remainder from going negative: from item 0 of 4, a step back gives (0 - 1 + 4) % 4 = 3.
  const show = (by: 1 | -1) =>
    setShown((shown) =>
      shown.previous !== null
        ? shown
        : { current: (shown.current + by + count) % count, previous: shown.current, way: by },
    )
  // A single item neither advances nor listens for swipes.
  const restart = useTicks(host, props.intervalMs, count > 1, () => show(1))
  useHorizontalDrag(
    host,
    count > 1
      ? {
          move: () => {},
          end: (velocity) => {
            // Only the speed at release counts, not the distance, and the reel does not follow the
            // finger meanwhile. A negative velocity leads to the next item, a positive one to the
            // one before.
            if (Math.abs(velocity) < swipeSpeed) return
            show(velocity < 0 ? 1 : -1)
            restart()
          },
        }
      : null,
  )

  // Stands after all hooks, because React needs the same hooks in the same order on each render.
  if (count === 0) return null
  // The media switch at once by visibility and all stay mounted; only the texts are animated.
  // Their keys differ for in and out, so each text starts as a fresh element without styles left
  // from its last part. The remainder on current keeps the index valid if the list gets shorter.
  return (
    <div ref={host} className={styles.reel}>
      <div className={styles.media} style={{ height: props.videoHeight }}>
        {items.map((item, index) => (
          <div key={index} className={styles.medium} style={{ visibility: index === current ? 'visible' : 'hidden' }}>
            <MediaImage src={item.video} fit="cover" />
          </div>
        ))}
        <span
          className={styles.medium}
          style={{
            background: `linear-gradient(color-mix(in srgb, ${maskColor} 0%, transparent) ${props.maskStart * 100}%, ${maskColor})`,
          }}
        />
      </div>
      {previous !== null && items[previous] && (
        <ReelText key={`out ${previous}`} host={outgoing} item={items[previous]} {...props} />
      )}
      <ReelText
        key={`in ${current}`}
        host={incoming}
        item={items[current % count]!}
        hidden={previous !== null}
        {...props}
      />
      {props.dots && (
        <div className={styles.dots} style={{ bottom: props.dotsBottom }}>
          <PageDots
            count={count}
            active={current}
            color={props.dotColor}
            color0={props.dotColor0}
            color1={props.dotColor1}
          />
        </div>
      )}
    </div>
  )
}

interface ReelTextProps extends FeatureReelProps {
  host: React.RefObject<HTMLDivElement | null>
  item: FeatureReelItem
  /**
   * Starts the incoming text invisible, so that it does not flash at its resting place before the
   * first frame of the tween.
   */
  hidden?: boolean
}

function ReelText({ host, item, hidden, ...props }: ReelTextProps) {
  const text = (size: number, weight: number, color: string): CSSProperties => ({
    fontSize: rem(size),
    fontWeight: fontWeight(weight),
    color,
  })
  return (
    <div
      ref={host}
      className={styles.text}
      style={{ insetInline: props.textInset, bottom: props.textBottom, opacity: hidden ? 0 : undefined }}
    >
      <span
        className={styles.badge}
        style={{
          ...text(props.badgeSize, props.badgeWeight, props.badgeTextColor),
          background: `linear-gradient(to bottom right, ${props.badgeColor0}, ${props.badgeColor1})`,
        }}
      >
        {item.badge}
      </span>
      <h2
        style={{
          ...text(props.titleSize, props.titleWeight, props.titleColor),
          lineHeight: 1.1,
          letterSpacing: '-0.02em',
          marginTop: 18,
        }}
      >
        {item.title}
      </h2>
      <p style={{ ...text(props.bodySize, 400, props.bodyColor), lineHeight: 1.55, marginTop: 14 }}>{item.body}</p>
    </div>
  )
}
