/*
 * Lays the film out as a canvas with buttons over it, in two moving layers: one for the sections
 * and their items, one for the clips with their mute button, head and joints. Tiles, section heads
 * and joints hand their elements to one shared stage, each under its own key. Gestures and seeking
 * go through the view, changes to the film through the session. Notifiers of both say what is
 * chosen, worked on, lifted or spoken, and so which controls appear.
 */
import { type MouseEvent, useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { TimelineItem } from '@/engine/film/film'
import { setMuted } from '@/gui_editor_video/film/edits/values'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import { filmTool } from '@/gui_editor_video/filmMenu'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { followFingers } from '@/gui_editor_video/timeline/fingers'
import { followToolBar } from '@/gui_editor_video/timeline/followToolBar'
import { type Section, sections } from '@/gui_editor_video/timeline/sections'
import { Tile } from '@/gui_editor_video/timeline/Tile'
import styles from '@/gui_editor_video/timeline/Timeline.module.css'
import {
  addingKey,
  addingWidth,
  clipHeight,
  jointKey,
  TimelineStage,
  tracksTop,
} from '@/gui_editor_video/timeline/TimelineStage'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { secondsText } from '@/gui_editor_video/timeline/timeTexts'
import { useTiles } from '@/gui_editor_video/timeline/useTiles'
import { playJoint } from '@/gui_editor_video/toolActions'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { textNamed, useTexts } from '@/l10n/useTexts'
import { useValue, type Value } from '@/platform/notifier'

interface TimelineProps {
  view: TimelineView
  onAdd: () => void
}

/** The film along its time, with the playhead in the middle. */
export function Timeline({ view, onAdd }: TimelineProps) {
  const texts = useTexts('video')
  const session = useFilmSession()
  const tiles = useTiles(session)
  const isChosen = useValue(session.selected) !== null
  const isWorking = useValue(session.state).tool !== null
  const isOrdering = useIsThere(view.lifted)
  // A spoken sound counts as content of the audio section even before it has a tile, so the head
  // there isn't disabled and its hint is gone.
  const isSpeaking = useIsThere(session.spoken)
  // Made on the first render and kept as long as the component is mounted. A later change of the
  // view prop would not reach this stage, so another view needs a new mount.
  const [stage] = useState(() => new TimelineStage(view))
  const [root, canvas, clips, rows] = [
    useRef<HTMLElement>(null),
    useRef<HTMLCanvasElement>(null),
    useRef<HTMLDivElement>(null),
    useRef<HTMLDivElement>(null),
  ]
  // Effects run after React has attached the refs, which is why none of the four can be null here.
  // It also means that the tiles and heads have already called put when the stage is opened, so
  // put has to work before open.
  useEffect(
    () => stage.open({ root: root.current!, canvas: canvas.current!, clips: clips.current!, rows: rows.current! }),
    [stage, root, canvas, clips, rows],
  )
  useEffect(() => followFingers(root.current!, view), [root, view])
  // The button for adding comes and goes with the selection and the tool, so the stage gets its
  // element anew each time it appears. The fixed callback avoids doing that on every other render.
  const adding = useCallback((element: HTMLElement | null) => stage.put(addingKey, element), [stage])
  useEffect(() => view.follow(), [view])
  useEffect(() => followToolBar(view), [view])

  /** A tap beside all tiles. */
  const tapGround = ({ target, clientX, clientY }: MouseEvent) => {
    // Clicks on tiles, heads and joints bubble up to here as well. The closest button is looked
    // for because the target may be an icon or a text inside one.
    if ((target as Element).closest('button')) return
    // Mouse positions count from the window, while the view and tracksTop count from the timeline:
    // a click at 300 with the section's left side at 20 asks for the second at 280.
    const { left, top } = root.current!.getBoundingClientRect()
    // Above the tracks a tap is a seek to the time under it. Further down it moves no playhead by
    // this path, but goes to the view as a hold that is let go at once.
    if (clientY - top < tracksTop) return view.glideTo(view.secondAt(clientX - left))
    view.hold()
    view.letGo()
  }
  // Divides the tiles between the two layers. Each tile must land in exactly one of them, as its
  // id is its key on the stage.
  const isClip = ({ list }: (typeof tiles)[number]) => list === 'videoClips'
  const tileOf = (found: (typeof tiles)[number]) => <Tile key={found.item.clipId} found={found} stage={stage} />
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys choose the tiles themselves
    <section
      ref={root}
      className={styles.timeline}
      aria-label={texts.timeline}
      data-ordering={isOrdering || undefined}
      onClick={tapGround}
    >
      <canvas ref={canvas} className={styles.pictures} aria-hidden />
      <div className={styles.tracks}>
        <div className={styles.rows}>
          <div ref={rows} className={styles.moving}>
            {sections.map((section) => (
              <SectionHead
                key={section.list}
                section={section}
                stage={stage}
                isEmpty={
                  !tiles.some(({ list }) => list === section.list) && !(isSpeaking && section.list === 'audioClips')
                }
              />
            ))}
            {tiles.filter((tile) => !isClip(tile)).map(tileOf)}
          </div>
        </div>
        <div ref={clips} className={styles.moving}>
          <MuteButton />
          <ClipsHead view={view} />
          {tiles.filter(isClip).map(tileOf)}
          {filmTool('videoTransition') &&
            tiles
              .filter(isClip)
              .slice(0, -1)
              .map(({ item }) => <JointButton key={item.clipId} clip={item} stage={stage} />)}
        </div>
      </div>
      <span className={styles.playhead} />
      {/* The end of a chosen clip may lie there. */}
      {!isChosen && !isWorking && (
        <IconButton
          ref={adding}
          icon="plus"
          label={texts.addClips}
          style={{ width: addingWidth, height: clipHeight }}
          iconSize={20}
          className={styles.add}
          onClick={onAdd}
        />
      )}
    </section>
  )
}

/** Whether there is a lifted clip or a spoken sound: drawn anew only when it comes and goes. */
const useIsThere = (value: Value<unknown>): boolean =>
  useSyncExternalStore(
    (changed) => value.listen(changed),
    () => value.value !== null,
  )

interface SectionHeadProps {
  section: Section
  stage: TimelineStage
  isEmpty: boolean
}

/** Stands before the rows of a section, and opens them. An empty one says what belongs there. */
function SectionHead({ section, stage, isEmpty }: SectionHeadProps) {
  const texts = useTexts('video')
  const { list, icon, adding } = section
  const { view } = stage
  // The view holds a single open list, so at most one section is marked as expanded.
  const isOpen = useValue(view.open) === list
  // Heads are keyed by the name of their list, which has to differ from the ids and other keys on
  // the same stage.
  const put = useCallback((element: HTMLElement | null) => stage.put(list, element), [stage, list])
  return (
    <div ref={put} className={styles.section}>
      <IconButton
        icon={icon}
        label={texts.showRows}
        aria-expanded={isOpen}
        size={36}
        iconSize={20}
        disabled={isEmpty}
        onClick={() => view.toggle(section)}
      />
      {isEmpty && adding && (
        <button type="button" className={styles.hint} onClick={() => view.add(adding)}>
          <AppIcon icon="plus" size={14} label="" />
          {textNamed(adding.name)}
        </button>
      )}
    </div>
  )
}

/** Opens the transition from a clip to the next one. */
function JointButton({ clip, stage }: { clip: TimelineItem; stage: TimelineStage }) {
  const texts = useTexts('editor')
  const session = useFilmSession()
  // A joint belongs to the clip before it, which also carries the transition. Of three clips the
  // first two get a button, and a single clip gets none.
  const { clipId: id, transition } = clip
  // The tile of the same clip is on the stage under the bare id, so the joint needs a key derived
  // from it.
  const put = useCallback((element: HTMLElement | null) => stage.put(jointKey(id), element), [stage, id])
  const open = () => {
    // The transition is the one from the last render, so this tells whether there was one before
    // the tool began.
    logAnalyticsEvent('trans_btn_tap', { has_existing: String(Boolean(transition)) })
    // The tool is begun by its name alone, which doesn't say which transition is meant, so the
    // joint is set first.
    session.joint.value = id
    // Only a transition that was kept is counted as confirmed; leaving the tool without keeping it
    // logs nothing.
    session.begin('videoTransition', { ended: (isKept) => isKept && logAnalyticsEvent('trans_set_confirm') })
    // Without a transition there is nothing to play at the joint yet.
    if (transition) playJoint(session)
  }
  return (
    <button
      ref={put}
      type="button"
      className={styles.joint}
      data-transition={Boolean(transition)}
      aria-label={texts.transition}
      onClick={open}
    >
      <AppIcon icon={filmIcon('transition')} size={20} label="" />
      {transition && <span>{secondsText(transition.durationSec)}</span>}
    </button>
  )
}

/** Stands before the clips as the others do before their rows, and opens the tools for them. */
function ClipsHead({ view }: { view: TimelineView }) {
  const { clipTools } = useTexts('video')
  // Only the first entry of the way matters here: tools deeper in the same group still show the
  // head as expanded, and an empty way shows it as closed.
  const [group] = useValue(view.way)
  return (
    <IconButton
      icon={filmIcon('videoTrack')}
      label={clipTools}
      aria-expanded={group === 'editGroup'}
      size={36}
      iconSize={20}
      className={styles.clipsHead}
      onClick={() => view.toggleClips()}
    />
  )
}

/** Silences the sound that the clips were filmed with. It stands before the first one. */
function MuteButton() {
  const texts = useTexts('video')
  const common = useTexts('editor')
  const session = useFilmSession()
  // The icon shows the present state, while the label and the word name what a press will do. The
  // press passes on a fixed value, the opposite of what was rendered, instead of flipping whatever
  // the film holds by then.
  const isMuted = useOf(({ shown }) => shown.value.isMuted)
  return (
    <button
      type="button"
      className={styles.mute}
      aria-label={isMuted ? texts.unmuteClips : texts.muteClips}
      onClick={() => session.bring((film) => setMuted(film, !isMuted))}
    >
      <AppIcon icon={isMuted ? 'mute' : 'unmute'} size={22} label="" />
      <KitText mode="fit" minSize={8} maxLines={2}>
        {isMuted ? common.unmute : common.mute}
      </KitText>
    </button>
  )
}
