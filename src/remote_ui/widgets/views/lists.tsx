import { type CSSProperties, Fragment, type ReactElement, type ReactNode, useEffect, useRef } from 'react'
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

interface ListProps extends ScrollSettings {
  children: ReactElement[]
  /** Stands between neighbours. */
  separator?: ReactNode
}

/** Items one after another. The browser draws only those that are near the visible part. */
export const List = ({ children, separator, ...settings }: ListProps) => (
  <div
    className={`${styles.list} ${styles[settings.scrollDirection]} ${settings.shrinkWrap ? '' : styles.fills}`}
    style={scrollStyle(settings)}
  >
    {children.map((item, index) => (
      <Fragment key={item.key}>
        {index > 0 && separator}
        {item}
      </Fragment>
    ))}
  </div>
)

interface GridProps extends Omit<ScrollSettings, 'scrollDirection' | 'clipBehavior'> {
  children: ReactElement[]
  columns: number
  spacing: number
  runSpacing: number | undefined
  childAspectRatio: number
  masonry: boolean
}

/** Cells of one shape in columns, or with `masonry` items that keep their own heights. */
export function Grid(props: GridProps) {
  const { children, spacing, runSpacing = spacing, childAspectRatio, masonry } = props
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
      <div className={className} style={style}>
        {children.map((item) => (
          <div key={item.key} className={styles.cell}>
            {item}
          </div>
        ))}
      </div>
    )
  // Dealt out in turn: the reading order stays row by row, whatever the heights are.
  return (
    <div className={className} style={style}>
      {Array.from({ length: columns }, (_, column) => (
        <div key={column} className={styles.masonryColumn}>
          {children.filter((_, index) => index % columns === column)}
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
