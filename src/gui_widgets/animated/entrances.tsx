/*
 * Wraps children in elements whose opacity, transform or height follow a clock. Pure functions
 * turn the clock's share, or the elapsed time, into a look, and the components write that look
 * straight to the element inside the `useClock` callback, so frames cause no React render. Because
 * the callback also runs after every render, each look must depend on the time and the current
 * properties alone. Most of the motion is a single run; a looping reveal and the tap pulse repeat.
 */
import { type ReactNode, useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { ease, easeInOut, easeOut, lerp, overshoot, settle } from '@/gui_widgets/animated/curves'
import styles from '@/gui_widgets/animated/entrances.module.css'
import { clamp } from '@/platform/numbers'

/** What an element looks like at one moment of its entrance. */
export interface Look {
  opacity?: number
  transform?: string
}

/**
 * A missing field means the resting value, and resting values are written as an empty string,
 * which removes the inline style. `{}` therefore clears whatever an earlier frame left behind.
 */
function applyLook(element: HTMLElement | null, { opacity = 1, transform = '' }: Look): void {
  if (!element) return
  element.style.opacity = opacity === 1 ? '' : `${opacity}`
  element.style.transform = transform
}

/** Rises into place, a little beyond it, and settles. */
export function popInLook(t: number): Look {
  // Both parts must meet at 0.6: here the share is 1, giving 16 - 19 = -3 px and 0.94 + 0.072 =
  // 1.012, which is where the second part starts.
  if (t <= 0.6) {
    const share = easeOut(t / 0.6)
    return { opacity: share, transform: `translateY(${16 - 19 * share}px) scale(${0.94 + 0.072 * share})` }
  }
  const share = easeOut((t - 0.6) / 0.4)
  // `easeOut` returns exactly 1 at the end, so this comparison is reliable and no transform stays
  // on the element.
  if (share === 1) return {}
  return { transform: `translateY(${-3 * (1 - share)}px) scale(${1.012 - 0.012 * share})` }
}

interface PopInProps {
  delayMs?: number
  children: ReactNode
}
export function AppPopIn({ delayMs = 0, children }: PopInProps) {
  const host = useRef<HTMLDivElement>(null)
  useClock(host, { durationMs: 500, delayMs }, (t) => applyLook(host.current, popInLook(t)))
  return (
    <div ref={host} className={styles.wrapper}>
      {children}
    </div>
  )
}

/**
 * `share` is already eased. An unknown type simply fades in.
 */
function revealLook(type: string, share: number): Look {
  switch (type) {
    case 'slideUp':
      return { opacity: share, transform: share < 1 ? `translateY(${(1 - share) * 48}px)` : '' }
    case 'scale':
      return { opacity: share, transform: `scale(${0.7 + 0.3 * share})` }
    case 'breathe':
      return { opacity: 0.55 + 0.45 * share, transform: `scale(${1 + 0.06 * share})` }
    // Grows from the lower edge only because `Reveal` moves the transform origin there for this
    // type.
    case 'growUp':
      return { transform: `scaleY(${share})` }
    default:
      return { opacity: share }
  }
}

interface RevealProps {
  type: string
  durationMs: number
  /** Swings there and back from the start; otherwise it comes in once. */
  loop: boolean
  delayMs: number
  children: ReactNode
}
export function Reveal({ type, durationMs, loop, delayMs, children }: RevealProps) {
  const host = useRef<HTMLDivElement>(null)
  // A loop ignores the delay. `restAt: 1` replaces the clock's default of 0 for repeating runs,
  // which would leave most types invisible for people who want no motion.
  useClock(host, { durationMs, delayMs: loop ? 0 : delayMs, repeat: loop, reverse: loop, restAt: 1 }, (t) =>
    applyLook(host.current, revealLook(type, easeInOut(t))),
  )
  return (
    <div ref={host} className={styles.wrapper} style={{ transformOrigin: type === 'growUp' ? '50% 100%' : undefined }}>
      {children}
    </div>
  )
}

interface SwapProps {
  from: ReactNode
  to: ReactNode
  durationMs: number
  delayMs: number
}
/** Fades once from one thing to another, in the room of the larger one. */
export function Swap({ from, to, durationMs, delayMs }: SwapProps) {
  const host = useRef<HTMLDivElement>(null)
  const [old, next] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)]
  useClock(host, { durationMs, delayMs }, (t) => {
    // The two opacities add up to 1, and the curve hits 0 and 1 exactly, so at either end one
    // layer is fully gone.
    const share = easeInOut(t)
    for (const [layer, opacity] of [
      [old.current!, 1 - share],
      [next.current!, share],
    ] as const) {
      layer.style.opacity = `${opacity}`
      // A layer at opacity 0 still takes clicks and focus, so it is made inert and hidden. While
      // both can be seen, both stay usable.
      layer.inert = opacity === 0
      layer.style.visibility = opacity === 0 ? 'hidden' : ''
    }
  })
  return (
    <div ref={host} className={styles.layers}>
      <div ref={old}>{from}</div>
      <div ref={next}>{to}</div>
    </div>
  )
}

interface TapPulseTimes {
  delayMs: number
  scale: number
  pressMs: number
  releaseMs: number
}

/** The size of something that invites a tap, `elapsedMs` into its run. */
export function tapPulseScale(
  elapsedMs: number,
  periodMs: number,
  { delayMs, scale, pressMs, releaseMs }: TapPulseTimes,
): number {
  // `%` keeps the sign in JavaScript, so the period is added before the second `%`. With a delay
  // of 300 and a period of 6000, time 0 becomes 5700, near the end of a period, not -300.
  const time = (((elapsedMs - delayMs) % periodMs) + periodMs) % periodMs
  // Halfway through a press to 0.94 the scale is 1 - 0.06 * 0.5 = 0.97.
  if (pressMs > 0 && time < pressMs) return 1 - (1 - scale) * easeInOut(time / pressMs)
  const since = time - pressMs
  // Covers the rest of the period, and keeps a release without length from dividing by 0.
  if (releaseMs <= 0 || since < 0 || since >= releaseMs) return 1
  return scale + (1 - scale) * easeInOut(since / releaseMs)
}

export function TapPulse({ periodMs, children, ...times }: TapPulseTimes & { periodMs: number; children: ReactNode }) {
  const host = useRef<HTMLDivElement>(null)
  // A period of 0 would make the remainder in `tapPulseScale` NaN.
  const period = Math.max(periodMs, 1)
  // The delay is not given to the clock: it stays in `times` and shifts the pulse within each
  // period.
  useClock(host, { durationMs: period, repeat: true }, (t) => {
    const scale = tapPulseScale(t * period, period, times)
    applyLook(host.current, { transform: scale === 1 ? '' : `scale(${scale})` })
  })
  return (
    <div ref={host} className={styles.wrapper}>
      {children}
    </div>
  )
}

/** A page that comes in from the side: it has faded in before it stands, and goes a little too far. */
const slideInLook = (t: number, distance: number): Look => ({
  opacity: ease(clamp(t / (340 / 580))),
  transform: `translateX(${distance * (1 - overshoot(t))}px)`,
})

interface SlideInFadeProps {
  /** Without it the child stands at rest. */
  animate?: boolean
  /** In pixels; negative comes from the left. */
  distance?: number
  children: ReactNode
}
/**
 * The fade is complete after 340 of the 580 ms, while the shift is still settling. `overshoot`
 * rises above 1 on the way, which carries the child past its place to the other side.
 */
export function SlideInFade({ animate = true, distance = 56, children }: SlideInFadeProps) {
  const host = useRef<HTMLDivElement>(null)
  // A stopped clock still draws after each render. Without the empty look, a child that is not to
  // be animated would be held at the start, at opacity 0.
  useClock(host, { durationMs: 580, run: animate }, (t) =>
    applyLook(host.current, animate ? slideInLook(t, distance) : {}),
  )
  return (
    <div ref={host} className={styles.wrapper}>
      {children}
    </div>
  )
}

/**
 * The offset from the card's slot in pixels and the turn in degrees. An undefined `height` leaves
 * the height of the card alone.
 */
export interface FanPose {
  dx: number
  dy: number
  rotate: number
  height: number | undefined
}

interface FanStackProps {
  poses: readonly FanPose[]
  gap: number
  delayMs: number
  durationMs: number
  children: ReactNode[]
}

/**
 * Used for cards beyond the end of `poses`, which then do not move.
 */
const atRest: FanPose = { dx: 0, dy: 0, rotate: 0, height: undefined }

/** Cards that settle from their poses into a column of equal slots. It needs a bounded height. */
export function FanStack({ poses, gap, delayMs, durationMs, children }: FanStackProps) {
  const host = useRef<HTMLDivElement>(null)
  // React sets an entry to null when its card goes away, so the array may hold gaps and be longer
  // than `children`.
  const cards = useRef<(HTMLDivElement | null)[]>([])
  const count = children.length
  useClock(host, { durationMs: Math.max(durationMs, 1), delayMs }, (t) => {
    const share = settle(t)
    for (const [index, card] of cards.current.entries()) {
      if (!card) continue
      const { dx, dy, rotate, height } = poses[index] ?? atRest
      card.style.transform =
        share === 1
          ? ''
          : `translate(${lerp(dx, 0, share)}px, ${lerp(dy, 0, share)}px) rotate(${rotate * (1 - share)}deg)`
      // Blends pixels into the slot height, which only CSS knows. A height of 300 at a share of
      // 0.25 gives 225px plus a quarter of the slot.
      if (height !== undefined)
        card.style.height = share === 1 ? '' : `calc(${height * (1 - share)}px + var(--slot) * ${share})`
    }
  })
  // Comes after the hooks, which must run in every render, and before the division by `count`.
  if (count === 0) return null
  // Three cards with a gap of 10 share 100% - 20px, and each card starts one slot and one gap
  // below the one before.
  return (
    <div
      ref={host}
      className={styles.fan}
      style={{ '--slot': `calc((100% - ${gap * (count - 1)}px) / ${count})` } as React.CSSProperties}
    >
      {children.map((card, index) => (
        <div
          key={index}
          ref={(element) => {
            cards.current[index] = element
          }}
          className={styles.fanCard}
          style={{ top: `calc((var(--slot) + ${gap}px) * ${index})` }}
        >
          {card}
        </div>
      ))}
    </div>
  )
}
