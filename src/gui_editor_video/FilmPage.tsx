/*
 * Puts the film editor together around one FilmSession, handed down as context, and one
 * TimelineView, handed down as a prop. The tool that is open is read from the session's state, and
 * the panel, the confirm card and whether the timeline can be used follow from it. Taps in the
 * tool bar change that state, and going back or pressing Escape leaves the tool first. Clips that
 * are added arrive in the session on their own time, and a status line tells of them meanwhile.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { isOffered, toolNameFor } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { menuOf, toolsIn } from '@/app/tools'
import { ConfirmCard } from '@/editing/bar/ConfirmCard'
import { ToolBar } from '@/editing/bar/ToolBar'
import { helpOn } from '@/editing/bar/ToolHelp'
import { EditingPage } from '@/editing/page/EditingPage'
import { ToolPanelSlot } from '@/editing/page/PanelSlot'
import { useUpright } from '@/editing/page/useUpright'
import { dismissTool } from '@/editing/toolSession'
import { changeProject } from '@/generate/chooseProject'
import { FilmCanvas } from '@/gui_editor_video/canvas/FilmCanvas'
import { ControlBar } from '@/gui_editor_video/controlBar/ControlBar'
import { followExport, showExport } from '@/gui_editor_video/export/showExport'
import styles from '@/gui_editor_video/FilmPage.module.css'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import { SearchingFaces } from '@/gui_editor_video/faces/SearchingFaces'
import { useFilmKeys } from '@/gui_editor_video/filmKeys'
import { type FilmTool, filmMenu, filmTool, itemMenus, menuNameOf } from '@/gui_editor_video/filmMenu'
import { movingKeys } from '@/gui_editor_video/items/itemKeyframes'
import { openTool } from '@/gui_editor_video/openTool'
import { RangeBar } from '@/gui_editor_video/range/RangeBar'
import { useUnfinished } from '@/gui_editor_video/results/ClipInWork'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import type { ArrivingClip } from '@/gui_editor_video/session/takeIn'
import { FilmContext, useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { Timeline } from '@/gui_editor_video/timeline/Timeline'
import { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { itemAtHand } from '@/gui_editor_video/toolActions'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { getOriginals } from '@/media/pick/mediaPicker'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { historyOf } from '@/projects/DocumentSession'
import { useProjectPage } from '@/projects/projectPage'

interface FilmPageProps {
  session: FilmSession
  /** It opens with the settings of its export. */
  exports?: boolean
}

/** Where clips become a film. */
export function FilmPage({ session, exports = false }: FilmPageProps) {
  const texts = useTexts('common')
  const { workingOnYourVideo } = useTexts('io')
  const history = useMemo(() => historyOf(session), [session])
  // Made once and kept while the page is mounted, since the canvas, the timeline, the tools and
  // the keys must share one and the same view.
  const [view] = useState(() => new TimelineView(session))
  const upright = useUpright()
  const open = useValue(session.state).tool
  const tool = filmTool(open?.kind)
  const [exported] = useState(() => new ValueNotifier<number | null>(null))
  useProjectPage(session)
  const route = useRoute()
  // The way back leads out of an open tool first.
  useEffect(() => (route ? navigator().guard(route, () => !dismissTool(session)) : undefined), [route, session])
  useEffect(() => followExport(session, exported), [session, exported])
  useEffect(() => {
    if (exports) showExport(session)
  }, [session, exports])
  useFilmKeys(view)
  // Low controls leave a part of the timeline in sight.
  const cover = useCallback(
    (panel: HTMLElement | null) => {
      if (!panel) return
      // Watches the height instead of reading it once, because the controls can grow or shrink
      // while they are open.
      const sizes = new ResizeObserver(() => {
        view.covered.value = panel.offsetHeight
      })
      sizes.observe(panel)
      // React calls this when the panel goes away or the ref is taken off it. Without the reset to
      // 0 the timeline would go on keeping clear of controls that are gone.
      return () => {
        sizes.disconnect()
        view.covered.value = 0
      }
    },
    [view],
  )
  // Escape lets go of what is chosen only if there was no tool to dismiss. The key of the panel
  // holds the item as well as the kind, so a tool that goes over to another item starts with fresh
  // state rather than with values of the one before. A tool that isolates its clip makes the whole
  // dock inert.
  return (
    <FilmContext value={session}>
      <EditingPage
        title={texts.cutVideo}
        history={history}
        onEscape={() => dismissTool(session) || view.letGo()}
        storing={session.storing}
        onProjects={() => {
          session.player.pause()
          void changeProject('videoEdit', session.folder)
        }}
        onExport={() => showExport(session)}
        onInfo={tool && helpOn(tool.kind, 'videos')}
        exported={exported}
        tools={<FilmTools view={view} />}
        panel={
          tool && (
            <div ref={upright && tool.isLow ? cover : undefined} className={upright ? heightOf(tool) : undefined}>
              {tool.hasRange && <RangeBar />}
              <ToolPanelSlot key={`${tool.kind} ${open?.item}`} tool={tool} />
            </div>
          )
        }
        confirm={
          tool && <ConfirmCard title={toolNameFor(tool.kind)} price="" working={workingOnYourVideo} session={session} />
        }
        dock={
          <div className={styles.dock} inert={tool?.isolates}>
            <ControlBar view={view} />
            <Timeline view={view} onAdd={() => void addClips(view)} />
          </div>
        }
      >
        <FilmCanvas view={view} />
        <Waiting />
      </EditingPage>
    </FilmContext>
  )
}

/** How much of the timeline the controls of a tool take. */
function heightOf({ isolates, isLow }: FilmTool): string | undefined {
  // Has to come first: a tool that isolates gets the whole height even if it is low as well. Other
  // low tools get no class and leave the timeline in sight.
  if (isolates) return styles.whole
  return isLow ? undefined : styles.tall
}

/**
 * More clips come to the end of the film, and the playhead to the first one, unless it has gone elsewhere meanwhile. A photo
 * is chosen: one wants to say how long it shows.
 */
async function addClips(view: TimelineView): Promise<void> {
  const { session } = view
  session.player.pause()
  const picked = await getOriginals()
  if (!picked.length) return
  // Taken before anything is added: with three clips in the film, the first new one will be at
  // index 3. The seconds tell later whether the playhead has been moved.
  const [count, seconds] = [session.kept.videoClips.length, session.playhead.value]
  // Listening lets the view go to the first clip as soon as it is in, without waiting for the
  // rest.
  const stop = session.changes.listen(() => {
    const first = session.kept.videoClips[count]
    if (!first) return
    // Comes before the checks below, so that later clips cannot pull the playhead along again.
    stop()
    // Whoever has moved on, or is busy on the timeline, is not carried off.
    if (session.playhead.value !== seconds || view.isWorking) return
    view.glideTo(first.startSec)
    if (first.isImage) view.choose(first.clipId)
  })
  await session.media.add(picked)
  // Ends the listening also when no clip has come in.
  stop()
}

/** The tools for what is chosen, or for the film. */
function FilmTools({ view }: { view: TimelineView }) {
  const { session } = view
  // The value itself is not needed; reading it draws the menu again once the remote config is
  // ready.
  useValue(remoteConfig().ready)
  const open = useValue(session.state).tool?.kind ?? null
  const chosen = useOf(({ selectedItem }) => selectedItem && menuNameOf(selectedItem))
  // Can lag behind what is chosen: it follows during rendering, and only while no tool is open.
  const [list, setList] = useState(chosen)
  // What an open tool adds is chosen, but its own menu can wait.
  if (!open && list !== chosen) setList(chosen)
  const offered = (menu: typeof filmMenu) => menuOf(menu, ({ kind }) => isOffered(kind))
  const menu = offered(list ? itemMenus[list] : filmMenu)
  // Joined into one string because equal strings compare as equal, while a new array would differ
  // each time. With nothing idle the split gives one empty name, which matches no tool.
  const idle = useOf((now) =>
    toolsIn(menu)
      .flatMap(({ kind, isReady }) => (isReady && !isReady(now) ? kind : []))
      .join(' '),
  ).split(' ')
  // Names what has keyframes on the item at hand, so that the tools which change one of these can
  // be marked. It is a string for the same reason as above.
  const moving = useOf((now) => {
    const found = itemAtHand(now)
    return found ? movingKeys(found.item).join(' ') : ''
  }).split(' ')
  const tap = (tool: FilmTool) => {
    // Where the tools stand beside the picture they can be tapped while one is open.
    if (open) void session.confirm()
    // Here open is still the tool from before the confirming, so a tap on the tool that is open
    // closes it and does not open it anew.
    if (open !== tool.kind) openTool(session, tool)
  }
  return (
    <ToolBar
      menu={menu}
      open={open}
      onTool={tap}
      stateOf={({ kind, changes }) => ({
        disabled: idle.includes(kind),
        hasKeyframes: changes?.some((key) => moving.includes(key)),
      })}
      oneRow
      way={view.way}
      onBack={list ? () => view.choose(null) : undefined}
    />
  )
}

/** Tells of clips that are still on their way into the film, else of those that are being changed or stay covered for now. */
function Waiting() {
  const session = useFilmSession()
  const texts = useTexts('video')
  const arriving = useValue(session.media.arriving)
  const { tool } = useValue(session.state)
  const unfinished = useUnfinished(session)
  // All hooks stand above the first return, since React needs the same ones in the same order on
  // every render.
  const search = useValue(faceKeeper(session).search)
  // The order is one of rank: arriving clips are told of even while a tool is open, the search for
  // faces and unfinished clips only without one.
  if (arriving.length) return <Arriving clips={arriving} />
  // The tool itself tells how far it is.
  if (tool) return null
  if (search) return <SearchingFaces label={texts.followingFaces} ringSize={20} className={styles.arriving} />
  if (!unfinished) return null
  return (
    <p role="status" className={styles.arriving}>
      <ProgressRing size={16} />
      {unfinished.name}
    </p>
  )
}

/** Those that take long can be given up. */
function Arriving({ clips }: { clips: readonly ArrivingClip[] }) {
  const texts = useTexts('video')
  const { cancel } = useTexts('common')
  // Only clips that bring a way to cancel count here, and the button appears only if there is one.
  const slow = clips.filter((clip) => clip.cancel)
  // Clips that can't tell their progress drop out. The ring then shows the one furthest behind:
  // shares of 0.2 and 0.7 give 0.2. With none left it gets undefined, because the minimum of
  // nothing would be Infinity.
  const shares = clips.flatMap(({ share }) => share ?? [])
  return (
    <p role="status" className={styles.arriving}>
      <ProgressRing size={16} share={shares.length ? Math.min(...shares) : undefined} />
      {texts.preparingClips({ count: clips.length })}
      {slow.length > 0 && (
        <IconButton
          icon="cancel"
          label={cancel}
          size={24}
          iconSize={14}
          onClick={() => {
            for (const clip of slow) clip.cancel?.()
          }}
        />
      )}
    </p>
  )
}
