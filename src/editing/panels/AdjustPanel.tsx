import { useState } from 'react'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { useTexts } from '@/l10n/useTexts'

export interface Adjustment<K extends string> extends Omit<IconOption<K>, 'changed'> {
  readonly min?: number
  readonly max?: number
  readonly gradient?: string
  /** The tab that it stands under; all options of a tool have one, or none. */
  readonly group?: string
}

export type Adjustments<K extends string> = { readonly [key in K]?: number }

interface AdjustPanelProps<K extends string> {
  options: readonly Adjustment<K>[]
  /** Which slider shows first; none until one is chosen. */
  initial?: K
  /** Those that are left out are 0. */
  values: Adjustments<K>
  /** Called at every move with all values; those that are 0 are left out. */
  onChange: (values: Adjustments<K>) => void
}

/** Several values of one tool: a button for each, and the slider of the chosen one. */
export function AdjustPanel<K extends string>({ options, initial, values, onChange }: AdjustPanelProps<K>) {
  const { areas } = useTexts('editor')
  const [selected, setSelected] = useState<K | null>(initial ?? null)
  const option = options.find(({ key }) => key === selected)
  const groups = [...new Set(options.flatMap(({ group }) => group ?? []))]
  const [open, setOpen] = useState(option?.group ?? groups[0])
  const offered = options.filter(({ group }) => group === open)
  const set = (key: K, value: number) => {
    const { [key]: _old, ...others } = values as Record<K, number>
    onChange((value === 0 ? others : { ...others, [key]: value }) as Adjustments<K>)
  }
  return (
    <div className={styles.panel}>
      {option && (
        <OptionSlider
          key={option.key}
          label={option.label}
          min={option.min}
          max={option.max}
          gradient={option.gradient}
          value={values[option.key] ?? 0}
          onChange={(value) => set(option.key, value)}
        />
      )}
      <OptionIconStrip
        options={offered.map((one) => ({ ...one, changed: values[one.key] !== undefined }))}
        selected={selected}
        onSelect={(key) => setSelected(key === selected ? null : key)}
      />
      {groups.length > 1 && (
        <Choices role="tablist" className={styles.sections} aria-label={areas}>
          {groups.map((group) => (
            <Chip
              key={group}
              role="tab"
              selected={group === open}
              onClick={() => {
                setOpen(group)
                setSelected(options.find((one) => one.group === group)!.key)
              }}
            >
              {group}
            </Chip>
          ))}
        </Choices>
      )}
    </div>
  )
}
