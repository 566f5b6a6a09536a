/*
 * Switches between six ways of reshaping the picture and shows the panel of the chosen one. That
 * panel reports its current edit here, where it waits until another kind is chosen or a stretched
 * strip is taken hold of; then it is made as a step of its own. For the kinds that bend, people
 * are searched for so that they alone may move, unless the chip turns this off.
 */
import { useState } from 'react'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import styles from '@/editing/panels/panels.module.css'
import type { Edit } from '@/gui_editor/session/edits'
import { useSession } from '@/gui_editor/session/useSession'
import { BandPanel } from '@/gui_editor/tools/geometry/BandPanel'
import { BulgePanel } from '@/gui_editor/tools/geometry/BulgePanel'
import { PeopleApart } from '@/gui_editor/tools/geometry/bending'
import { PushPanel } from '@/gui_editor/tools/geometry/PushPanel'
import { Chip } from '@/gui_widgets/controls/Chip'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

type Kind = 'rows' | 'columns' | 'disc' | 'swell' | 'shrink' | 'push'

/** Gives parts of the picture another shape. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  const [kind, setKind] = useState<Kind | null>(null)
  const { tool } = useValue(session.state)
  const bends = kind !== null && kind !== 'rows' && kind !== 'columns'
  // Held in state so that one instance, with its answers for each step, lasts as long as the
  // panel.
  const [people] = useState(() => new PeopleApart(session))
  // Asked again when the step changes, since the picture is then another one; the strip kinds need
  // no people.
  const found = useLoaded(bends ? () => people.find() : null, [people, bends], { again: tool?.work.at })
  const [onlyPeople, setOnlyPeople] = useState(true)
  const bending = { people: onlyPeople ? people : null, apart: (onlyPeople && found) || null }
  const [pending, setPending] = useState<{ edit: Edit | null }>({ edit: null })

  /** What the last kind has made stays, and can be taken back alone. */
  const settle = async () => {
    const { edit } = pending
    // Cleared before the first await, so that a second call meanwhile cannot make the same edit
    // twice.
    pending.edit = null
    if (!edit || !session.state.value.tool?.previews) return
    // Only where people alone moved does what lies behind them still hold for the next step; after
    // other edits it has to be found anew.
    people.behind = bends && onlyPeople ? (await people.find())?.behind : undefined
    await session.make(edit)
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
  // Changes the holder in place, so noting an edit during a drag renders nothing here.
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
        <BulgePanel key={kind} kind={kind} {...bending} onEdit={note} />
      )}
      {kind === 'push' && <PushPanel {...bending} onEdit={note} />}
      {found && (
        <Chip className={styles.middle} selected={onlyPeople} onClick={() => setOnlyPeople(!onlyPeople)}>
          {texts.onlyPeople}
        </Chip>
      )}
      <OptionIconStrip options={options} selected={kind} onSelect={(next) => void choose(next)} />
    </div>
  )
}
