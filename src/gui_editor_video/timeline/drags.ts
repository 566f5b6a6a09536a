import { platform } from '@/app/environment'
import type { VideoProjectDocument } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { hasRoom, moveClip, moveItem, settled, stepRow } from '@/gui_editor_video/film/edits/move'
import { trimEnd, trimStart } from '@/gui_editor_video/film/edits/trim'
import { edgesOf, snap, snapPixels, snapSpan } from '@/gui_editor_video/film/snapping'
import { type Found, find, ownSeconds } from '@/gui_editor_video/film/timeline'
import { EdgePush } from '@/gui_editor_video/timeline/EdgePush'
import { orderOf, pushWithin } from '@/gui_editor_video/timeline/places'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import type { Point } from '@/gui_widgets/images/panZoom'

export type Edge = 'start' | 'end'

/** Something that a finger has taken hold of. */
export interface Drag {
  /** How far the finger has gone since then, and where on the timeline it is now, in pixels from the left. */
  move(by: Point, x: number): void
  end(): void
  /** All is as before. */
  cancel(): void
}

/** A soft knock whenever something is caught that was not before. */
function catching(): (mark: number | null) => void {
  let last: number | null = null
  return (mark) => {
    if (mark !== null && mark !== last) platform().device.vibrate('light')
    last = mark
  }
}

/** What catches an item beside the clips: others of its kind, and the cuts between the clips. */
const marksFor = (film: VideoProjectDocument, { item, list }: Found): number[] => [
  ...edgesOf(film[list], item.clipId),
  ...edgesOf(film.videoClips, item.clipId),
]

/**
 * How far the timeline has come along with a finger at its edge, in pixels: no further than what the finger holds can go.
 * `reached` tells how far from its old place that comes when it is brought so far.
 */
function pushedOn(pushed: number, more: number, by: number, reached: (pixels: number) => number): number {
  const [wanted, can] = [by + pushed + more, reached(by + pushed + more)]
  const tooFar = more > 0 ? wanted - can : can - wanted
  return tooFar > 0 ? pushed + Math.sign(more) * Math.max(0, Math.abs(more) - tooFar) : pushed + more
}

/** A finger on one end of an item. The picture shows where the cut is. */
export function trimming(view: TimelineView, id: string, edge: Edge): Drag {
  const { session } = view
  session.keep()
  const found = find(session.kept, id)!
  const { item, list } = found
  const isClip = list === 'videoClips'
  const trim = edge === 'start' ? trimStart : trimEnd
  const marks = isClip ? [] : marksFor(session.kept, found)
  const limits = { passesOthers: view.open.value !== list }
  const feel = catching()
  let [by, pushed] = [0, 0]
  const before = edge === 'start' ? item.startSec : endOf(item)
  /** How far the end comes that a finger brings so many pixels further. */
  const reached = (pixels: number) => {
    const zoom = session.zoom.value
    const now = find(trim(session.kept, id, before + pixels / zoom, limits), id)!.item
    const seconds = edge === 'end' ? endOf(now) - before : item.durationSec - now.durationSec
    return seconds * zoom
  }
  const show = () => {
    const zoom = session.zoom.value
    const wanted = before + (by + pushed) / zoom
    const mark = snap(marks, wanted, snapPixels / zoom)
    feel(mark)
    session.preview((film) => trim(film, id, mark ?? wanted, limits))
    const now = find(session.shown.value, id)!.item
    // A clip begins where the one before it ends: its start is under the finger when the timeline moves instead.
    const shift = isClip && edge === 'start' ? endOf(now) - endOf(item) : 0
    view.lead.value = pushed / zoom + shift
    session.player.seek(ownSeconds(session.shown.value, now)[edge])
  }
  const edgePush = new EdgePush((pixels) => {
    pushed = pushedOn(pushed, pixels, by, reached)
    show()
  })
  return {
    move({ x }, at) {
      by = x
      edgePush.at(at, view.width, x)
      show()
    },
    end() {
      edgePush.stop()
      session.keep()
      view.settleIn(find(session.kept, id)!.item)
    },
    cancel() {
      edgePush.stop()
      session.drop()
      view.lead.value = 0
      session.seek(session.playhead.value)
    },
  }
}

/** So far up or down leads to the next row. */
const rowPixels = 24

/** An item beside the clips, on its way to another time and, where the rows show one by one, into another row. */
export function moving(view: TimelineView, id: string): Drag {
  const { session } = view
  session.keep()
  const found = find(session.kept, id)!
  const { item, list } = found
  const hasRows = view.open.value === list
  const marks = [...marksFor(session.kept, found), session.playhead.value]
  const feel = catching()
  let [by, pushed, rows] = [0, 0, 0]
  const inRow = (film: VideoProjectDocument) => {
    let next = film
    for (let row = 0; row !== rows; row += Math.sign(rows)) next = stepRow(next, id, rows < 0 ? -1 : 1)
    return next
  }
  const show = () => {
    const zoom = session.zoom.value
    const wanted = { startSec: item.startSec + (by + pushed) / zoom, durationSec: item.durationSec }
    const { startSec, mark } = snapSpan(marks, wanted, snapPixels / zoom)
    feel(mark)
    session.preview((film) => inRow(moveItem(film, id, startSec)))
    view.lead.value = pushed / zoom
  }
  const reached = (pixels: number) => {
    const zoom = session.zoom.value
    const now = find(moveItem(session.kept, id, item.startSec + pixels / zoom), id)!.item
    return (now.startSec - item.startSec) * zoom
  }
  const edgePush = new EdgePush((pixels) => {
    pushed = pushedOn(pushed, pixels, by, reached)
    show()
  })
  return {
    move({ x, y }, at) {
      by = x
      if (hasRows) rows = Math.trunc(y / rowPixels)
      edgePush.at(at, view.width, x)
      show()
    },
    end() {
      edgePush.stop()
      // Whatever is let go of over another one goes back.
      if (hasRows && !hasRoom(session.shown.value, id)) session.drop()
      else session.show(settled(session.shown.value, id))
      session.keep()
      view.settle()
    },
    cancel() {
      edgePush.stop()
      session.drop()
      view.settle()
    },
  }
}

/** A clip that is lifted at `x` and put elsewhere in the order. All clips are small tiles meanwhile. */
export function ordering(view: TimelineView, id: string, x: number): Drag {
  const { session } = view
  session.keep()
  const clips = session.kept.videoClips
  const from = clips.findIndex(({ clipId }) => clipId === id)
  const middle = view.middle * session.zoom.value
  const place = (at: number) => at - view.width / 2 + middle
  const feel = catching()
  let lifted = { id, from, start: place(x), x: place(x), pushed: 0 }
  const show = () => {
    lifted = pushWithin(lifted, clips.length, middle)
    feel(orderOf(lifted, clips.length))
    view.lifted.value = lifted
  }
  const edgePush = new EdgePush((pixels) => {
    lifted = { ...lifted, pushed: lifted.pushed + pixels }
    show()
  })
  const drop = () => {
    edgePush.stop()
    view.lifted.value = null
  }
  show()
  return {
    move(by, at) {
      lifted = { ...lifted, x: place(at) }
      edgePush.at(at, view.width, by.x)
      show()
    },
    end() {
      drop()
      session.change((film) => moveClip(film, id, orderOf(lifted, clips.length)))
      view.choose(id)
      // One wants to see the clip that was moved, not what comes behind it.
      const { start, end } = ownSeconds(session.kept, find(session.kept, id)!.item)
      if (session.playhead.value >= end) view.glideTo(start)
    },
    cancel: drop,
  }
}
