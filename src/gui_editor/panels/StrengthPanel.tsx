/*
 * Lets one slider set how strongly a single edit works, from the photo as it is up to the full
 * edit.
 */
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { useTried } from '@/editing/toolSession'
import type { Edit } from '@/gui_editor/session/edits'
import { useSession } from '@/gui_editor/session/useSession'

interface StrengthPanelProps {
  label: string
  /** Gets the strength from 0 to 1. */
  edit: (strength: number) => Edit
}

/** One slider from nothing to all. */
export function StrengthPanel({ label, edit }: StrengthPanelProps) {
  const session = useSession()
  const [value, setValue] = useTried(session, 0)
  const change = (next: number) => {
    setValue(next)
    // At 0 the preview is taken away rather than run with no strength. Any other value is divided:
    // 50 asks for `edit(0.5)`.
    session.preview(next > 0 ? edit(next / 100) : null)
  }
  return (
    <div className={styles.panel}>
      <OptionSlider label={label} value={value} onChange={change} />
    </div>
  )
}
