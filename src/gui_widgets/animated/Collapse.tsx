import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { tween } from '@/gui_widgets/animated/clock'
import { ease, lerp } from '@/gui_widgets/animated/curves'
import { clamp } from '@/platform/numbers'

/** What a collapsing child shows at `t` of its way: nothing, or its share of the row and its opacity. */
export function collapseAt(t: number, flex: number): { flex: number; opacity: number } | null {
  const share = ease(t)
  if (share <= 0) return null
  return { flex: clamp(Math.round(share * flex), 1, Math.max(flex, 1)), opacity: clamp(share / 0.875) }
}

interface CollapseProps {
  visible: boolean
  /** Its share of the row or column when it stands. */
  flex: number
  durationMs: number
  children: ReactNode
}

/** Grows or shrinks its child's share of a row or column, fading it at the same time. */
export function Collapse({ visible, flex, durationMs, children }: CollapseProps) {
  const host = useRef<HTMLDivElement>(null)
  const [state] = useState({ t: visible ? 1 : 0 })
  const [present, setPresent] = useState(visible)
  const draw = () => {
    const look = collapseAt(state.t, flex)
    if (!host.current || !look) return
    host.current.style.flexGrow = `${look.flex}`
    host.current.style.opacity = `${look.opacity}`
  }
  useLayoutEffect(draw)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves when its visibility changes, from where it stands
  useEffect(() => {
    const [from, to] = [state.t, visible ? 1 : 0]
    if (from === to) return
    setPresent(true)
    return tween(
      durationMs * Math.abs(to - from),
      (share) => {
        state.t = lerp(from, to, share)
        draw()
      },
      () => setPresent(visible),
    )
  }, [visible])
  if (!present) return null
  return (
    <div ref={host} style={{ display: 'grid', flex: `${flex} 1 0`, minWidth: 0, minHeight: 0, overflow: 'clip' }}>
      {children}
    </div>
  )
}
