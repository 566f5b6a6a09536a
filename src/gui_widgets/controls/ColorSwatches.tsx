import { Fragment, type ReactNode, useState } from 'react'
import { type Argb, cssColor } from '../theme/color'
import styles from './ColorSwatches.module.css'

// biome-ignore format: one look at the whole palette
export const swatchColors: readonly Argb[] = [
  0xffffffff, 0xfff44336, 0xffe91e63, 0xff9c27b0, 0xff673ab7, 0xff3f51b5, 0xff2196f3, 0xff03a9f4, 0xff00bcd4, 0xff009688,
  0xff4caf50, 0xff8bc34a, 0xffcddc39, 0xffffeb3b, 0xffffc107, 0xffff9800, 0xffff5722, 0xff795548, 0xff9e9e9e,
]

type SwatchBuilder = (color: Argb, selected: boolean, pick: () => void) => ReactNode

interface ColorSwatchesProps {
  initial: Argb
  onChange: (color: Argb) => void
  /** Places the swatches; without it they stand in a row that scrolls. */
  layout?: (colors: readonly Argb[], swatchOf: (color: Argb) => ReactNode) => ReactNode
  swatch?: SwatchBuilder
}

const isSameHue = (one: Argb, other: Argb) => ((one ^ other) & 0xffffff) === 0

/** Keeps the colour that was chosen out of a fixed palette. Its alpha does not tell colours apart. */
export function ColorSwatches({ initial, onChange, layout = inRow, swatch = Swatch }: ColorSwatchesProps) {
  const [chosen, setChosen] = useState(initial)
  return layout(swatchColors, (color) => (
    <Fragment key={color}>
      {swatch(color, isSameHue(chosen, color), () => {
        setChosen(color)
        onChange(color)
      })}
    </Fragment>
  ))
}

const inRow: NonNullable<ColorSwatchesProps['layout']> = (colors, swatchOf) => (
  <div className={styles.row}>{colors.map(swatchOf)}</div>
)

const Swatch: SwatchBuilder = (color, selected, pick) => (
  <button
    type="button"
    aria-pressed={selected}
    aria-label={cssColor(color)}
    className={styles.swatch}
    style={{ background: cssColor(color) }}
    onClick={pick}
  />
)
