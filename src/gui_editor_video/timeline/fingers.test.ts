/*
 * Drives the pointer handling with made-up events on a bare event target, first through a trim
 * whose item is undone midway, then through a scrub with the same listeners still attached.
 */
import { expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { edgeMark, followFingers } from '@/gui_editor_video/timeline/fingers'
import { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { fakePlatform } from '@/platform/fake/fakePlatform'

test('an undo takes away what a finger holds, and the timeline goes on', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const film = withClips(emptyFilm(), [{ sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 9 }])
  const session = await openedFilm(film, fakePlayer())
  const lying = { label: '', startSec: 1, durationSec: 2, fps: 0 }
  session.change((now) => addItem(now, 'effectClips', lying))
  session.selected.value = session.kept.effectClips[0]!.clipId
  const view = new TimelineView(session)
  view.width = 400
  let held: string | null = 'end'
  const root = Object.assign(new EventTarget(), {
    getBoundingClientRect: () => ({ left: 0, top: 0 }),
    setPointerCapture() {},
    // Events are dispatched on this object, so it is also their target; answering only for the
    // edge mark, it never passes for a tile that could be lifted.
    closest: (mark: string) => (held && mark === `[${edgeMark}]` ? { getAttribute: () => held } : null),
  })
  const stop = followFingers(root as unknown as HTMLElement, view)
  const finger = (type: string, clientX: number) =>
    root.dispatchEvent(Object.assign(new Event(type), { pointerId: 1, button: 0, clientX, clientY: 50 }))

  finger('pointerdown', 200)
  finger('pointermove', 220)
  expect(session.isMoving).toBe(true)
  // First what moves, then what it was.
  session.step(-1)
  // With the item gone the drag is cancelled and forgotten, so the move and release below must not
  // bring it back.
  session.step(-1)
  finger('pointermove', 230)
  finger('pointerup', 230)
  expect(session.kept.effectClips).toEqual([])

  held = null
  finger('pointerdown', 200)
  // The step to 180 exceeds the slop of 8 and only starts the scrub; the 30 pixels on to 150 move
  // the film.
  for (const x of [180, 150]) finger('pointermove', x)
  finger('pointercancel', 150)
  stop()
  expect(session.playhead.value).toBeGreaterThan(0)
})
