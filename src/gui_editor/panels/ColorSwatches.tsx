import { useEffect, useRef } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import styles from '@/gui_editor/panels/ColorSwatches.module.css'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/** White, the colours around the circle, and grey. */
export const swatchColors = [
  ...['#ffffff', '#f44336', '#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688'],
  ...['#4caf50', '#8bc34a', '#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#9e9e9e'],
] as const

/** In the order of their names. */
const namedColors: readonly string[] = [...swatchColors, '#607d8b', '#000000']

interface ColorSwatchesProps {
  colors?: readonly string[]
  selected: string | null
  /** Called at every tap, also on the selected one. */
  onSelect: (color: string) => void
}

/** A row of colours to pick from. */
export function ColorSwatches({ colors = swatchColors, selected, onSelect }: ColorSwatchesProps) {
  const { color: label } = useTexts('common')
  const names = useTexts('editor').swatchNames.split('\n\n')
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    logScreenView('sm_colors')
    row.current?.querySelector('[aria-checked=true]')?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [])
  return (
    <div ref={row}>
      <Choices role="radiogroup" aria-label={label} className={styles.row}>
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
            {color === selected && (
              <AppIcon icon="done" size={16} color={color === '#ffffff' ? '#000' : '#fff'} label="" />
            )}
          </button>
        ))}
      </Choices>
    </div>
  )
}
