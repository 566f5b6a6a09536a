import { useEffect, useRef } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import styles from '@/editing/panels/ColorSwatches.module.css'
import { useChosenInMiddle } from '@/editing/panels/middle'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { contrastingInk, cssColor } from '@/gui_widgets/theme/color'
import { useTexts } from '@/l10n/useTexts'

/** White, the colours around the circle, and grey. */
export const swatchColors = [
  ...['#ffffff', '#f44336', '#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688'],
  ...['#4caf50', '#8bc34a', '#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#9e9e9e'],
] as const

/** Quiet ones that stand well beside photos. */
export const groundColors: readonly string[] = [
  ...['#ffffff', '#f4efe6', '#d9dde5', '#8e95a5', '#1d2030', '#000000', '#f9c6d0', '#ef6f6c'],
  ...['#f7a84a', '#ffe08a', '#a8d8a0', '#3f9b84', '#8fc7f0', '#3b6bff', '#b79cf0', '#6a3d8f'],
]

/** In the order of their names. */
const namedColors: readonly string[] = [...swatchColors, '#607d8b', '#000000', ...groundColors]

interface ColorSwatchesProps {
  /** What gets the colour, where a panel has several rows. */
  label?: string
  colors?: readonly string[]
  selected: string | null
  /** Called at every tap, also on the selected one. */
  onSelect: (color: string) => void
  /** Offers every other colour as well; called while a person looks for it. */
  onMix?: (color: string) => void
}

/** A row of colours to pick from. */
export function ColorSwatches({ label, colors = swatchColors, selected, onSelect, onMix }: ColorSwatchesProps) {
  const { color: anyColor } = useTexts('common')
  const { swatchNames, groundNames } = useTexts('editor')
  const names = [swatchNames, groundNames].flatMap((list) => list.split('\n\n'))
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => logScreenView('sm_colors'), [])
  useChosenInMiddle(row, selected)
  return (
    <div ref={row} className={styles.row}>
      {onMix && (
        <span className={`${styles.swatch} ${styles.mix}`}>
          <AppIcon icon="plus" size={16} label="" />
          <input
            type="color"
            aria-label={anyColor}
            value={selected ?? '#ffffff'}
            onChange={(event) => onMix(event.currentTarget.value)}
          />
        </span>
      )}
      <Choices role="radiogroup" aria-label={label ?? anyColor} className={styles.choices}>
        {colors.map((color) => (
          // biome-ignore lint/a11y/useSemanticElements: a radio input cannot be tapped a second time
          <button
            key={color}
            type="button"
            role="radio"
            aria-label={names[namedColors.indexOf(color)]}
            aria-checked={color === selected}
            className={styles.swatch}
            style={{ background: color }}
            onClick={() => onSelect(color)}
          >
            {color === selected && <AppIcon icon="done" size={16} color={inkOn(color)} label="" />}
          </button>
        ))}
      </Choices>
    </div>
  )
}

const inkOn = (color: string): string => cssColor(contrastingInk(Number.parseInt(`ff${color.slice(1)}`, 16)))
