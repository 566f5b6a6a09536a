/*
 * Runs the hook in a real browser together with the range bar, on one clip of 8 seconds that
 * starts the film. The bar and the hook share the session: a click moves its playhead, and the
 * hook takes the frame over once the playhead has rested for its settling time. The output shows
 * the rounded second, which the test waits for.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { useMarkedSecond } from '@/gui_editor_video/marking/useMarkedSecond'
import { RangeBar } from '@/gui_editor_video/range/RangeBar'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let session: FilmSession
const left = vi.fn()

function Marked() {
  const { second } = useMarkedSecond(session.kept.videoClips[0]!, false, left)
  return (
    <div style={{ inlineSize: 300 }}>
      <RangeBar />
      <output>{Math.round(second)}</output>
    </div>
  )
}

beforeEach(async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), { openThumb: async () => null } as unknown as Engine))
  const film = withClips(emptyFilm(), [{ sourceWidth: 200, sourceHeight: 100, fps: 30, durationSec: 8 }])
  session = await openedFilm(film, fakePlayer())
})

test('a finger between the ends goes to another frame; one that moves an end comes back to it', async () => {
  await render(
    <FilmContext value={session}>
      <Marked />
    </FilmContext>,
  )
  session.range.value = { from: 0, to: 1 }
  await expect.element(page.getByRole('slider').first()).toBeVisible()
  const bar = page.getByRole('slider').first().element().parentElement!
  const { width, height } = bar.getBoundingClientRect()
  // Half of the bar is second 4 of 8. The range stays as it was, so the hook takes the new frame
  // and calls `left` once for the old one.
  await page.elementLocator(bar).click({ position: { x: width / 2, y: height / 2 } })
  await expect.element(page.getByRole('status')).toHaveTextContent('4')
  expect(session.range.value).toEqual({ from: 0, to: 1 })
  expect(left).toHaveBeenCalledOnce()

  // With a bar 300 wide this is 270 / 300 = 0.9 of the clip, so 7.2 seconds, shown as 7.
  await page.elementLocator(bar).click({ position: { x: width - 30, y: height / 2 } })
  await expect.element(page.getByRole('status')).toHaveTextContent('7')
  // The seek has to follow without an await: the hook checks in a microtask whether the playhead
  // moved with the range, and only then returns to 7.2.
  session.range.value = { from: 0.25, to: 1 }
  session.seek(2)
  await vi.waitFor(() => expect(Math.round(session.playhead.value)).toBe(7))
})
