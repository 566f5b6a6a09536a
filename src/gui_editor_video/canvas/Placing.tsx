import { type PointerEvent, useRef } from 'react'
import { BoxFrame } from '@/editing/canvas/BoxFrame'
import { useStage } from '@/editing/canvas/stage'
import { useBoxGesture } from '@/editing/canvas/useBoxGesture'
import type { Placement } from '@/engine/vision/visionEngine'
import styles from '@/gui_editor_video/canvas/FilmCanvas.module.css'
import {
  grasped,
  limitsOf,
  secondSeen,
  type Thing,
  tapped,
  thingAt,
  thingsAt,
  thingsUnder,
} from '@/gui_editor_video/canvas/things'
import { useDoubleTap } from '@/gui_editor_video/canvas/useDoubleTap'
import { placeAnew } from '@/gui_editor_video/film/edits/place'
import { find } from '@/gui_editor_video/film/timeline'
import type { FilmEdit } from '@/gui_editor_video/session/FilmSession'
import { useFilm } from '@/gui_editor_video/session/useFilm'
import { itemName } from '@/gui_editor_video/timeline/itemNames'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { deleteItem } from '@/gui_editor_video/toolActions'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useValue } from '@/platform/notifier'

/** What fingers hold, as it was when they took it. */
interface Held {
  readonly thing: Thing
  /** The second of the film that they change; null until they move. */
  readonly seconds: number | null
  readonly show: (edit: FilmEdit) => void
  /** The first finger is beside it. */
  readonly isBeside: boolean
}

const nowhere: Placement = { x: 0, y: 0, width: 1, height: 1, angle: 0 }

/**
 * Chooses and places what lies on the film: texts, stickers, pictures, films and the clips themselves. A tap chooses what
 * shows there, the next one what lies below.
 */
export function Placing({ view }: { view: TimelineView }) {
  const { session } = view
  const { overlay } = useStage()
  const film = useFilm()
  const playhead = useValue(session.playhead)
  const chosen = thingAt(film, playhead, useValue(session.selected))
  const isWorking = useValue(session.state).tool !== null
  const held = useRef<Held | null>(null)
  const isSecondTap = useDoubleTap(session)

  const hold = (thing: Thing | undefined, isBeside = false) => {
    held.current = thing ? { thing, seconds: null, show: session.beginPlacing(), isBeside } : null
  }
  const place = (box: Placement) => {
    if (!held.current) return
    const { thing, show } = held.current
    const { clipId } = thing.item
    if (session.selected.value !== clipId) view.pick(thing)
    const seconds = held.current.seconds ?? secondSeen(session.shown.value, session.settle())
    held.current = { ...held.current, seconds }
    show((film) => placeAnew(film, clipId, [thing.box, box], seconds, session.reach))
  }
  /** A tool keeps what was placed together with its own changes. */
  const settle = () => {
    if (!isWorking) session.keep()
  }
  const tap = (at: Point, ms: number) => {
    const { kept, selected, playhead } = session
    if (isWorking || isSecondTap(thingsUnder(kept, playhead.value, at)[0], ms)) return
    view.pick(find(kept, tapped(kept, playhead.value, at, selected.value)))
  }
  const gesture = useBoxGesture({
    box: () => {
      const thing = held.current?.thing
      return thing ? (thingAt(session.shown.value, session.playhead.value, thing.item.clipId) ?? thing).box : nowhere
    },
    limits: () => (held.current ? limitsOf(session.shown.value, held.current.thing) : {}),
    takesTwo: () => held.current?.isBeside ?? true,
    others: () =>
      thingsAt(session.shown.value, playhead)
        .filter(({ item, list }) => item.clipId !== held.current?.thing.item.clipId && list !== 'videoClips')
        .map(({ box }) => box),
    onChange: place,
    onEnd: settle,
    onTap: tap,
  })

  const down = (event: PointerEvent) => {
    if (event.button > 0) return
    if (event.isPrimary) {
      if (!isWorking) {
        // What still glides to its place is there first.
        session.keep()
        if (session.player.state.value === 'playing') session.player.pause()
      }
      const { left, top, width, height } = overlay!.getBoundingClientRect()
      const at = { x: (event.clientX - left) / width, y: (event.clientY - top) / height }
      const { value: now } = session.shown
      const under = thingsUnder(now, session.playhead.value, at)
      // A tool works on what is chosen, also below others, and on nothing else.
      const own = isWorking
        ? under.find(({ item }) => item.clipId === chosen?.item.clipId)
        : grasped(now, session.playhead.value, at, session.selected.value)
      const ground = isWorking ? undefined : under.at(-1)
      hold(own ?? chosen ?? ground, !own)
    }
    gesture.down(event)
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys have the frame of what is chosen */}
      <div
        className={styles.touches}
        data-testid="things"
        // A mouse takes no focus here: the arrow keys go on through the film.
        onMouseDown={(event) => event.preventDefault()}
        onPointerDown={down}
        {...gesture.ends}
      />
      {chosen && (
        <BoxFrame
          box={chosen.box}
          gesture={{
            ...gesture,
            down(event, byHandle) {
              hold(chosen)
              gesture.down(event, byHandle)
            },
          }}
          label={itemName(chosen.item)}
          {...limitsOf(film, chosen)}
          onChange={(box) => {
            hold(chosen)
            place(box)
          }}
          onEnd={settle}
          onDelete={isWorking || chosen.list === 'videoClips' ? undefined : () => deleteItem(session)}
        />
      )}
    </>
  )
}
