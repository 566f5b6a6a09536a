import { createContext, type ReactNode, type RefObject, useContext, useLayoutEffect, useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/animated/Shimmer.module.css'

const areaContext = createContext<RefObject<HTMLDivElement | null> | null>(null)

interface ShimmerAreaProps {
  /** A CSS gradient from left to right, as wide as the area. */
  gradient?: string
  children: ReactNode
}

/** One sweep of light for everything that is loading inside it. */
export function ShimmerArea({
  gradient = 'linear-gradient(100deg, transparent 30%, color-mix(in srgb, var(--ink) 12%, transparent) 50%, transparent 70%)',
  children,
}: ShimmerAreaProps) {
  const host = useRef<HTMLDivElement>(null)
  useClock(host, { durationMs: 1000, repeat: true, restAt: 0.5 }, (t) =>
    host.current!.style.setProperty('--sheen', `${-1 + 3 * t}`),
  )
  return (
    <areaContext.Provider value={host}>
      <div ref={host} className={styles.area} style={{ '--gradient': gradient } as React.CSSProperties}>
        {children}
      </div>
    </areaContext.Provider>
  )
}

/** The shape of something that loads, with its part of the area's sweep over it. Outside an area it shows nothing. */
export function ShimmerLoading({ radius = 12, children }: { radius?: number; children: ReactNode }) {
  const area = useContext(areaContext)
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!area?.current || !host.current) return
    const [around, own] = [area.current, host.current]
    const place = () => {
      const [outer, inner] = [around.getBoundingClientRect(), own.getBoundingClientRect()]
      own.style.setProperty('--area', `${outer.width}px`)
      own.style.setProperty('--offset', `${outer.left - inner.left}px`)
    }
    const observer = new ResizeObserver(place)
    observer.observe(around)
    observer.observe(own)
    place()
    return () => observer.disconnect()
  }, [area])
  if (!area) return null
  return (
    <div ref={host} className={styles.loading} style={{ borderRadius: radius }}>
      {children}
      <span className={styles.sheen} aria-hidden />
    </div>
  )
}
