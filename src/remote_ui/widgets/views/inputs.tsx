/*
 * Draws the controls through which a person answers a layout: a checkbox, a star rating, a list of
 * choices and a tappable row. The checkbox and the rating hold their value through useChoice, so a
 * tap shows at once and the layout is told in the same step. The list holds its choice itself and
 * reports it only after a pause. The row holds nothing and passes its tap on.
 */
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { fontWeight } from '@/gui_widgets/animated/fontWeight'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { rem } from '@/gui_widgets/theme/textStyles'
import { activeLanguage } from '@/l10n/languages'
import { useValue } from '@/platform/notifier'
import type { TextLook } from '@/remote_ui/widgets/textLook'
import styles from '@/remote_ui/widgets/views/inputs.module.css'

/** The layout's value until a person chooses; every change of the layout's value wins again. */
function useChoice<T>(given: T): [T, (choice: T) => void] {
  // The choice is stored with the layout's value it was made against. With 3 given and 5 tapped
  // the state is { given: 3, value: 5 } and 5 shows; renders that still give 3 keep it, and a new
  // 4 replaces it with 4.
  const [choice, setChoice] = useState({ given, value: given })
  // Setting state while rendering makes React render again at once, before children see the old
  // value. It ends because given then matches. The comparison is by identity, so an object made
  // anew for each render would discard the choice each time.
  if (choice.given !== given) setChoice({ given, value: given })
  return [choice.given === given ? choice.value : given, (value) => setChoice({ given, value })]
}

interface CheckboxProps {
  value: boolean
  label: string
  look: TextLook
  activeColor: string
  checkColor: string
  borderColor: string
  boxSize: number
  radius: number
  gap: number
  /**
   * Gets the new state, not the old one. Without it the box still toggles on screen.
   */
  onChanged: ((value: boolean) => void) | undefined
}

export function Checkbox(props: CheckboxProps) {
  const [checked, setChecked] = useChoice(props.value)
  const toggle = () => {
    setChecked(!checked)
    props.onChanged?.(!checked)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: the whole row is the box and its label
    <button
      type="button"
      role="checkbox"
      aria-checked={checked}
      className={styles.checkbox}
      style={{ gap: props.gap }}
      onClick={toggle}
    >
      <span
        className={styles.box}
        style={{
          width: props.boxSize,
          height: props.boxSize,
          borderRadius: props.radius,
          borderColor: checked ? props.activeColor : props.borderColor,
          background: checked ? props.activeColor : 'transparent',
          color: props.checkColor,
        }}
      >
        {checked && (
          <svg
            viewBox="0 0 24 24"
            width={props.boxSize * 0.75}
            fill="none"
            stroke="currentColor"
            strokeWidth={3}
            strokeLinecap="round"
            strokeLinejoin="round"
            aria-hidden
          >
            <path d="m5 12.5 4.5 4.5L19 7.5" />
          </svg>
        )}
      </span>
      {props.label && (
        <span className={props.look.className} style={props.look.style}>
          {props.label}
        </span>
      )}
    </button>
  )
}

interface StarRatingProps {
  /**
   * A negative count draws no stars instead of making Array.from throw.
   */
  count: number
  /**
   * May have a fraction, but stars light up whole: 3.5 lights three.
   */
  value: number
  size: number
  spacing: number
  activeColor: string
  inactiveColor: string
  icon: SvgAssetRef
  emptyIcon: SvgAssetRef
  /**
   * The first label belongs to star 1. A star without a label is read out as its number, written
   * in the active language.
   */
  labels: readonly string[]
  onRate: ((value: number) => void) | undefined
}

export function StarRating(props: StarRatingProps) {
  const [rating, setRating] = useChoice(props.value)
  const language = useValue(activeLanguage)
  return (
    <span className={styles.stars} style={{ gap: props.spacing }}>
      {Array.from({ length: Math.max(props.count, 0) }, (_, index) => {
        const star = index + 1
        // Also decides the icon's key below: going from 3 to 4 changes the key of stars 1 to 4,
        // from "3" or "false" to "4", while star 5 keeps "false" and stays still.
        const lit = rating >= star
        return (
          <button
            key={star}
            type="button"
            aria-pressed={lit}
            aria-label={props.labels[index] ?? new Intl.NumberFormat(language).format(star)}
            className={styles.star}
            onClick={() => {
              // Tapping the star that is already the rating does not clear it, and the event still
              // runs.
              setRating(star)
              props.onRate?.(star)
            }}
          >
            <AppIcon
              // A new key plays the star's little jump again.
              key={`${lit && rating}`}
              className={lit ? styles.lit : undefined}
              icon={lit ? props.icon : props.emptyIcon}
              size={props.size}
              color={lit ? props.activeColor : props.inactiveColor}
              label=""
            />
          </button>
        )
      })}
    </span>
  )
}

interface SelectListProps {
  /**
   * The order matters, since a choice is reported as its index.
   */
  items: readonly { emoji: string; label: string }[]
  onSelect: ((index: number) => void) | undefined
  height: number
  radius: number
  gap: number
  background: string
  /**
   * Without it the chosen option keeps the plain background and stands out by its border and glow.
   */
  armedBackground: string | undefined
  borderColor: string | undefined
  accent: string
  glowColor: string | undefined
  emojiSize: number
  labelSize: number
  labelWeight: number
  labelColor: string
  /** Between the tap and the event, so that the choice is seen. */
  beatMs: number
}

/**
 * The first tap wins: later taps keep the index already chosen, and nothing here sets it back to
 * null, so another choice needs a fresh mount.
 */
export function SelectList(props: SelectListProps) {
  const [chosen, setChosen] = useState<number | null>(null)
  const latest = useLatest(props)
  useEffect(() => {
    // Compared with null because 0 is a real choice, the first option.
    if (chosen === null) return
    // The pause is read when the timer starts, the handler when it fires. Going through the ref
    // lets a new handler arrive meanwhile without restarting the pause.
    const timer = setTimeout(() => latest.current.onSelect?.(chosen), latest.current.beatMs)
    // If the list goes away during the pause, the choice is never reported.
    return () => clearTimeout(timer)
  }, [chosen, latest])
  const glow = props.glowColor ?? `color-mix(in srgb, ${props.accent} 55%, transparent)`
  return (
    <div className={styles.list} style={{ gap: props.gap }}>
      {props.items.map((item, index) => {
        const armed = index === chosen
        return (
          <button
            key={index}
            type="button"
            aria-pressed={armed}
            className={styles.option}
            style={{
              height: props.height,
              borderRadius: props.radius,
              background: (armed && props.armedBackground) || props.background,
              borderColor: armed ? props.accent : (props.borderColor ?? 'transparent'),
              boxShadow: `0 0 22px -4px ${armed ? glow : 'transparent'}`,
            }}
            onClick={() => setChosen((already) => already ?? index)}
          >
            <span style={{ fontSize: rem(props.emojiSize) }} aria-hidden>
              {item.emoji}
            </span>
            <span
              className={styles.label}
              style={{
                fontSize: rem(props.labelSize),
                fontWeight: fontWeight(props.labelWeight),
                color: props.labelColor,
              }}
            >
              {item.label}
            </span>
          </button>
        )
      })}
    </div>
  )
}

interface SelectRowProps {
  child: ReactNode
  onTap: (() => void) | undefined
  height: number
  radius: number
  background: string
  borderColor: string | undefined
}

/**
 * Shares its class with the options of SelectList, so a change to that style reaches both. Without
 * onTap it is disabled.
 */
export const SelectRow = ({ child, onTap, height, radius, background, borderColor }: SelectRowProps) => (
  <button
    type="button"
    disabled={!onTap}
    className={styles.option}
    style={{ height, borderRadius: radius, background, borderColor: borderColor ?? 'transparent' } as CSSProperties}
    onClick={onTap}
  >
    {child}
  </button>
)
