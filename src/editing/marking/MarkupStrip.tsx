import { OverStage } from '@/editing/canvas/OverPicture'
import { MarksLayer } from '@/editing/marking/MarksLayer'
import type { MarkTool } from '@/editing/marking/marks'
import styles from '@/editing/marking/mask.module.css'
import { markIcons, useMarking, useMarkNames } from '@/editing/marking/useMarking'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

const tools: readonly MarkTool[] = ['touch', 'brush', 'lasso', 'erase']
const cells: readonly MarkTool[] = ['erase', 'brush', 'touch', 'lasso']
/** In pixels of the screen: finer marks are made by looking closely. */
const brush = 44

interface MarkupStripProps {
  /** What marking does here. */
  label: string
  expanded: boolean
  onExpand: () => void
  /** Called after every change with what is marked now; nothing when that is nothing. */
  onChange: (mask: Blob | null) => void
}

/** Marks a part of the picture beside a tool's own panel: a button on the picture that unfolds. The panel folds it again. */
export function MarkupStrip({ label, expanded, onExpand, onChange }: MarkupStripProps) {
  const { reset } = useTexts('common')
  const names = useMarkNames()
  const { marks, changes, isUsable, tool, choose, touch } = useMarking({ tools, open: expanded, onChange })
  const icon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor' })
  return (
    <>
      {expanded && <MarksLayer marks={marks} tool={tool} brush={brush} onTouch={(at) => void touch(at)} />}
      <OverStage>
        <div className={styles.strip} data-expanded={expanded || undefined} role="toolbar" aria-label={label}>
          <IconButton
            icon={icon('touch')}
            label={label}
            className={styles.toggle}
            inert={expanded}
            onClick={onExpand}
          />
          <div className={styles.cells} inert={!expanded}>
            <IconButton icon="refresh" label={reset} disabled={!changes.at} onClick={marks.clear} />
            {cells.map((key) => (
              <IconButton
                key={key}
                icon={icon(markIcons[key])}
                label={names[key]}
                active={key === tool}
                className={styles.cell}
                disabled={!isUsable(key)}
                onClick={() => choose(key)}
              />
            ))}
          </div>
        </div>
      </OverStage>
    </>
  )
}
