/*
 * Lays out the collage editor around a session: the canvas in the middle, the tool bar, and one
 * panel. The session holds the selected frame, the page itself only the kind of the open tool. A
 * selected frame takes the panel over from the tool, whose kind is kept, so its panel comes back
 * when the selection ends.
 */
import { useMemo, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { priceList } from '@/credits/prices'
import { ToolBar } from '@/editing/bar/ToolBar'
import { EditingPage } from '@/editing/page/EditingPage'
import { PanelSlot, ToolPanelSlot } from '@/editing/page/PanelSlot'
import { changeProject } from '@/generate/chooseProject'
import { CollageCanvas } from '@/gui_collage/canvas/CollageCanvas'
import { collageMenu } from '@/gui_collage/collageMenu'
import { FrameActionsPanel } from '@/gui_collage/panels/FrameActionsPanel'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import { CollageContext, useChanges } from '@/gui_collage/session/useCollage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { historyOf } from '@/projects/DocumentSession'
import { useProjectPage } from '@/projects/projectPage'

/** Where photos are put together to one picture. */
export function CollagePage({ session }: { session: CollageSession }) {
  const texts = useTexts('common')
  const selected = useValue(session.selected)
  const history = useMemo(() => historyOf(session), [session])
  const [kind, setKind] = useState<JobKind | null>('layout')
  const open = collageMenu.find((tool) => tool.kind === kind)
  // The values of this call and the next go unused: they make the page render again, so that
  // `session.price` and `session.storing` are read afresh.
  useValue(priceList())
  useChanges(session.changes)

  useProjectPage(session)

  const panel =
    selected === null ? (
      open && <ToolPanelSlot key={open.kind} tool={open} />
    ) : (
      <PanelSlot label={texts.edit}>
        <FrameActionsPanel frame={selected} />
      </PanelSlot>
    )
  // A tap on the open tool closes it, but not while a frame is selected: the tool is hidden then,
  // and the tap brings it back.
  const tap = (tapped: JobKind) => {
    session.selected.value = session.swapSource.value = null
    setKind(tapped === kind && selected === null ? null : tapped)
  }
  return (
    <CollageContext value={session}>
      <EditingPage
        title={texts.collage}
        history={history}
        onEscape={() => {
          // Read before it is cleared, as the return value tells whether there was a selection to
          // drop.
          const chosen = session.selected.value !== null
          session.selected.value = session.swapSource.value = null
          return chosen
        }}
        storing={session.storing}
        onProjects={() => void changeProject('collage', session.folder)}
        media={{ feature: 'collage', prepare: () => session.export(), price: session.price }}
        tools={<ToolBar menu={collageMenu} open={selected === null ? kind : null} onTool={(tool) => tap(tool.kind)} />}
        panel={panel}
      >
        <CollageCanvas session={session} />
      </EditingPage>
    </CollageContext>
  )
}
