/*
 * Plays a timed checklist: a chain of timers raises one counter, and the ticks, the ring, the sub
 * texts and the stepped bar are all derived from it. The chain begins when the flow page first
 * becomes current and ends with one call of `onDone`. The bar either sweeps smoothly on a clock as
 * long as the whole chain or jumps with the counter.
 */
import { useEffect, useRef, useState } from 'react'
import { useClock, useReducedMotion } from '@/gui_widgets/animated/clock'
import { standard } from '@/gui_widgets/animated/curves'
import { useIsCurrentFlowPage } from '@/gui_widgets/animated/flowPageScope'
import { fontWeight } from '@/gui_widgets/animated/fontWeight'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import styles from '@/gui_widgets/animated/Preparing.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { rem } from '@/gui_widgets/theme/textStyles'
import { clamp } from '@/platform/numbers'

export interface PreparingStep {
  label: string
  sub: string
}

export interface PreparingProps {
  steps: readonly PreparingStep[]
  stepMs: number
  firstMs: number | undefined
  onDone: (() => void) | undefined
  color0: string
  color1: string
  circleColor: string
  circleBorderColor: string | undefined
  subColor: string
  labelColor: string
  subAlways: boolean
  /** Pops the check in; otherwise the active step turns a ring. */
  popCheck: boolean
  smoothBar: boolean
  rowGap: number
  topGap: number
  labelSize: number
  labelWeight: number
}

/** Ticks steps off one by one, then says that it is done. */
export function Preparing(props: PreparingProps) {
  const { steps, stepMs, firstMs = stepMs, color0, color1 } = props
  // Reduced motion wins over the prop, and the bar then moves in steps.
  const smoothBar = !useReducedMotion() && props.smoothBar
  const host = useRef<HTMLDivElement>(null)
  const bar = useRef<HTMLSpanElement>(null)
  // Runs from 0 to count + 1. Steps with an index below it are ticked; at count all are, and count
  // + 1 means that `onDone` has had its turn and no further timer starts.
  const [done, setDone] = useState(0)
  // Never set back to false, so the list keeps running when the page stops being current.
  const [started, setStarted] = useState(false)
  const current = useIsCurrentFlowPage()
  // Read when the timer fires, so the newest callback is called even if it changed during the
  // wait.
  const onDone = useLatest(props.onDone)
  const count = steps.length

  useEffect(() => {
    if (current) setStarted(true)
  }, [current])
  // Each run sets one timer, whose `setDone` brings on the next run. With 3 steps, firstMs 500 and
  // stepMs 1000, the ticks come at 500, 1500 and 2500 ms and `onDone` at 3500. An empty list calls
  // it after firstMs.
  useEffect(() => {
    if (!started || done > count) return
    // The step after the last one is the moment to enjoy the full list.
    const timer = setTimeout(
      () => {
        if (done >= count) onDone.current?.()
        setDone(done + 1)
      },
      done === 0 ? firstMs : stepMs,
    )
    // Also runs when a duration or the number of steps changes, so the current wait then starts
    // over.
    return () => clearTimeout(timer)
  }, [started, done, count, firstMs, stepMs, onDone])

  // The sum of all the waits above, the last pause included, so that the sweep and `onDone` end
  // together.
  useClock(host, { durationMs: firstMs + stepMs * count, run: started && smoothBar }, (t) => {
    // In steps, 1 of 4 done gives 0.25 and shifts the bar by -75%. An empty list counts as full,
    // which also avoids 0 / 0.
    const share = smoothBar ? standard(t) : count > 0 ? clamp(done / count) : 1
    bar.current!.style.transform = `translateX(${(share - 1) * 100}%)`
  })

  const gradient = `linear-gradient(to right, ${color0}, ${color1})`
  return (
    <div ref={host} className={styles.column} role="status">
      <span className={styles.track} style={{ background: `color-mix(in srgb, ${color0} 15%, transparent)` }}>
        <span
          ref={bar}
          className={`${styles.bar} ${smoothBar ? '' : styles.stepped}`}
          style={{ background: gradient }}
        />
      </span>
      <ol className={styles.steps} style={{ gap: props.rowGap, marginTop: props.topGap }}>
        {steps.map((step, index) => {
          const isDone = index < done
          // Once all steps are ticked no index equals `done`, so no ring is left turning.
          const turns = index === done && !props.popCheck
          return (
            <li key={index} className={styles.step}>
              <span className={styles.indicator}>
                {turns ? (
                  <span className={styles.ring} style={{ color: color0 }}>
                    <ProgressRing size={20} stroke={2.5} />
                  </span>
                ) : (
                  <span
                    className={styles.circle}
                    style={{
                      background: props.circleColor,
                      borderColor: props.circleBorderColor ?? 'rgb(255 255 255 / 10%)',
                    }}
                  />
                )}
                <span
                  className={`${styles.check} ${props.popCheck ? styles.pops : ''}`}
                  style={{ background: gradient, scale: isDone ? '1' : '0' }}
                >
                  ✓
                </span>
              </span>
              <span className={styles.texts}>
                <span
                  style={{
                    color: props.labelColor,
                    fontSize: rem(props.labelSize),
                    fontWeight: fontWeight(props.labelWeight),
                  }}
                >
                  {step.label}
                </span>
                {(isDone || props.subAlways) && step.sub && (
                  <span className={styles.sub} style={{ color: props.subColor }}>
                    {step.sub}
                  </span>
                )}
              </span>
            </li>
          )
        })}
      </ol>
    </div>
  )
}
