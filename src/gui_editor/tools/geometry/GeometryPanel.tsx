import { useState } from 'react'
import { type IconOption, OptionIconStrip } from '@/gui_editor/panels/OptionIconStrip'
import styles from '@/gui_editor/panels/panels.module.css'
import type { Edit } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import { BandPanel } from '@/gui_editor/tools/geometry/BandPanel'
import { BulgePanel } from '@/gui_editor/tools/geometry/BulgePanel'
import { PushPanel } from '@/gui_editor/tools/geometry/PushPanel'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'

type Kind = 'rows' | 'columns' | 'disc' | 'swell' | 'shrink' | 'push'

/** Gives parts of the picture another shape. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  const [kind, setKind] = useState<Kind | null>(null)
  const [pending, setPending] = useState<{ edit: Edit | null }>({ edit: null })

  /** What the last kind has made stays, and can be taken back alone. */
  const settle = async () => {
    const { edit } = pending
    pending.edit = null
    if (edit && session.state.value.tool?.previews) await session.make(edit)
  }
  const choose = (next: Kind) =>
    runWithBusyIndicator(
      async () => {
        await settle()
        setKind(next === kind ? null : next)
        setPending({ edit: null })
      },
      { showAfter: 600 },
    )
  const note = (edit: Edit | null) => {
    pending.edit = edit
  }

  const options: readonly IconOption<Kind>[] = [
    { key: 'rows', label: texts.vertical, icon: 'stretchLinearVer' },
    { key: 'columns', label: texts.horizontal, icon: 'stretchLinearHor' },
    { key: 'disc', label: texts.circular, icon: 'stretchCircular' },
    { key: 'swell', label: texts.swell, icon: 'curveOut' },
    { key: 'shrink', label: texts.shrink, icon: 'curveIn' },
    { key: 'push', label: texts.dragLabel, icon: 'panOmnidirectional' },
  ]
  return (
    <div className={styles.panel}>
      {(kind === 'rows' || kind === 'columns') && <BandPanel key={kind} along={kind} onEdit={note} onSettle={settle} />}
      {(kind === 'disc' || kind === 'swell' || kind === 'shrink') && (
        <BulgePanel key={kind} kind={kind} onEdit={note} />
      )}
      {kind === 'push' && <PushPanel onEdit={note} />}
      <OptionIconStrip options={options} selected={kind} onSelect={(next) => void choose(next)} />
    </div>
  )
}
