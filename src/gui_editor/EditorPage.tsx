import { Suspense, use, useCallback, useEffect, useMemo, useState } from 'react'
import { toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { type LeaveGuard, navigator } from '@/app/routing/navigator'
import { resetToPage } from '@/app/routing/pages'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { remoteConfig } from '@/app/storage/remoteConfig'
import type { Tool, ToolbarGroup } from '@/app/tools'
import { chooseProject } from '@/generate/chooseProject'
import { ConfirmCard } from '@/gui_editor/bar/ConfirmCard'
import { offeredTools, ToolBar } from '@/gui_editor/bar/ToolBar'
import { showToolHelp } from '@/gui_editor/bar/ToolHelp'
import { EditorCanvas } from '@/gui_editor/canvas/EditorCanvas'
import styles from '@/gui_editor/EditorPage.module.css'
import { editorJobs } from '@/gui_editor/jobs/EditorJobs'
import { touchedThings } from '@/gui_editor/mask/touchedThings'
import { type EditSession, historyOf } from '@/gui_editor/session/EditSession'
import { hasResult } from '@/gui_editor/session/editState'
import { EditorContext } from '@/gui_editor/session/useSession'
import { ResultAppBar } from '@/gui_widgets/bars/ResultAppBar'
import { redoResult, type StepHistory, undoResult } from '@/gui_widgets/bars/resultActions'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose, useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { useProjectPage } from '@/projects/projectPage'

const photoGroups: readonly ToolbarGroup[] = ['photoEdit', 'photoAiEdit', 'photoBeauty', 'photoAdjust']

const lowestUpright = 500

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
  const { width, height } = useScreenMetrics()
  // On a phone that lies on its side a panel below the picture would leave no room for it.
  const upright = usePortraitLayout() && !(height < lowestUpright && width > height)
  const state = useValue(session.state)
  const shown = useValue(session.shown)
  useValue(remoteConfig().ready)
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const [zoom] = useState(() => new PanZoomController())
  const [ownHistory, setOwnHistory] = useState<StepHistory | null>(null)
  const histories = useMemo(() => [...(ownHistory ? [ownHistory] : []), historyOf(session)], [session, ownHistory])
  const tools = offeredTools(photoGroups).filter(({ kind }) => !only || only.includes(kind))
  const open = tools.find(({ kind }) => kind === state.tool?.kind) ?? null
  const close = useClose<string>()

  useProjectPage(session)
  useEffect(() => editorJobs(session).follow(), [session])
  const start = useCallback((kind: JobKind) => runWithBusyIndicator(() => session.begin(kind)), [session])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page's first tool opens once
  useEffect(() => {
    if (tool && tools.some(({ kind }) => kind === tool)) void start(tool)
  }, [session])
  const isDeleted = useValue(session.project.lost) === 'deleted'
  useEffect(() => {
    // Nobody wants the result any more, which would bring the folder back.
    if (isDeleted) void editorJobs(session).cancel()
  }, [isDeleted, session])
  useShortcuts(session, histories)
  const keepWork = useKeptWork(session)
  // Not before the page has settled: looking at a photo keeps the device busy for a while.
  useEffect(() => {
    let isOpen = true
    const study = async () => {
      // Whoever opens a face tool finds the faces marked.
      await session.ask((vision) => vision.prepare('faces')).catch(() => {})
      if (isOpen) await touchedThings().study(session)
    }
    const timer = setTimeout(() => void study(), 800)
    return () => {
      isOpen = false
      clearTimeout(timer)
    }
  }, [session])

  const leave = async () => {
    if (!(await keepWork())) return
    if (session.options.isProject) return close()
    close(await runWithBusyIndicator(() => session.export()))
  }
  const tap = ({ kind }: Tool) => void (kind === open?.kind ? runWithBusyIndicator(() => session.end()) : start(kind))

  const panel = open && <ToolPanelSlot key={open.kind} tool={open} />
  const confirm = open && hasResult(state) && (
    <ConfirmCard
      title={toolNameFor(open.kind)}
      price={session.due > 0 ? String(session.due) : ''}
      onCancel={() => void runWithBusyIndicator(() => session.abort())}
      onConfirm={() => void runWithBusyIndicator(() => session.confirm())}
    />
  )
  const bar = <ToolBar tools={tools} open={open?.kind ?? null} upright={upright} onTool={tap} />
  return (
    <EditorContext value={{ session, overlay, stage, zoom, setOwnHistory }}>
      <div className={`${styles.page} ${upright ? styles.upright : styles.wide}`}>
        <ResultAppBar
          title={upright ? null : texts.editPhoto}
          backIcon="back_arrow"
          onBack={() => void leave()}
          histories={histories}
          compare={{
            available: state.history.at > 0 || hasResult(state),
            show: () => void session.compare(true),
            hide: () => void session.compare(false),
          }}
          onInfo={open?.help && (() => showToolHelp(open))}
          onProjects={session.options.isProject ? () => void chooseOther(session, keepWork) : undefined}
          media={session.options.isProject ? { feature: 'edit', prepare: () => session.export() } : undefined}
        />
        <div className={styles.body}>
          {!upright && bar}
          <div id="editorPicture" ref={setStage} className={styles.stage}>
            <EditorCanvas session={session} controller={zoom} onOverlay={setOverlay} />
            {!shown && <ProgressRing size={40} className={styles.waiting} />}
          </div>
          {/* Whoever turns the phone keeps what they have set: the panel stays in the same place of this tree. */}
          {(upright || panel) && (
            <div className={upright ? styles.bottom : styles.side}>
              {panel}
              {upright ? (
                <div className={styles.bar}>
                  {bar}
                  {confirm && <div className={styles.confirm}>{confirm}</div>}
                </div>
              ) : (
                confirm
              )}
            </div>
          )}
        </div>
      </div>
    </EditorContext>
  )
}

const panels = new Map<JobKind, ReturnType<NonNullable<Tool['panel']>>>()

/** The tool's own controls, loaded with its first use. */
export function ToolPanelSlot({ tool }: { tool: Tool }) {
  return (
    <section className={styles.panel} aria-label={toolNameFor(tool.kind)}>
      <Suspense fallback={<ProgressRing size={32} className={styles.waiting} />}>
        <LoadedPanel tool={tool} />
      </Suspense>
    </section>
  )
}

function LoadedPanel({ tool }: { tool: Tool }) {
  const loading = panels.get(tool.kind) ?? tool.panel!()
  panels.set(tool.kind, loading)
  // After a lost connection the next opening tries again.
  loading.catch(() => panels.delete(tool.kind))
  const { Panel } = use(loading)
  return <Panel />
}

/** Another project takes the place of this one. */
async function chooseOther(session: EditSession, keepWork: LeaveGuard): Promise<void> {
  const folder = await chooseProject('edit')
  if (!folder || folder === session.folder || !(await keepWork())) return
  logAnalyticsEvent('editor_media_change')
  void resetToPage('page_editor_load', { projectDir: folder })
}

/**
 * Whoever leaves keeps what the open tool has made. Where that cannot be paid just now the page stays open, and says why.
 */
function useKeptWork(session: EditSession): LeaveGuard {
  const route = useRoute()
  const keep = useCallback(async () => {
    // The rest is kept while the page closes.
    const isLost = () => session.project.lost.value !== null
    if (session.due > 0 && !isLost()) await runWithBusyIndicator(() => session.end())
    return session.due === 0 || isLost()
  }, [session])
  useEffect(() => (route ? navigator().guard(route, keep) : undefined), [route, keep])
  return keep
}

/** Undo, redo and escape, as on every desk. */
function useShortcuts(session: EditSession, histories: readonly StepHistory[]): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if ((event.target as HTMLElement).matches?.('input:not([type=range]), textarea, [contenteditable]')) return
      const command = event.ctrlKey || event.metaKey
      const key = event.key.toLowerCase()
      const redoes = command && (key === 'y' || (key === 'z' && event.shiftKey))
      if (redoes || (command && key === 'z')) {
        event.preventDefault()
        void (redoes ? redoResult(histories) : undoResult(histories))
      } else if (key === 'escape' && session.state.value.tool) {
        event.preventDefault()
        void session.abort()
      }
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [session, histories])
}
