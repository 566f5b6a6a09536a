import { type CSSProperties, Fragment, type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { useScreenMetrics } from '@/app/screen'
import { lerp } from '@/gui_widgets/animated/curves'
import { clamp } from '@/platform/numbers'
import type { Insets } from '@/remote_ui/widgets/arguments'
import { scrollTargets } from '@/remote_ui/widgets/scrollTargets'
import styles from '@/remote_ui/widgets/views/lists.module.css'

export type ClipBehavior = 'none' | 'hardEdge' | 'antiAlias' | 'antiAliasWithSaveLayer'

export interface ScrollSettings {
  scrollDirection: 'horizontal' | 'vertical'
  physics: string | undefined
  /** As long as its content: what surrounds it scrolls. */
  shrinkWrap: boolean
  padding: Insets | undefined
  clipBehavior: ClipBehavior
}

const knownPhysics = new Set(['never', 'clamping', 'bouncing', 'always'])

function scrollStyle({ scrollDirection, physics, shrinkWrap, padding, clipBehavior }: ScrollSettings): CSSProperties {
  if (physics !== undefined && !knownPhysics.has(physics))
    logWarning(`rfw scroll bricks have no physics "${physics}"; using the platform default`)
  const horizontal = scrollDirection === 'horizontal'
  const still = physics === 'never' || (shrinkWrap && !horizontal && physics === undefined)
  const along = still ? (clipBehavior === 'none' ? 'visible' : 'clip') : 'auto'
  return {
    ...padding,
    overflowX: horizontal ? along : still ? along : 'hidden',
    overflowY: horizontal ? (still ? along : 'hidden') : along,
    overscrollBehavior: physics === 'clamping' ? 'none' : undefined,
  }
}

/** A list that does not scroll by itself has all its items at once. */
const isWhole = ({ physics, shrinkWrap }: Pick<ScrollSettings, 'physics' | 'shrinkWrap'>): boolean =>
  shrinkWrap || physics === 'never'

/** How many items begin a list, and how many follow at once when a person comes near the last. */
const batch = 12

/**
 * The first items of a list that scrolls by itself, and more whenever the last one is less than `ahead` pixels away. `end`
 * stands behind the last one.
 */
function useItemsAhead<T>(items: readonly T[], isWhole: boolean, ahead = 250): { items: readonly T[]; end: ReactNode } {
  const [count, setCount] = useState(batch)
  const mark = useRef<HTMLSpanElement>(null)
  const isCut = !isWhole && count < items.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks again after each batch, which may not reach far enough
  useEffect(() => {
    if (!isCut) return
    const grow = ([entry]: IntersectionObserverEntry[]) => entry!.isIntersecting && setCount((known) => known + batch)
    const root = mark.current!.closest('[data-scrolls]')
    const observer = new IntersectionObserver(grow, { root, rootMargin: `${ahead}px` })
    observer.observe(mark.current!)
    return () => observer.disconnect()
  }, [isCut, count, ahead])
  return isCut ? { items: items.slice(0, count), end: <span ref={mark} /> } : { items, end: null }
}

interface ListProps extends ScrollSettings {
  children: ReactElement[]
  /** How far beyond what shows items are built, in pixels. */
  cacheExtent: number | undefined
  /** Stands between neighbours. */
  separator?: ReactNode
}

/** Items one after another. */
export function List({ children, separator, cacheExtent, ...settings }: ListProps) {
  const { items, end } = useItemsAhead(children, isWhole(settings), cacheExtent)
  return (
    <div
      className={`${styles.list} ${styles[settings.scrollDirection]} ${settings.shrinkWrap ? '' : styles.fills}`}
      style={scrollStyle(settings)}
      data-scrolls
    >
      {items.map((item, index) => (
        <Fragment key={item.key}>
          {index > 0 && separator}
          {item}
        </Fragment>
      ))}
      {end}
    </div>
  )
}

interface GridProps extends Omit<ScrollSettings, 'scrollDirection' | 'clipBehavior'> {
  children: ReactElement[]
  columns: number
  spacing: number
  runSpacing: number | undefined
  childAspectRatio: number
  masonry: boolean
  cacheExtent: number | undefined
}

/** Cells of one shape in columns, or with `masonry` items that keep their own heights. */
export function Grid(props: GridProps) {
  const { children, spacing, runSpacing = spacing, childAspectRatio, masonry } = props
  const { items, end } = useItemsAhead(children, isWhole(props), props.cacheExtent)
  const columns = Math.max(props.columns, 1)
  const style = {
    ...scrollStyle({ ...props, scrollDirection: 'vertical', clipBehavior: 'hardEdge' }),
    '--columns': columns,
    '--across': `${spacing}px`,
    '--down': `${runSpacing}px`,
    '--aspect': childAspectRatio,
  } as CSSProperties
  const className = `${masonry ? styles.masonry : styles.grid} ${props.shrinkWrap ? '' : styles.fills}`
  if (!masonry)
    return (
      <div className={className} style={style} data-scrolls>
        {items.map((item) => (
          <div key={item.key} className={styles.cell}>
            {item}
          </div>
        ))}
        {end}
      </div>
    )
  // Dealt out in turn: the reading order stays row by row, whatever the heights are.
  return (
    <div className={className} style={style} data-scrolls>
      {Array.from({ length: columns }, (_, column) => (
        <div key={column} className={styles.masonryColumn}>
          {items.filter((_, index) => index % columns === column)}
          {column === 0 && end}
        </div>
      ))}
    </div>
  )
}

export const ScrollView = ({ child, ...settings }: Omit<ScrollSettings, 'shrinkWrap'> & { child: ReactNode }) => (
  <div
    className={`${styles.scrollView} ${styles[settings.scrollDirection]} ${styles.fills}`}
    style={scrollStyle({ ...settings, shrinkWrap: false })}
  >
    {child}
  </div>
)

/** A place that an event of the page can bring into view. */
export function ScrollTarget({ id, child }: { id: string; child: ReactNode }) {
  const host = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const targets = scrollTargets()
    const element = host.current!
    targets.set(id, element)
    return () => {
      if (targets.get(id) === element) targets.delete(id)
    }
  }, [id])
  return (
    <div ref={host} className={styles.target}>
      {child}
    </div>
  )
}

interface LerpPaddingProps {
  min: number
  max: number | undefined
  fromWidth: number
  toWidth: number | undefined
  child: ReactNode
}

/** How far the screen has grown from one width to the other. */
export const widthShare = (width: number, from: number, to: number): number =>
  from < to ? clamp((width - from) / (to - from)) : width >= to ? 1 : 0

/** Side margins that grow with the screen. */
export function LerpPadding({ min, max = min, fromWidth, toWidth = fromWidth, child }: LerpPaddingProps) {
  const { width } = useScreenMetrics()
  return (
    <div className={styles.target} style={{ paddingInline: lerp(min, max, widthShare(width, fromWidth, toWidth)) }}>
      {child}
    </div>
  )
}
