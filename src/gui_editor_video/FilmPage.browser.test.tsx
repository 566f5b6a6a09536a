import { beforeEach, expect, test, vi } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, engine, platform, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import { updateScreenMetrics } from '@/app/screen'
import type { SoundLevels } from '@/engine/audio/soundLevels'
import type { Engine } from '@/engine/engine'
import { FilmPage } from '@/gui_editor_video/FilmPage'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { setCanvas } from '@/gui_editor_video/film/edits/canvas'
import { addSound } from '@/gui_editor_video/film/edits/sound'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import type { FilmEdit, FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { videoTools } from '@/gui_editor_video/videoTools'
import type { Metrics } from '@/platform/device'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { ValueNotifier } from '@/platform/notifier'

let session: FilmSession
let player: ReturnType<typeof fakePlayer>

/** Three clips of 4 s with a text over the first. */
beforeEach(async () => {
  const platform = fakePlatform()
  // No frame can be had from these samples, which the test of a tool that needs one builds on.
  const openMovingSamples = () => ({ at: async () => null, close: () => {} })
  // The cast lets an engine with two members pass for a whole one. A test that needs another
  // member has to add it, as the one about sound levels does.
  setEnvironment(new AppEnvironment(platform, { openThumb: async () => null, openMovingSamples } as unknown as Engine))
  appRegistry().add({ tools: videoTools })
  const clip = { sourceWidth: 1920, sourceHeight: 1080, fps: 30, durationSec: 4 }
  const text = { label: 'Hello', startSec: 1, durationSec: 2, fps: 0 }
  const film = addItem(withClips(emptyFilm(), [clip, clip, clip]), 'textClips', text)
  player = fakePlayer()
  session = await openedFilm(film, player)
  await render(
    <div style={{ position: 'fixed', inset: 0 }}>
      <FilmPage session={session} />
    </div>,
  )
  // The second clip starts 4 s after the playhead, so it stands at 395 once the timeline is laid
  // out. Before that, places counted in pixels would miss their clips.
  await expect.poll(() => leftOf(clipAt(2))).toBe(195 + 4 * 50)
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
/** The ends of a chosen clip show once the timeline has placed them. */
async function endOf(name: string): Promise<HTMLElement> {
  const end = page.getByRole('slider', { name: `End of ${name}` })
  await expect.element(end).toBeVisible()
  return end.element() as HTMLElement
}
/** By its place in the film. */
const clipAt = (place: number) => page.getByRole('button', { name: `Clip ${place} of` })
const leftOf = (item: Locator) => Math.round(item.element().getBoundingClientRect().left)
/**
 * Reads as id, start and duration, not start and end: 'clip_1 4-4' starts at 4 s and lasts 4 s. It
 * is taken from what shows, so a drag that is still going on counts too.
 */
const spans = () => session.shown.value.videoClips.map((one) => `${one.clipId} ${one.startSec}-${one.durationSec}`)
/** Once the timeline has stood still for so many frames. */
async function settled() {
  // NaN equals nothing, so the first frame can't count as still.
  let before = Number.NaN
  for (let still = 0; still < 20; still++) {
    await new Promise(requestAnimationFrame)
    // Any movement starts the count again; after it, 19 frames without a change end the loop.
    if (session.playhead.value !== before) still = 0
    before = session.playhead.value
  }
}

/** Fingers on the timeline, at places counted from its left; made-up ones cannot be captured. */
function touch(
  type: string,
  x: number,
  { y = 60, id = 1, target }: { y?: number; id?: number; target?: Element } = {},
) {
  const timeline = page.getByRole('region', { name: 'Timeline' }).element()
  timeline.setPointerCapture = () => {}
  const { left, top } = timeline.getBoundingClientRect()
  // Places count from the timeline even when the event goes to a clip or a handle inside it;
  // bubbling brings it up to the timeline from there.
  const at = { clientX: left + x, clientY: top + y, pointerId: id, pointerType: 'touch', bubbles: true }
  ;(target ?? timeline).dispatchEvent(new PointerEvent(type, at))
}

test('a trim shows the cut while the finger moves, and is one step', async () => {
  await clipAt(1).click({ position: { x: 20, y: 20 } })
  const end = await endOf('Clip 1')
  // The clip ends 4 s after the playhead line, at 195 + 4 * 50 = 395.
  touch('pointerdown', 395, { target: end })
  // Only the last place counts: 345 is 50 px before 395, which takes off one second, although the
  // finger had been as far as 320.
  for (const x of [380, 320, 345]) touch('pointermove', x)
  expect(session.shown.value.videoClips[0]!.durationSec).toBe(3)
  // The player shows the last frame that is left, one thirtieth of a second before the cut at 3 s.
  expect(player.seek.mock.lastCall![0]).toBeCloseTo(3 - 1 / 30)
  expect(session.steps.all).toHaveLength(1)
  touch('pointerup', 345)
  // The second step comes only with the lifted finger, and the next clip has closed up to 3 s.
  expect([session.steps.all.length, spans()[1]]).toEqual([2, 'clip_1 3-4'])

  // The start stays under the finger: the timeline moves instead, since a film begins at 0.
  const start = page.getByRole('slider', { name: 'Start of Clip 1' }).element()
  touch('pointerdown', 195, { target: start })
  // 50 px to the right take one second off the start, so 3 s become 2 s while the clip still
  // begins at 0.
  touch('pointermove', 245)
  await expect.poll(() => leftOf(clipAt(1))).toBe(245)
  expect(spans()[0]).toBe('clip_0 0-2')
  // A cancelled pointer gives back the 3 s and adds no step.
  touch('pointercancel', 245)
  expect([session.steps.all.length, spans()[0]]).toEqual([2, 'clip_0 0-3'])
})

test('a held clip is put elsewhere in the order; a mere movement scrolls', async () => {
  touch('pointerdown', 250, { target: clipAt(1).element() })
  // Moving before the hold has lasted long enough makes this a scroll. The first 10 px don't count
  // towards it: from 240 to 140 are 100 px, or 2 s.
  touch('pointermove', 240)
  touch('pointermove', 140)
  touch('pointercancel', 140)
  expect([session.playhead.value, spans()[0]]).toEqual([2, 'clip_0 0-4'])

  touch('pointerdown', 250, { target: clipAt(1).element() })
  // Held clips shrink to 52 px, which tells that the hold has been recognised. Moving sooner would
  // only scroll again.
  await expect.poll(() => Math.round(clipAt(2).element().getBoundingClientRect().width)).toBe(52)
  // A little more than the width of one shrunken clip brings it one place on.
  touch('pointermove', 250 + 58)
  touch('pointerup', 250 + 58)
  expect(spans()).toEqual(['clip_1 0-4', 'clip_0 4-4', 'clip_2 8-4'])
  // The moved clip is chosen, and the playhead goes to its new start.
  expect([session.selected.value, session.playhead.value]).toEqual(['clip_0', 4])
})

test('two taps let a clip fill the film at once for whoever goes on, as one step', async () => {
  // On a square canvas a clip of 1920 by 1080 leaves bands above and below, so there is something
  // to fill. This change is the second step in the history.
  session.change((film) => setCanvas(film, { width: 1000, height: 1000 }))
  const picture = page.getByTestId('things').element()
  picture.setPointerCapture = () => {}
  const { left, top, width, height } = picture.getBoundingClientRect()
  const at = { clientX: left + width / 2, clientY: top + height / 2, pointerId: 1, isPrimary: true, bubbles: true }
  // However busy the machine is.
  const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1)
  // The third press comes right behind the two taps, with nothing awaited in between, so the fill
  // must be settled by the time somebody presses again. One time stamp for all keeps the taps
  // close together however slowly they are sent.
  for (const type of ['pointerdown', 'pointerup', 'pointerdown', 'pointerup', 'pointerdown'])
    picture.dispatchEvent(new PointerEvent(type, at))
  time.mockRestore()
  // Fitted by its width, the clip is 1000 by 562.5; to cover a height of 1000 it has to grow by 16
  // / 9.
  expect(session.kept.videoClips[0]!.transform.scale).toBeCloseTo(16 / 9)
  expect(session.steps.all).toHaveLength(3)
  // Ends the press that was left open.
  picture.dispatchEvent(new PointerEvent('pointercancel', at))
})

test('the tools make way for a keyboard that lies over the page', async () => {
  const metrics = platform().device.metrics as ValueNotifier<Metrics>
  const bottom = () => page.getByRole('navigation').element().getBoundingClientRect().bottom
  const before = bottom()
  // The page itself keeps its size; only the reported height of the keyboard changes, and the
  // tools have to rise by just that much.
  metrics.value = { ...metrics.value, keyboard: 300 }
  await expect.poll(bottom).toBe(before - 300)
})

test('two fingers zoom around the place where they are', async () => {
  // The third clip starts 2 s after this playhead, so it stands 100 px beside the line. A zoom
  // around the playhead would push it away, which is what the test would notice.
  session.seek(6)
  await settled()
  const place = () => leftOf(clipAt(3))
  const before = place()
  touch('pointerdown', before - 40, { id: 1 })
  touch('pointerdown', before + 40, { id: 2 })
  // The fingers start 80 px apart and end 160 px apart, which doubles the zoom from 50 to 100.
  for (const reach of [50, 60, 80]) {
    touch('pointermove', before - reach, { id: 1 })
    touch('pointermove', before + reach, { id: 2 })
  }
  await expect.poll(() => session.zoom.value).toBe(100)
  await expect.poll(place).toBe(before)
  touch('pointerup', before - 80, { id: 1 })
  touch('pointerup', before + 80, { id: 2 })
  // After the fingers have left, the zoom comes to rest at 99, and the place between them must
  // hold through that as well.
  await expect.poll(() => session.zoom.value).toBe(99)
  await expect.poll(place).toBe(before)
})

test('an item moves in time and catches the edges of others, and cuts; rows open with a tap', async () => {
  await button('Hello').click()
  expect(session.selected.value).toBe('overlay_0')
  const lifted = vi.spyOn(platform().device, 'vibrate')
  const moveBy = async (pixels: number) => {
    // A timeline that still glides would carry the item away from under the press.
    await settled()
    // Forgets the vibration of an earlier move, so that the one awaited below belongs to this
    // hold.
    lifted.mockClear()
    touch('pointerdown', 220, { target: button('Hello').element() })
    // The vibration tells that the item is lifted; only from then on does a movement carry it.
    await expect.poll(() => lifted.mock.calls).toEqual([['medium']])
    touch('pointermove', 220 + pixels)
    touch('pointerup', 220 + pixels)
    return session.kept.textClips[0]!.startSec
  }
  // The text starts at 1 s, and 45 px back would leave it at 0.1 s, but the start of the film is
  // near enough to catch it. The next move would bring it to 1.9 s and its end to 3.9 s, where the
  // cut at 4 s catches that end.
  expect(await moveBy(-45)).toBe(0)
  // Its end comes to the end of the first clip.
  expect(await moveBy(2 * 50 - 5)).toBe(2)
})

test('a finger at the edge of the screen brings the end of a text to that of the film, and no further', async () => {
  await button('Hello').click()
  await settled()
  const end = await endOf('Hello')
  const place = () => end.getBoundingClientRect().left + end.offsetWidth / 2
  touch('pointerdown', place(), { target: end })
  // The finger does not move again after this. The timeline has to go on scrolling beneath it by
  // itself, hence the long timeout below.
  touch('pointermove', 388)
  // The text starts at 1 s and the film ends at 12 s, so 11 s is the longest it can get here.
  await expect.poll(() => session.shown.value.textClips[0]!.durationSec, { timeout: 10_000 }).toBe(11)
  // It has caught the end of the film: now it comes under the finger, and stays there.
  await expect.poll(() => Math.round(place())).toBe(388)
  // Gives a timeline that failed to stop the time to drift away from the finger.
  for (let frames = 0; frames < 20; frames++) await new Promise(requestAnimationFrame)
  expect(Math.round(place())).toBe(388)
  touch('pointerup', 388)
})

test('keys play, step, choose, trim, move and delete', async () => {
  await userEvent.keyboard(' ')
  expect(player.state.value).toBe('playing')
  await userEvent.keyboard(' ')
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  // Each arrow goes one frame of a thirtieth of a second; the fake player has not moved the
  // playhead while it played.
  expect(session.playhead.value).toBeCloseTo(2 / 30)
  ;(clipAt(2).element() as HTMLElement).focus()
  // Enter chooses the clip that has the focus, and the arrow with Shift puts it one place later.
  await userEvent.keyboard('{Enter}{Shift>}{ArrowRight}{/Shift}')
  // The sixth character of a span is the number in the clip's id, so this reads the order: the
  // second clip has become the last.
  expect(spans().map((span) => span[5])).toEqual(['0', '2', '1'])
  ;(await endOf('Clip 3')).focus()
  await userEvent.keyboard('{PageDown}')
  // One press takes off 30 steps of 0.034 s, which leaves 2.98 s.
  await expect.poll(() => session.kept.videoClips[2]!.durationSec).toBeCloseTo(4 - 30 * 0.034)
  await userEvent.keyboard('{Delete}')
  expect(spans()).toHaveLength(2)
  // The button that was clicked has the focus, but the key is meant for the film.
  await button('Undo').click()
  // If the space bar clicked Undo once more, this place in the history would change.
  const { at } = session.steps
  await userEvent.keyboard(' ')
  expect([player.state.value, session.steps.at]).toEqual(['playing', at])
})

test('tools act on what shows; a film keeps its last clip', async () => {
  await button('Edit').click()
  // At 0 s there is nothing before the playhead that could be split off.
  await expect.element(button('Split')).toBeDisabled()
  session.seek(1)
  await button('Split').click()
  // The part after the cut gets a new id and is the one chosen.
  expect([spans().length, session.selected.value]).toEqual([4, 'clip_3'])
  await button('Undo').click()
  // The chosen part is gone with the undone step, so the choice goes to the clip under the
  // playhead.
  expect([spans().length, session.selected.value]).toEqual([3, 'clip_0'])
  await button('Delete').click()
  // At the new cut, not as far into the next clip.
  expect(session.playhead.value).toBe(0)
  await button('Delete').click()
  // Two of the three clips are deleted by now, and the last one has to stay.
  await expect.element(button('Delete')).toBeDisabled()
})

test('what the open tools are for comes forward, also after the phone was turned', async () => {
  // Names those of the three timeline rows that are there, in a fixed order, so that one
  // comparison tells which are hidden.
  const rows = () => ['Hello', 'Add Audio', 'Add Effect'].filter((name) => button(name).elements().length)
  const back = () => page.getByRole('navigation').getByRole('button', { name: 'Back' }).click()
  await expect.poll(rows).toEqual(['Hello', 'Add Audio', 'Add Effect'])
  await button('Text').click()
  await expect.poll(rows).toEqual(['Hello'])
  updateScreenMetrics({ width: 844, height: 390, safe: { top: 0, right: 0, bottom: 0, left: 0 } })
  // Waits for the layout of the turned phone to be drawn; turning back at once might never show
  // it.
  await expect.element(button('Stickers')).toBeVisible()
  updateScreenMetrics({ width: 390, height: 844, safe: { top: 0, right: 0, bottom: 0, left: 0 } })
  await back()
  await expect.poll(rows).toEqual(['Hello', 'Add Audio', 'Add Effect'])

  // An empty row opens its tools, and once those are there the first of them.
  await button('Add Audio').click()
  await expect.poll(rows).toEqual(['Add Audio'])
  // The first tap only opens the menu for sounds; it takes the second to open a tool.
  expect(session.state.value.tool).toBeNull()
  await button('Add Audio').click()
  expect(session.state.value.tool?.kind).toBe('addAudio')
  await session.abort()
  await back()

  // The tools for clips have the one under the playhead, but while the film plays nobody wants its frame.
  session.seek(5)
  await button('Edit').click()
  // At 5 s the playhead is within the second clip, which lasts from 4 to 8 s.
  expect(session.selected.value).toBe('clip_1')
  await button('Play').click()
  expect(session.selected.value).toBeNull()
  await button('Pause').click()
  expect(session.selected.value).toBe('clip_1')
  await back()
  expect(session.selected.value).toBeNull()
})

test('an open tool keeps what it works on: only what came since it was opened can be taken back', async () => {
  await clipAt(1).click()
  await button('Duplicate').click()
  await button('Volume').click()
  // Duplicating has added a step, but it lies before the opening of the tool and is out of reach
  // for now.
  await expect.element(button('Undo')).toBeDisabled()
  await button('Add keyframe').click()
  await button('Undo').click()
  // Undo took back the keyframe alone: the duplicate, the fourth clip, is still there.
  expect([session.selectedItem?.item.keyframeTimes, spans().length]).toEqual([[], 4])
  await expect.element(button('Undo')).toBeDisabled()
  await button('Cancel').click()
  await button('Undo').click()
  // With the tool closed, Undo reaches the duplicate again.
  expect(spans()).toHaveLength(3)
})

test('a clip that a tool works on shows alone, in its own time, and nothing else changes meanwhile', async () => {
  session.seek(5)
  session.begin('motion', { alone: 'clip_1', hasRange: true })
  expect(player.show.mock.lastCall![1].only).toBe('clip_1')
  // The player now counts in the clip's own time: 5 s in the film less a start of 4 s makes 1 s.
  expect([player.seek.mock.lastCall![0], session.range.value]).toEqual([1, { from: 0, to: 1 }])
  session.seek(99)
  // The playhead cannot leave the clip. 99 s becomes its end, which is 8 s in the film and 4 s for
  // the player.
  expect([session.playhead.value, player.seek.mock.lastCall![0]]).toEqual([8, 4])
  ;(clipAt(1).element() as HTMLElement).click()
  // A click on another clip does nothing while one is worked on alone.
  expect(session.selected.value).toBeNull()
  await session.abort()
  // With the tool gone the player shows the whole film and counts in its time again, so the same
  // place is 8 s.
  expect([player.show.mock.lastCall![1].only, player.seek.mock.lastCall![0]]).toEqual([undefined, 8])
})

test('a handle stays under its finger, wherever that has met it', async () => {
  // The factor 16 / 9 makes the box square on a picture of that shape, since its sides are shares
  // of different lengths.
  const place = { posX: 0.4, posY: 0.3, sizeW: 0.2, sizeH: (0.2 * 16) / 9, rotation: 0 }
  session.change((film) => addItem(film, 'textClips', { label: 'A', startSec: 0, durationSec: 3, fps: 0, place }))
  session.selected.value = 'overlay_1'
  await expect.element(page.getByTitle('Turn and scale')).toBeVisible()
  const handle = page.getByTitle('Turn and scale').element()
  handle.setPointerCapture = () => {}
  const middle = () => {
    const { left, top, width, height } = handle.getBoundingClientRect()
    return { x: left + width / 2, y: top + height / 2 }
  }
  const from = middle()
  // Nearly in the middle of the small box.
  for (const [type, by] of [
    ['pointerdown', -18],
    ['pointermove', 0],
    ['pointermove', 12],
  ] as const)
    handle.dispatchEvent(new PointerEvent(type, { clientX: from.x + by, clientY: from.y + by, bubbles: true }))
  // The finger went from -18 to 12, so the handle has to move by 30. Coming to 12 would mean that
  // it had jumped to the finger.
  await expect.poll(() => Math.round(middle().x - from.x)).toBe(30)
  expect(middle().y - from.y).toBeCloseTo(30, 0)
})

test('what a tool only tries can be placed on the picture, and stays there while the tool goes on', async () => {
  const picture = page.getByTestId('things').element()
  picture.setPointerCapture = () => {}
  const { left, top, width, height } = picture.getBoundingClientRect()
  const drag = (type: string, x: number, y: number) =>
    picture.dispatchEvent(
      new PointerEvent(type, {
        clientX: left + width / 2 + x,
        clientY: top + height / 2 + y,
        isPrimary: true,
        bubbles: true,
      }),
    )
  const place = { posX: 0.4, posY: 0.4, sizeW: 0.2, sizeH: 0.2, rotation: 0 }
  // Makes an edit rather than a film, so that each preview can be worked out afresh from the film
  // it is given.
  const text = (label: string): FilmEdit => {
    return (film) => addItem(film, 'textClips', { label, startSec: 0, durationSec: 3, fps: 0, place })
  }
  session.begin('addSticker')
  session.preview(text('A'))
  // The text from the setup is overlay_0, so the tried one gets the next number.
  session.selected.value = 'overlay_1'
  const handle = page.getByRole('group', { name: 'A', exact: true })
  await expect.element(handle).toBeVisible()
  for (const [type, x] of [
    ['pointerdown', 0],
    ['pointermove', 30],
    ['pointermove', 60],
  ] as const)
    drag(type, x, 0)
  const { posX } = session.selectedItem!.item.place
  // 60 px on a picture 374 px wide are a share of about 0.16, which brings the text from 0.4 to
  // about 0.56.
  expect(posX).toBeCloseTo(0.4 + 60 / 374, 1)
  // The new preview asks for 0.4 again and comes while the finger is still down, yet the place it
  // was dragged to wins.
  session.preview(text('AB'))
  expect([session.selectedItem!.item.label, session.selectedItem!.item.place.posX]).toEqual(['AB', posX])
  drag('pointerup', 60, 0)
  // Neither trying nor dragging adds a step; only confirming does.
  expect(session.steps.all).toHaveLength(1)
  await session.confirm()
  expect([session.steps.all.length, session.kept.textClips[1]!.place.posX]).toEqual([2, posX])

  // The next one has nothing of that any more, and goes with its tool.
  session.begin('addSticker')
  session.preview(text('C'))
  session.selected.value = 'overlay_2'
  // A new tool starts from the place in its own edit, without the shift made in the one before.
  expect(session.selectedItem!.item.place.posX).toBe(0.4)
  await session.abort()
  expect([session.selected.value, session.steps.all.length]).toEqual([null, 2])
})

const slider = (name: string) => page.getByRole('slider', { name, exact: true })

test('a value changes for the whole clip, or at the keyframe that the playhead is near', async () => {
  session.selected.value = 'clip_0'
  session.begin('opacity')
  await slider('Opacity').fill('40')
  await session.confirm()
  // Without keyframes the value belongs to the clip as a whole.
  expect(session.kept.videoClips[0]!.opacity).toBe(40)
  for (const seconds of [1, 3]) {
    session.seek(seconds)
    await button('Add keyframe').click()
  }

  // Nine pixels beside it the playhead goes there first.
  session.seek(2.82)
  session.begin('opacity')
  await expect.element(slider('Opacity')).toHaveValue('40')
  await slider('Opacity').fill('90')
  expect(session.playhead.value).toBe(3)
  session.seek(2)
  // Halfway between 40 at 1 s and 90 at 3 s the value is 65.
  await expect.element(slider('Opacity')).toHaveValue('65')
  await slider('Opacity').fill('20')
  await button('Apply').click()
  // Setting a value at 2 s, where there was no keyframe, has made one between the two others.
  expect(session.kept.videoClips[0]!.keyframes.opacity!.map(({ value }) => value)).toEqual([40, 20, 90])
  // The clip's own value stays as it was before there were keyframes.
  expect(session.kept.videoClips[0]!.opacity).toBe(40)
})

test('an open tool goes over to whatever is tapped, and keeps what it has set', async () => {
  session.change((film) => addSound(film, { path: 'audio/song.mp3', label: 'Song', durationSec: 8 }, 0))
  session.seek(2)
  session.selected.value = 'clip_0'
  session.begin('opacity')
  await slider('Opacity').fill('40')
  await clipAt(2).click({ position: { x: 40, y: 20 } })
  // The panel now shows the value of the second clip, not the 40 just set on the first.
  await expect.element(slider('Opacity')).toHaveValue('100')
  await slider('Opacity').fill('70')
  await button('Cancel').click()
  // Going over to another clip has settled the 40, so Cancel drops only the 70.
  expect(session.kept.videoClips.map(({ opacity }) => opacity)).toEqual([40, 100, 100])
  // Whoever scrolls on goes on with the clip that shows then.
  session.begin('opacity')
  // At 50 px a second, 300 px are 6 s, enough to reach the third clip, which starts at 8 s.
  const [wheel, timeline] = [{ deltaX: 300, bubbles: true }, page.getByRole('region', { name: 'Timeline' })]
  timeline.element().dispatchEvent(new WheelEvent('wheel', wheel))
  await expect.poll(() => session.selected.value).toBe('clip_2')
  await slider('Opacity').fill('20')
  expect([session.shown.value.videoClips[2]!.opacity, session.playhead.value > 8]).toEqual([20, true])
  // Nobody sees through a sound: it is only chosen.
  session.begin('opacity')
  document.querySelector<HTMLElement>('[data-item=audio_0]')!.click()
  expect([session.selected.value, session.state.value.tool]).toEqual(['audio_0', null])
})

test('a sound becomes as loud as it can once that is known, also when the tool is left on the way', async () => {
  // Lets the test hold the levels back until the button has been clicked.
  const levels = new Deferred<SoundLevels>()
  // Every test gets an engine of its own, so this needs no undoing.
  Object.assign(engine(), { readSoundLevels: () => levels.promise })
  session.change((film) => addSound(film, { path: 'audio/song.mp3', label: 'Song', durationSec: 8 }, 0))
  session.selected.value = 'audio_0'
  session.begin('audioVolume')
  await button('Full volume').click()
  levels.complete({ values: new Uint8Array(), peak: 20_000 })
  await expect.poll(() => session.shown.value.audioClips[0]!.audioVolume).toBeGreaterThan(100)
  await session.confirm()
  // At a peak of 20,000, 163 percent gives 32,600, while 164 would give 32,800 and pass the 16-bit
  // limit of 32,767.
  expect(session.kept.audioClips[0]!.audioVolume).toBe(163)
})

test('what low controls are for stays in sight above them', async () => {
  // Both sounds last from 0 to 8 s, so they overlap in time, and there is more to fit above the
  // controls.
  for (const label of ['Song', 'Voice'])
    session.change((film) => addSound(film, { path: `audio/${label}.mp3`, label, durationSec: 8 }, 0))
  await button('Voice').click({ position: { x: 40, y: 20 } })
  session.begin('audioVolume')
  await expect.element(slider('Volume')).toBeVisible()
  const below = () => slider('Volume').element().closest('[data-room]')!.getBoundingClientRect().top
  // The lower edge of the sound may pass the top of the controls by a pixel at most, which allows
  // for rounding.
  await expect.poll(() => button('Voice').element().getBoundingClientRect().bottom - below()).toBeLessThanOrEqual(1)
})

test('a sound fades at both ends, whichever was set last', async () => {
  session.change((film) => addSound(film, { path: 'audio/song.mp3', label: 'Song', durationSec: 8 }, 0))
  session.selected.value = 'audio_0'
  session.begin('audioFade')
  await slider('Fade In').fill('20')
  await slider('Fade Out').fill('30')
  await button('Apply').click()
  // The sliders count in tenths of a second, so 20 and 30 become 2 and 3 s; setting the second
  // must not wipe out the first.
  expect(session.kept.audioClips[0]).toMatchObject({ audioFadeInSec: 2, audioFadeOutSec: 3 })
})

test('a tune that is tried lies on the timeline; without values, or cancelled, there is none', async () => {
  session.seek(5)
  session.begin('videoTune')
  await slider('Brightness').fill('20')
  // The tune takes its start and length from the clip under the playhead, here the one from 4 to 8
  // s.
  expect(session.selectedItem?.item).toMatchObject({ startSec: 4, durationSec: 4, tuneValues: { brightness: 20 } })
  await slider('Brightness').fill('0')
  // A brightness of 0 changes nothing, so the item goes away instead of lying there empty.
  expect([session.selectedItem, session.isMoving]).toEqual([null, false])
  await slider('Brightness').fill('-10')
  await button('Cancel').click()
  expect([session.selected.value, session.kept.filterClips]).toEqual([null, []])
})

test('speed begins with what a clip has, and does not multiply', async () => {
  session.selected.value = 'clip_0'
  const speed = (name: string) => page.getByRole('radio', { name })
  // Each round begins with the speed that the one before applied. Durations always come from the
  // original 4 s: 4x after 2x gives 1 s, where multiplying would give half a second.
  for (const [before, next, seconds] of [
    ['1x', '2x', 2],
    ['2x', '4x', 1],
    ['4x', '1x', 4],
  ] as const) {
    session.seek(0)
    session.begin('motion', { alone: 'clip_0', hasRange: true })
    await expect.element(speed(before)).toBeChecked()
    await speed(next).click()
    await button('Apply').click()
    expect(session.kept.videoClips[0]!.durationSec).toBeCloseTo(seconds)
  }
})

test('whoever confirms while the film still changes its shape gets the shape', async () => {
  await button('Aspect Ratio').click()
  await button('9:16').click()
  // Nothing is awaited between the click and this, so the change of shape may still be under way.
  await session.confirm()
  expect([session.kept.canvasWidth, session.kept.canvasHeight]).toEqual([1080, 1920])
  expect(session.isMoving).toBe(false)
})

test('a new effect gives way to the next one that is tried; a chosen one is replaced, or stays as it was', async () => {
  const effects = () => session.shown.value.effectClips.map(({ clipId, label }) => `${clipId} ${label}`)
  const look = (name: string) => page.getByRole('region', { name: 'Add Effect' }).getByRole('button', { name })
  // This is the very end of the film, where nothing could follow the playhead; the effect
  // therefore starts earlier, at 9 s.
  session.seek(12)
  session.begin('addEffect')
  await look('Lens flare').click()
  await look('Sparkle').click()
  // The second look has taken the place of the first, and there is still a single effect.
  expect([effects(), session.selectedItem?.item.startSec]).toEqual([['effect_0 Sparkle'], 9])
  await button('Apply').click()
  await button('Replace').click()
  await expect.element(look('Sparkle')).toHaveAttribute('aria-pressed', 'true')
  await look('Lens flare').click()
  expect(effects()).toEqual(['effect_0 Lens flare'])
  await button('Cancel').click()
  // Cancelling brings back the look that was applied, and the effect stays chosen.
  expect([effects(), session.selected.value]).toEqual([['effect_0 Sparkle'], 'effect_0'])
})

test('a cut becomes a transition and a cut again', async () => {
  ;(page.getByRole('button', { name: 'Transition' }).first().element() as HTMLElement).click()
  await page.getByRole('button', { name: 'Push up' }).click()
  // A transition lets the two clips overlap, here by half a second, so the second one starts
  // earlier by that much.
  expect(spans()[1]).toBe('clip_1 3.5-4')
  // 100 on the slider is an overlap of one second.
  await slider('Duration').fill('100')
  expect(spans()[1]).toBe('clip_1 3-4')
  await button('None').click()
  expect(spans()[1]).toBe('clip_1 4-4')

  // One that cannot be read, as without a connection, is taken back.
  const { files } = platform()
  // Bound before the method is replaced, so that all other files can still be read through it.
  const read = files.blob.bind(files)
  vi.spyOn(files, 'blob').mockImplementation((path) =>
    path.endsWith('/cards.glsl') ? Promise.reject(new Error('offline')) : read(path),
  )
  await page.getByRole('button', { name: 'Push up' }).click()
  await page.getByRole('button', { name: 'Cards' }).click()
  // The failure arrives later, so this waits until the earlier transition with its half second is
  // back.
  await expect.poll(() => spans()[1]).toBe('clip_1 3.5-4')
  expect(session.shown.value.videoClips[0]!.transition?.shaderPath).toContain('push_up')
})

test('a tool that can do nothing without a frame closes when that cannot be read', async () => {
  session.selected.value = 'clip_0'
  session.begin('outPaint', { alone: 'clip_0' })
  // The samples from the setup yield no frame, so the tool has to close by itself.
  await expect.poll(() => session.state.value.tool).toBeNull()
})
