import type { CSSProperties, ReactElement, ReactNode } from 'react'
import type { Alignment, Insets } from '@/remote_ui/widgets/arguments'
import styles from '@/remote_ui/widgets/views/boxes.module.css'

/** A length of a layout: pixels, or "infinity" for all the room there is. */
export type Extent = number | 'infinity' | undefined
export const cssExtent = (extent: Extent): string | undefined =>
  extent === undefined ? undefined : extent === 'infinity' ? '100%' : `${Math.max(extent, 0)}px`

const mainPlaces = {
  start: 'flex-start',
  center: 'center',
  end: 'flex-end',
  spaceBetween: 'space-between',
  spaceAround: 'space-around',
  spaceEvenly: 'space-evenly',
} as const
const crossPlaces = {
  start: 'flex-start',
  center: 'center',
  end: 'flex-end',
  stretch: 'stretch',
  baseline: 'baseline',
} as const
export const mainNames = Object.keys(mainPlaces) as (keyof typeof mainPlaces)[]
export const crossNames = Object.keys(crossPlaces) as (keyof typeof crossPlaces)[]

interface FlexProps {
  children: ReactElement[]
  gap: number
  main: keyof typeof mainPlaces
  cross: keyof typeof crossPlaces
  wrap: boolean
}

const flexStyle = ({ gap, main, cross, wrap }: FlexProps): CSSProperties => ({
  gap,
  justifyContent: mainPlaces[main],
  alignItems: crossPlaces[cross],
  flexWrap: wrap ? 'wrap' : undefined,
})

export const Row = (props: FlexProps) => (
  <div className={styles.row} style={flexStyle(props)}>
    {props.children}
  </div>
)
export const Column = (props: FlexProps) => (
  <div className={styles.column} style={flexStyle(props)}>
    {props.children}
  </div>
)

/** The place of a child as shares of the free room before and after it. */
function placeStyle({ x, y, fromStart }: Alignment): CSSProperties {
  const mirrored = !fromStart && document.documentElement.dir === 'rtl'
  const [before, after] = mirrored ? [1 - x, 1 + x] : [1 + x, 1 - x]
  return {
    gridTemplateColumns: `minmax(0, ${before}fr) fit-content(100%) minmax(0, ${after}fr)`,
    gridTemplateRows: `minmax(0, ${1 + y}fr) fit-content(100%) minmax(0, ${1 - y}fr)`,
  }
}

/** Takes all the room there is and puts its child at one place of it. */
export const Align = ({ alignment, child }: { alignment: Alignment; child: ReactNode }) => (
  <div className={styles.place} style={placeStyle(alignment)}>
    <div style={{ gridArea: '2 / 2', minWidth: 0 }}>{child}</div>
  </div>
)

export const Center = ({ child }: { child: ReactNode }) => (
  <div className={styles.place} style={{ placeItems: 'center' }}>
    {child}
  </div>
)

interface StackProps {
  children: ReactElement[]
  /** Layers are as large as the stack; otherwise each keeps its own size at the start. */
  expand: boolean
  clip: boolean
}
export const Stack = ({ children, expand, clip }: StackProps) => (
  <div
    className={styles.stack}
    style={{ placeItems: expand ? 'stretch' : 'start', overflow: clip ? 'clip' : undefined, isolation: 'isolate' }}
  >
    {children}
  </div>
)

interface ExpandedProps {
  flex: number
  /** Below this width, in sizes of the text, it takes a line of its own in a row that wraps. */
  least: number
  child: ReactNode
}
export const Expanded = ({ flex, least, child }: ExpandedProps) => (
  <div className={styles.fill} style={{ flex: `${flex} 1 ${least ? `${least}rem` : 0}` }}>
    {child}
  </div>
)

export const Padding = ({ padding, child }: { padding: Insets | undefined; child: ReactNode }) => (
  <div className={styles.fill} style={padding}>
    {child}
  </div>
)

interface SizedBoxProps {
  width: Extent
  height: Extent
  minWidth: number | undefined
  maxWidth: number | undefined
  minHeight: number | undefined
  maxHeight: number | undefined
  /** Width divided by height. */
  aspect: number | undefined
  child: ReactNode
}
export const SizedBox = ({ width, height, aspect, child, ...limits }: SizedBoxProps) => (
  <div
    className={styles.fill}
    style={{
      ...limits,
      width: cssExtent(width),
      height: cssExtent(height),
      aspectRatio: aspect,
      flex: typeof width === 'number' || typeof height === 'number' ? 'none' : undefined,
    }}
  >
    {child}
  </div>
)

/** Paints a gradient behind the content of its parent. It is a size container, so that radii can follow the shorter side. */
export const GradientLayer = ({ gradient }: { gradient: string }) => (
  <span className={styles.gradientLayer} aria-hidden>
    <span style={{ background: gradient }} />
  </span>
)

interface DecoratedBoxProps {
  color: string | undefined
  gradient: string | undefined
  radius: number
  borderColor: string | undefined
  borderWidth: number
  shadow: string | undefined
  padding: Insets | undefined
  child: ReactNode
}
export const DecoratedBox = (props: DecoratedBoxProps) => (
  <div
    className={`${styles.fill} ${styles.box}`}
    style={{
      background: props.color,
      borderRadius: props.radius,
      border: props.borderColor && `${props.borderWidth}px solid ${props.borderColor}`,
      boxShadow: props.shadow,
      ...props.padding,
      isolation: props.gradient ? 'isolate' : undefined,
    }}
  >
    {props.gradient && <GradientLayer gradient={props.gradient} />}
    {props.child}
  </div>
)

export const Opacity = ({ opacity, child }: { opacity: number; child: ReactNode }) => (
  <div className={styles.fill} style={{ opacity }}>
    {child}
  </div>
)

export const Clip = ({ radius, child }: { radius: number; child: ReactNode }) => (
  <div className={styles.fill} style={{ overflow: 'clip', borderRadius: radius }}>
    {child}
  </div>
)

const safe = (side: string, on: boolean) => (on ? `var(--safe-${side})` : undefined)
interface SafeAreaProps {
  left: boolean
  top: boolean
  right: boolean
  bottom: boolean
  child: ReactNode
}
/** Keeps its child clear of notches and system bars. */
export const SafeArea = ({ left, top, right, bottom, child }: SafeAreaProps) => (
  <div
    className={styles.fill}
    style={{
      paddingLeft: safe('left', left),
      paddingTop: safe('top', top),
      paddingRight: safe('right', right),
      paddingBottom: safe('bottom', bottom),
    }}
  >
    {child}
  </div>
)

export const Divider = ({ thickness, color }: { thickness: number; color: string | undefined }) => (
  <hr className={styles.divider} style={{ minHeight: thickness, minWidth: thickness, background: color }} />
)
