import { useEffect, useMemo, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { resetToPage } from '@/app/routing/pages'
import { priceList } from '@/credits/prices'
import { chooseProject } from '@/generate/chooseProject'
import { CollageCanvas } from '@/gui_collage/canvas/CollageCanvas'
import { FrameActionsPanel } from '@/gui_collage/panels/FrameActionsPanel'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import { CollageContext, useChanges, useUpright } from '@/gui_collage/session/useCollage'
import { offeredTools, ToolBar } from '@/gui_editor/bar/ToolBar'
import { ToolPanelSlot } from '@/gui_editor/EditorPage'
import styles from '@/gui_editor/EditorPage.module.css'
import { ResultAppBar } from '@/gui_widgets/bars/ResultAppBar'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { historyOf } from '@/projects/DocumentSession'
import { useProjectPage } from '@/projects/projectPage'

/** Where photos are put together to one picture. */
export function CollagePage({ session }: { session: CollageSession }) {
  const texts = useTexts('common')
  const upright = useUpright()
  const selected = useValue(session.selected)
  const histories = useMemo(() => [historyOf(session)], [session])
  const tools = offeredTools(['collage'])
  const [kind, setKind] = useState<JobKind | null>('layout')
  const open = tools.find((tool) => tool.kind === kind)
  useValue(priceList())
  useChanges(session.changes)

  useProjectPage(session)
  useShortcuts(session)

  const panel =
    selected === null ? (
      open && <ToolPanelSlot key={open.kind} tool={open} />
    ) : (
      <section className={styles.panel} aria-label={texts.edit}>
        <FrameActionsPanel frame={selected} />
      </section>
    )
  const tap = (tapped: JobKind) => {
    session.selected.value = session.swapSource.value = null
    setKind(tapped === kind && selected === null ? null : tapped)
  }
  const bar = (
    <ToolBar
      tools={tools}
      open={selected === null ? kind : null}
      upright={upright}
      plain
      onTool={(tool) => tap(tool.kind)}
    />
  )
  return (
    <CollageContext value={session}>
      <div className={`${styles.page} ${upright ? styles.upright : styles.wide}`}>
        <ResultAppBar
          title={upright ? null : texts.collage}
          backIcon="back_arrow"
          histories={histories}
          onProjects={() => void chooseOther(session)}
          media={{ feature: 'collage', prepare: () => session.export(), price: session.price }}
        />
        <div className={styles.body}>
          {!upright && bar}
          <div className={styles.stage}>
            <CollageCanvas session={session} />
          </div>
          {upright ? (
            <div className={styles.bottom}>
              {panel}
              {bar}
            </div>
          ) : (
            panel && <aside className={styles.side}>{panel}</aside>
          )}
        </div>
      </div>
    </CollageContext>
  )
}

/** Another project takes the place of this one. */
async function chooseOther(session: CollageSession): Promise<void> {
  const projectDir = await chooseProject('collage')
  if (projectDir && projectDir !== session.folder) void resetToPage('page_editor_load', { projectDir })
}

/** Undo, redo and escape, as on every desk. */
function useShortcuts(session: CollageSession): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if ((event.target as HTMLElement).matches?.('input:not([type=range]), textarea')) return
      const command = event.ctrlKey || event.metaKey
      const key = event.key.toLowerCase()
      const by = command && key === 'z' ? (event.shiftKey ? 1 : -1) : command && key === 'y' ? 1 : null
      if (by) {
        event.preventDefault()
        session.step(by)
      } else if (key === 'escape') session.selected.value = session.swapSource.value = null
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [session])
}
