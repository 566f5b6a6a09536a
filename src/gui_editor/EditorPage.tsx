/*
 * Joins an edit session to the page around it: the session's state decides which tool is open, and
 * that decides the panel, the help and the confirm card. Taps go back to the session through calls
 * that show a busy indicator. Every way onward, be it back, another tool, another project or a
 * change of route, first passes the same check for unpaid work, and goes on only when that answers
 * true. The rest are effects that last as long as the session stays the same.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { isOffered, toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { logScreenView } from '@/app/logging/analytics'
import { type LeaveGuard, navigator } from '@/app/routing/navigator'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { type MenuTool, menuOf, toolsIn } from '@/app/tools'
import { priceList } from '@/credits/prices'
import { ConfirmCard } from '@/editing/bar/ConfirmCard'
import { ToolBar } from '@/editing/bar/ToolBar'
import { helpOn } from '@/editing/bar/ToolHelp'
import type { Way } from '@/editing/bar/ways'
import { showWhole } from '@/editing/canvas/faceZoom'
import { useStage } from '@/editing/canvas/stage'
import { EditingPage } from '@/editing/page/EditingPage'
import { ToolPanelSlot } from '@/editing/page/PanelSlot'
import { dismissTool } from '@/editing/toolSession'
import { changeProject } from '@/generate/chooseProject'
import { askToKeep } from '@/gui_editor/askToKeep'
import { EditorCanvas } from '@/gui_editor/canvas/EditorCanvas'
import { editorJobs } from '@/gui_editor/jobs/EditorJobs'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { hasResult } from '@/gui_editor/session/editState'
import { lookAhead } from '@/gui_editor/session/lookAhead'
import { OpenPhoto } from '@/gui_editor/session/OpenPhoto'
import { photoMenu } from '@/gui_editor/tools/photoMenu'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose, useRoute } from '@/gui_widgets/routeContext'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { historyOf } from '@/projects/DocumentSession'
import { useProjectPage } from '@/projects/projectPage'

interface EditorPageProps {
  session: EditSession
  /** The tool that opens with the page. */
  tool?: JobKind | null
  /** The only tools that it offers; without them all. */
  only?: readonly JobKind[]
}

/** Where a photo is edited: its canvas, the tools, and the panel of the open one. */
export function EditorPage({ session, tool = null, only }: EditorPageProps) {
  const texts = useTexts('common')
  const state = useValue(session.state)
  // The values of these two are not used; they are read so that the page draws again, and works
  // out its menu and prices anew, when they change.
  useValue(remoteConfig().ready)
  useValue(priceList())
  const history = useMemo(() => historyOf(session), [session])
  const menu = menuOf(photoMenu, ({ kind }) => isOffered(kind) && (!only || only.includes(kind)))
  const tools = toolsIn(menu)
  // Null also when the session's tool is not in the menu, for instance because `only` leaves it
  // out. Panel, help and confirm card are then missing although the session has a tool.
  const open = tools.find(({ kind }) => kind === state.tool?.kind) ?? null
  const close = useClose<string>()
  const [way] = useState(() => new ValueNotifier<Way>([]))

  useProjectPage(session)
  useEffect(() => logScreenView('editor'), [])
  useEffect(() => {
    const { madeSmaller } = session
    if (madeSmaller)
      void showMessageBar(textsOf('editor').photoMadeSmaller(madeSmaller), { success: true, maxLines: 6 })
  }, [session])
  useEffect(() => editorJobs(session).follow(), [session])
  const start = useCallback((kind: JobKind) => whileBusy(() => session.begin(kind)), [session])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page's first tool opens once
  useEffect(() => {
    // A first tool that the menu does not offer is passed over without a message, and the page
    // opens with none.
    if (tool && tools.some(({ kind }) => kind === tool)) void start(tool)
  }, [session])
  const isDeleted = useValue(session.project.lost) === 'deleted'
  useEffect(() => {
    // Nobody wants the result any more, which would bring the folder back.
    if (isDeleted) void editorJobs(session).forget()
  }, [isDeleted, session])
  const keepWork = useKeptWork(session)
  // Not before the page has settled: looking at a photo keeps the device busy for a while.
  useEffect(() => {
    let isOpen = true
    // Leaving within the 800 ms clears the timer, so nothing starts. Later the timer has already
    // fired, and the callback is how the running work can learn that the page is gone.
    const timer = setTimeout(() => void lookAhead(session, () => isOpen), 800)
    return () => {
      isOpen = false
      clearTimeout(timer)
    }
  }, [session])

  // A project closes without an answer. Otherwise the page closes with what the export gives, so
  // the export has to finish first.
  const leave = async () => {
    if (!(await keepWork())) return
    if (session.options.isProject) return close()
    close(await whileBusy(() => session.export()))
  }
  // A tap on the open tool ends it, a tap on another starts that one. Both wait for the check, so
  // a person who chooses to stay keeps the tool as it was.
  const tap = async ({ kind }: MenuTool) => {
    if (!(await keepWork())) return
    await (kind === open?.kind ? whileBusy(() => session.end()) : start(kind))
  }

  return (
    <OpenPhoto session={session}>
      <EditingPage
        title={texts.editPhoto}
        history={history}
        onEscape={() => dismissTool(session)}
        storing={session.storing}
        onBack={() => void leave()}
        compare={{
          available: state.history.at > 0 || hasResult(state),
          show: () => void session.compare(true),
          hide: () => void session.compare(false),
        }}
        onInfo={open ? helpOn(open.kind) : undefined}
        onProjects={session.options.isProject ? () => void changeProject('edit', session.folder, keepWork) : undefined}
        media={
          session.options.isProject
            ? { feature: 'edit', prepare: () => session.export(), price: session.dueAtEnd }
            : undefined
        }
        tools={<ToolBar menu={menu} open={open?.kind ?? null} onTool={(tool) => void tap(tool)} way={way} />}
        panel={open && <ToolPanelSlot key={open.kind} tool={open} />}
        confirm={
          open &&
          hasResult(state) && (
            <ConfirmCard
              title={toolNameFor(open.kind)}
              price={session.due > 0 ? String(session.due) : ''}
              working={textsOf('io').workingOnYourPhoto}
              session={session}
            />
          )
        }
      >
        <Photo session={session} />
      </EditingPage>
    </OpenPhoto>
  )
}

function Photo({ session }: { session: EditSession }) {
  const { zoom, setOverlay } = useStage()
  // Only whether there is a tool counts, not which one. The zoom goes back when the cleanup runs,
  // that is when the tool becomes null or the picture leaves the page; a direct change from one
  // tool to another keeps it.
  const isAtWork = useValue(session.state).tool !== null
  // Whoever has finished with a tool sees what became of the whole picture.
  useEffect(() => (isAtWork ? () => showWhole(zoom) : undefined), [isAtWork, zoom])
  return <EditorCanvas session={session} controller={zoom} onOverlay={setOverlay} />
}

const whileBusy = <T,>(work: () => Promise<T>): Promise<T | undefined> =>
  runWithBusyIndicator(work, { label: textsOf('io').workingOnYourPhoto })

/**
 * Whoever goes on keeps what the open tool has made, and is asked first where that costs something. Where it cannot be paid
 * just now the tool stays open, and says why.
 */
function useKeptWork(session: EditSession): LeaveGuard {
  const route = useRoute()
  const keep = useCallback(async () => {
    // Read at the time of the call and not from the last draw, as the guard may ask long after it
    // was set.
    const { tool } = session.state.value
    // What costs nothing is kept while the page closes.
    if (!tool || session.dueAtEnd === 0 || session.project.lost.value) return true
    const isWanted = await askToKeep(toolNameFor(tool.kind), session.dueAtEnd)
    // Only the two buttons give a boolean. Closing the question in another way gives none, and
    // that means staying.
    if (typeof isWanted !== 'boolean') return false
    await whileBusy(() => (isWanted ? session.end() : session.abort()))
    // The amount due is read again after the work. With a price of 3, a result that was paid for
    // or discarded leaves 0 and the way is free; if 3 is still due, the person stays with the
    // tool.
    return session.dueAtEnd === 0
  }, [session])
  // Holds up changes of route with the same question as the page's own buttons. Without a route
  // there is nothing to guard.
  useEffect(() => (route ? navigator().guard(route, keep) : undefined), [route, keep])
  return keep
}
