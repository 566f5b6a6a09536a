/*
 * Draws buttons, surfaces and glow shapes, and places children in a stack, all from finished
 * props. Nothing here keeps state: each render turns the props into inline styles on top of the
 * classes of the style sheet. An undefined prop mostly leaves its property unset, so that the
 * style sheet decides. Gradients are drawn by a GradientLayer placed before the content, inside
 * the element whose content they lie behind.
 */
import type { ReactNode } from 'react'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import type { Alignment, Insets } from '@/remote_ui/widgets/arguments'
import type { TextLook } from '@/remote_ui/widgets/textLook'
import { GradientLayer } from '@/remote_ui/widgets/views/boxes'
import styles from '@/remote_ui/widgets/views/buttons.module.css'

interface ButtonProps {
  label: string
  /**
   * Without it the button is disabled, not merely silent.
   */
  onTap: (() => void) | undefined
  variant: 'raised' | 'text' | 'outlined'
  /** Colours the label and the icon. */
  foreground: string | undefined
  /** Colours the whole button's content too. */
  styleForeground: boolean
  background: string | undefined
  /** Laid over the button while it is pressed or hovered. */
  overlay: string | undefined
  look: TextLook
  fit: 'clip' | 'fit' | 'slide' | undefined
  maxLines: number | undefined
  alignment: Alignment | undefined
  radius: number | undefined
  borderColor: string | undefined
  borderWidth: number
  minHeight: number | undefined
  padding: Insets | undefined
  /**
   * Counts only for the raised variant. 4 gives a shadow 4px down with a 12px blur, 0 or less
   * removes the shadow, and undefined leaves it to the style sheet.
   */
  elevation: number | undefined
  icon: { asset: SvgAssetRef; label: string } | undefined
  iconSize: number
  expanded: boolean
  height: number | undefined
}

const sides = { '-1': 'flex-start', '0': 'center', '1': 'flex-end' } as const
/**
 * Only the sign counts, as a flex container has no places between: 0.3 ends up at flex-end just
 * like 1, and -0.3 at flex-start.
 */
const sideOf = (share: number) => sides[`${Math.sign(share)}` as keyof typeof sides]

/**
 * An empty label draws no span, which leaves a button with just its icon. A label with a fit mode
 * goes through KitText in that mode; with only a line limit it goes through KitText without a
 * mode; with neither it is plain text.
 */
export function Button(props: ButtonProps) {
  const { variant, label, look, fit, maxLines, icon, alignment, elevation } = props
  // The foreground wins over the look's own colour, and the spread before it keeps the rest of the
  // look.
  const style = { ...look.style, color: props.foreground ?? look.style.color }
  return (
    <button
      type="button"
      disabled={!props.onTap}
      className={`${styles.button} ${styles[variant]}`}
      style={
        {
          '--overlay': props.overlay,
          color: props.styleForeground ? props.foreground : undefined,
          background: props.background,
          borderRadius: props.radius,
          border: props.borderColor && `${props.borderWidth}px solid ${props.borderColor}`,
          minHeight: props.minHeight,
          ...props.padding,
          boxShadow:
            variant === 'raised' && elevation !== undefined
              ? elevation > 0
                ? `0 ${elevation}px ${elevation * 3}px rgb(0 0 0 / 24%)`
                : 'none'
              : undefined,
          justifyContent: alignment && sideOf(alignment.x),
          alignItems: alignment && sideOf(alignment.y),
          width: props.expanded ? '100%' : undefined,
          height: props.height,
        } as React.CSSProperties
      }
      onClick={props.onTap}
    >
      {icon && <AppIcon icon={icon.asset} size={props.iconSize} color={props.foreground} label={icon.label} />}
      {label && (
        <span className={`${look.className} ${styles.label}`} style={style}>
          {fit ? (
            <KitText mode={fit} maxLines={maxLines} align="center">
              {label}
            </KitText>
          ) : maxLines === undefined ? (
            label
          ) : (
            <KitText maxLines={maxLines} align="center">
              {label}
            </KitText>
          )}
        </span>
      )}
    </button>
  )
}

interface PillProps {
  background: string
  /**
   * A colour only; the width and style of the line are not set here.
   */
  border: string
  radius: number
  child: ReactNode
}
export const Pill = ({ background, border, radius, child }: PillProps) => (
  <div className={styles.pill} style={{ background, borderColor: border, borderRadius: radius }}>
    {child}
  </div>
)

export const Surface = ({ color, child }: { color: string; child: ReactNode }) => (
  <div className={styles.surface} style={{ background: color }}>
    {child}
  </div>
)

interface RadialGlowProps {
  gradient: string | undefined
  radius: number | undefined
  child: ReactNode
}
export const RadialGlow = ({ gradient, radius, child }: RadialGlowProps) => (
  <div className={styles.glow} style={{ borderRadius: radius }}>
    {gradient && <GradientLayer gradient={gradient} />}
    {child}
  </div>
)

interface BlurProps {
  width: number
  /**
   * Also the height of the frame. A CSS filter does not change layout, so the blur spreads past
   * the frame without pushing its neighbours.
   */
  height: number
  sigma: number
  color: string
  radius: number | undefined
  /**
   * Asked only when radius is undefined: "rect" keeps square corners, and everything else becomes
   * an ellipse. A radius of 0 still counts as given.
   */
  shape: string | undefined
  /** May be larger than the room that its parent offers. */
  overflow: boolean
}
/** A soft glow shape that takes no taps. */
export const Blur = ({ width, height, sigma, color, radius, shape, overflow }: BlurProps) => (
  <div className={styles.blurFrame} style={{ height }} aria-hidden>
    <span
      style={{
        flex: 'none',
        width,
        height,
        maxWidth: overflow ? undefined : '100%',
        background: color,
        borderRadius: radius ?? (shape === 'rect' ? undefined : '50%'),
        filter: sigma > 0 ? `blur(${sigma}px)` : undefined,
      }}
    />
  </div>
)

/**
 * Top is worked out apart from the other sides: top 12, safeTop 40 and safeTopFactor 0.5 give 12 +
 * 40 * 0.5 = 32px. Without safeTop the page's --safe-top variable stands in, or 0px if that is
 * unset. Without top the inset is not applied at all.
 */
interface PositionedProps {
  top: number | undefined
  left: number | undefined
  right: number | undefined
  bottom: number | undefined
  width: number | undefined
  height: number | undefined
  safeTopFactor: number
  safeTop: number | undefined
  child: ReactNode
}
/** Places its child in a stack. */
export const Positioned = ({ top, safeTopFactor, safeTop, child, ...place }: PositionedProps) => (
  <div
    className={styles.positioned}
    style={{
      ...place,
      top:
        top === undefined
          ? undefined
          : `calc(${top}px + ${safeTop === undefined ? 'var(--safe-top, 0px)' : `${safeTop}px`} * ${safeTopFactor})`,
    }}
  >
    {child}
  </div>
)
