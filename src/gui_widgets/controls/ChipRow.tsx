import { Chip } from '@/gui_widgets/controls/Chip'
import styles from '@/gui_widgets/controls/ChipRow.module.css'

interface ChipItem {
  label: string
  selected: boolean
  onTap: () => void
}

interface ChipRowProps {
  items: readonly ChipItem[]
  /** One line that scrolls; without it the chips wrap. */
  scrolling?: boolean
}

/** Small choices side by side. Which of them are selected is the caller's matter. */
export const ChipRow = ({ items, scrolling }: ChipRowProps) => (
  <div className={`${styles.row} ${scrolling ? styles.scrolling : ''}`}>
    {items.map(({ label, selected, onTap }) => (
      <Chip key={label} selected={selected} onClick={onTap}>
        {label}
      </Chip>
    ))}
  </div>
)
