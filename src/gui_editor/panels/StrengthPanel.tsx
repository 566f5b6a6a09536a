import { useState } from 'react'
import { OptionSlider } from '@/gui_editor/panels/OptionSlider'
import styles from '@/gui_editor/panels/panels.module.css'
import type { Edit } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import { useValue } from '@/platform/notifier'

interface StrengthPanelProps {
  label: string
  /** Gets the strength from 0 to 1. */
  edit: (strength: number) => Edit
}

/** One slider from nothing to all. */
export function StrengthPanel({ label, edit }: StrengthPanelProps) {
  const session = useSession()
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState(0)
  // An undo takes it back.
  const value = tool?.previews ? chosen : 0
  const change = (next: number) => {
    setChosen(next)
    session.preview(next > 0 ? edit(next / 100) : null)
  }
  return (
    <div className={styles.panel}>
      <OptionSlider label={label} value={value} onChange={change} />
    </div>
  )
}
