import { useRef } from 'react'
import type { KeyframeEasing } from '@/engine/film/film'
import { ease } from '@/engine/film/keyframes'
import styles from '@/gui_editor_video/panels/tiles.module.css'
import { useClock } from '@/gui_widgets/animated/clock'

/** Curves that swing beyond their ends still fit into the tile. */
const [side, edge, high] = [80, 16, 36]
const xAt = (share: number) => edge + (side - 2 * edge) * share
const yAt = (easing: KeyframeEasing, share: number) => (side + high) / 2 - high * ease(easing, share)

const steps = Array.from({ length: 61 }, (_, at) => at / 60)

/** The curve of an easing, and a dot that runs along it. */
export function EasingTile({ easing }: { easing: KeyframeEasing }) {
  const picture = useRef<SVGSVGElement>(null)
  const dot = useRef<SVGCircleElement>(null)
  useClock(picture, { durationMs: 1600, repeat: true, restAt: 1 }, (value) => {
    // It rests at the end, or one would not see where the curve begins.
    const share = Math.min(1, value * 1.4)
    dot.current?.setAttribute('cx', `${xAt(share)}`)
    dot.current?.setAttribute('cy', `${yAt(easing, share)}`)
  })
  const points = steps.map((share) => `${xAt(share).toFixed(1)},${yAt(easing, share).toFixed(1)}`)
  return (
    <svg ref={picture} viewBox={`0 0 ${side} ${side}`} className={styles.curve} aria-hidden="true">
      <polyline points={points.join(' ')} />
      <circle ref={dot} r="4" />
    </svg>
  )
}
