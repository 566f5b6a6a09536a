/*
 * Draws the bar with the film's time, the play button and the buttons for links, keyframes and
 * steps. Each part reads what it needs from the film session through `useOf` and sends changes
 * back to the session, so hardly any state lives here. The keyframe buttons share one rule: times
 * of keyframes count from the start of their item, while the playhead counts from the start of the
 * film, and `reach` says how near the two must be to count as the same moment. Holding the inspect
 * button sets a value of the timeline's view, which the bar itself also reads for its icon.
 */
import { toolMenuIconFor, toolNameFor } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { useStage } from '@/editing/canvas/stage'
import { itemLists } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import styles from '@/gui_editor_video/controlBar/ControlBar.module.css'
import { addKeyframe, removeKeyframe } from '@/gui_editor_video/film/edits/keyframes'
import { setLinkMode } from '@/gui_editor_video/film/edits/values'
import { find } from '@/gui_editor_video/film/timeline'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import { filmTool } from '@/gui_editor_video/filmMenu'
import { easingAt, keyframeNear } from '@/gui_editor_video/items/itemKeyframes'
import { followers } from '@/gui_editor_video/items/itemKinds'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const size = 32

/** What belongs to the whole film: its time, playing it, its keyframes and its steps. */
export function ControlBar({ view }: { view: TimelineView }) {
  const texts = useTexts('common')
  const session = useFilmSession()
  // Also handed to the step buttons, which are disabled during playing.
  const isPlaying = useValue(session.player.state) === 'playing'
  return (
    <div className={styles.bar}>
      <div className={styles.part}>
        <Time />
        <LinkToggle />
      </div>
      <IconButton
        icon={isPlaying ? 'pause' : 'play'}
        label={isPlaying ? texts.pause : texts.play}
        size={40}
        // It begins a moment later, and whoever taps again meanwhile wants the same.
        onClick={() => isSecondTap() || session.togglePlaying()}
      />
      <div className={styles.part}>
        {filmTool('keyframeEasing') && <EasingButton />}
        <KeyframeButton />
        <InspectButton view={view} />
        <StepButtons isPlaying={isPlaying} />
      </div>
    </div>
  )
}

function Time() {
  const now = useOf(({ playhead }) => timeCode(playhead.value))
  const length = useOf(({ shown }) => timeCode(filmEnd(shown.value)))
  return (
    <span className={styles.time}>
      <span>{now}</span>/{length}
    </span>
  )
}

/** Whether texts and looks stay with the clips that they lie on. Without any there is nothing to choose. */
function LinkToggle() {
  const texts = useTexts('video')
  const session = useFilmSession()
  // Looks at the lists of followers in the shown film, so the switch comes and goes with the first
  // and last of them.
  const hasFollowers = useOf(({ shown: { value } }) => followers.some((list) => value[list].length > 0))
  const isLinked = useOf(({ shown }) => shown.value.linkMode)
  if (!hasFollowers) return null
  const press = () => {
    // `isLinked` is still the value from before the press, here and in the line that shows the
    // notice. So the notice comes when linking is switched on, not when it is switched off.
    session.bring((film) => setLinkMode(film, !isLinked))
    // On a phone nobody reads its title.
    if (!isLinked) showOverlayToast(texts.linkedToClips)
  }
  return (
    <button
      type="button"
      role="switch"
      className={styles.link}
      aria-checked={isLinked}
      aria-label={texts.linkedToClips}
      title={texts.linkedToClips}
      onClick={press}
    >
      {['unlinked', 'linked'].map((name) => (
        <span key={name}>
          <AppIcon icon={filmIcon(name)} size={16} label="" />
        </span>
      ))}
    </button>
  )
}

/** Opens the shape of the way from the keyframe under the playhead to the next one. */
function EasingButton() {
  const session = useFilmSession()
  // True when the selected item has a keyframe under the playhead and another one later. For an
  // item that starts at 10 s, with the playhead at 12 s and a keyframe at 2 s, a `reach` of 0.1
  // asks for one beyond 2.1 s.
  const hasNext = useOf(({ selectedItem, playhead, reach }) => {
    if (!selectedItem) return false
    const { item } = selectedItem
    const here = keyframeNear(item, playhead.value - item.startSec, reach)
    return here !== null && item.keyframeTimes.some((time) => time > here + reach)
  })
  const press = () => {
    logAnalyticsEvent('ctlbar_kfease_tap')
    // Remembered before the tool opens: the playhead or the selection may be elsewhere when it
    // ends, and the statistics are about this item at this second.
    const [seconds, id] = [session.settle(), session.selected.value]
    const ended = (isKept: boolean) => {
      // Looked up anew in the kept film, because the item from before the tool would still have
      // the old easing. An item that is gone counts as skipped.
      const item = find(session.kept, id)?.item
      if (isKept && item) logAnalyticsEvent('ctlbar_kfease_pick', { easing: easingAt(item, seconds - item.startSec) })
      else logAnalyticsEvent('ctlbar_kfease_skip')
    }
    session.begin('keyframeEasing', { ended })
  }
  return (
    <IconButton
      icon={toolMenuIconFor('keyframeEasing')}
      label={toolNameFor('keyframeEasing')}
      size={size}
      disabled={!hasNext}
      onClick={press}
    />
  )
}

/** Puts a keyframe under the playhead, or takes away the one that is there. */
function KeyframeButton() {
  const texts = useTexts('video')
  const session = useFilmSession()
  // Three answers: `none` disables the button, `free` lets it add a keyframe, and `here` lets it
  // remove the one that is near.
  const state = useOf(({ shown, selected, playhead, reach }) => {
    const found = find(shown.value, selected.value)
    // The second within the item. Its start belongs to it and its end does not: an item from 10 s
    // that lasts 5 s takes keyframes at 10 s but not at 15 s.
    const seconds = playhead.value - (found?.item.startSec ?? 0)
    // An effect has nothing that could change on its way.
    if (!found || found.list === 'effectClips' || seconds < 0 || seconds >= found.item.durationSec) return 'none'
    return keyframeNear(found.item, seconds, reach) === null ? 'free' : 'here'
  })
  const isHere = state === 'here'
  const press = () => {
    logAnalyticsEvent(isHere ? 'ctlbar_kfdel_tap' : 'ctlbar_kfadd_tap')
    // The `!` holds because the button is disabled while nothing is selected. `at` is a second of
    // the film, not of the item as above.
    const [id, at] = [session.selected.value!, session.playhead.value]
    // Removing takes the same `reach` that found the keyframe, so what the icon promises is what
    // goes. Adding needs no such distance.
    session.change((film) => (isHere ? removeKeyframe(film, id, at, session.reach) : addKeyframe(film, id, at)))
  }
  return (
    <IconButton
      icon={filmIcon(isHere ? 'keyframeDelete' : 'keyframeAdd')}
      label={isHere ? texts.deleteKeyframe : texts.addKeyframe}
      size={size}
      disabled={state === 'none'}
      onClick={press}
    />
  )
}

/** While it is held, all items show their keyframes. */
function InspectButton({ view }: { view: TimelineView }) {
  const texts = useTexts('video')
  const isInspecting = useValue(view.inspects)
  // Asks every list of items, not just the selected item, as inspecting shows the keyframes of all
  // of them.
  const hasKeyframes = useOf(({ shown: { value } }) =>
    itemLists.some((list) => value[list].some(({ keyframeTimes }) => keyframeTimes.length > 0)),
  )
  // Begins with a pointer or with Enter. A held key repeats its event, and the repeats are left
  // out, so that one hold is logged once.
  const inspect = () => {
    logAnalyticsEvent('ctlbar_kfinsp_tap')
    view.inspects.value = true
  }
  // Letting go, a cancelled pointer, a released key and lost focus all lead here; without one of
  // them the timeline could stay in this state after the hold is over. Calling it twice does no
  // harm.
  const end = () => {
    view.inspects.value = false
  }
  return (
    <IconButton
      icon={filmIcon(isInspecting ? 'keyframeInspecting' : 'keyframeInspect')}
      label={texts.holdToSeeKeyframes}
      size={size}
      disabled={!hasKeyframes}
      onPointerDown={(event) => {
        // With the pointer captured, its release reaches this button even when the finger has slid
        // off it.
        event.currentTarget.setPointerCapture(event.pointerId)
        inspect()
      }}
      onPointerUp={end}
      onPointerCancel={end}
      onKeyDown={(event) => event.key === 'Enter' && !event.repeat && inspect()}
      onKeyUp={end}
      onBlur={end}
      onContextMenu={(event) => event.preventDefault()}
    />
  )
}

function StepButtons({ isPlaying }: { isPlaying: boolean }) {
  const texts = useTexts('common')
  const { histories } = useStage()
  // The first history that can step is the one that does, so the order of `histories` decides.
  // Back and forward are looked for separately and may find different ones.
  const back = histories.find((one) => one.canStepBack())
  const forward = histories.find((one) => one.canStepForward())
  // The result is dropped on purpose: the call is there to draw the buttons anew when the kept
  // film changes, as the histories are only asked while drawing. During a movement it gives null
  // throughout, so changes of the kept film do not count until the movement ends.
  useOf(({ kept, isMoving }) => (isMoving ? null : kept))
  // Logs first, then acts without waiting for what the step may return.
  const step = (event: string, act: () => unknown) => {
    logAnalyticsEvent(event)
    void act()
  }
  return (
    <>
      <IconButton
        icon="back"
        label={texts.undo}
        size={size}
        disabled={isPlaying || !back}
        onClick={() => step('ctlbar_undo_tap', () => back?.stepBack())}
      />
      <IconButton
        icon="forward"
        label={texts.redo}
        size={size}
        disabled={isPlaying || !forward}
        onClick={() => step('ctlbar_redo_tap', () => forward?.stepForward())}
      />
    </>
  )
}
