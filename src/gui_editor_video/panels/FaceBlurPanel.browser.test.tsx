/*
 * Runs the face blur panel in a real browser, with a session on a fake platform and an engine
 * whose face search is a mock. Before each test one clip is stored with one of its two faces
 * already blurred, and the tool is begun on it. The tests then work through visible controls and
 * compare the film that the session shows.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { StageContext } from '@/editing/canvas/stage'
import type { Engine } from '@/engine/engine'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import { setFaceBlur } from '@/gui_editor_video/film/edits/faceBlur'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { Panel } from '@/gui_editor_video/panels/FaceBlurPanel'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/**
 * The same face at the same place for nine samples, one for each second from 0 to 8 of the clip.
 */
const seen = (x: number) => Array.from({ length: 9 }, () => ({ x, y: 50, size: 20, angle: 0, score: 0.9 }))
/**
 * The two tracks lie at x 40 and 160 of a width of 200, which makes cx 0.2 and 0.8 in the film's
 * shares.
 */
const faces: FilmFaces = {
  width: 200,
  height: 100,
  seconds: Array.from({ length: 9 }, (_, at) => at),
  tracks: [40, 160].map((x) => ({ from: 0, seen: seen(x), colours: [], covers: { from: 0, frames: [] } })),
}
const findFilmFaces = vi.fn<Engine['findFilmFaces']>(async () => faces)
let session: FilmSession

beforeEach(async () => {
  const engine = { findFilmFaces, openThumb: async () => null }
  setEnvironment(new AppEnvironment(fakePlatform(), engine as unknown as Engine))
  const film = withClips(emptyFilm(), [{ sourceWidth: 200, sourceHeight: 100, fps: 30, durationSec: 8 }])
  // Matches the first track: 40 / 200 = 0.2, 50 / 100 = 0.5, 20 / 200 = 0.1 and 20 / 100 = 0.2.
  // Change the faces above and this box must follow, or it no longer belongs to a track.
  const left = { cx: 0.2, cy: 0.5, w: 0.1, h: 0.2, t: 0 }
  const stored = { blurRadius: 40, targetFaces: [left], startTime: 2 }
  session = await openedFilm(setFaceBlur(film, 'clip_0', stored), fakePlayer())
  session.selected.value = 'clip_0'
  session.begin('faceBlur', { alone: 'clip_0', hasRange: true })
})

const show = () =>
  render(
    <StageContext value={{ overlay: document.body } as never}>
      <FilmContext value={session}>
        <Panel />
      </FilmContext>
    </StageContext>,
  )

test('it begins with what is stored; another face joins in, also with two hasty taps, and no blur shows all again', async () => {
  await show()
  const slider = page.getByRole('slider')
  await expect.element(slider).toHaveValue('40')
  // Second 2 of 8 is a quarter of the clip, and without an end time the range goes to the end.
  expect(session.range.value).toEqual({ from: 0.25, to: 1 })
  expect(session.isMoving).toBe(false)
  const config = () => session.shown.value.videoClips[0]!.faceBlurConfig

  // Face 2 has a button over the picture and a tile in the list; the last one is the tile. If both
  // clicks of the double click counted, the face would be chosen and dropped again.
  await page.getByRole('button', { name: 'Face 2' }).last().dblClick()
  expect(config()).toMatchObject({ blurRadius: 40, targetFaces: [{ cx: 0.2 }, { cx: 0.8 }], startTime: 2 })
  expect(findFilmFaces).toHaveBeenCalledOnce()

  ;(slider.element() as HTMLElement).focus()
  await userEvent.keyboard('{Home}')
  // Home sets the slider to 0, and a blur of 0 is stored as no blur at all.
  expect(config()).toBeUndefined()
  await userEvent.keyboard('{End}')
  // Both faces are back though the film held none of them in between: the panel remembered them.
  expect(config()).toMatchObject({ blurRadius: 100, targetFaces: [{}, {}] })
  // One step back leads past the 0 to the 40, so the two moves of the slider didn't become steps
  // of their own.
  session.step(-1)
  await expect.element(slider).toHaveValue('40')
})

test('whoever waits no longer leaves the tool at once, and the next search begins anew', async () => {
  // Starts without any stored blur, so the tool is left with nothing chosen.
  session.preview((film) => setFaceBlur(film, 'clip_0', { blurRadius: 0, targetFaces: [] }))
  // The search stays open until its signal aborts, like one that is cancelled half way. It can
  // return the promise from within because the mock runs later, once the constant is set.
  const given = new Promise<never>((_, reject) => {
    findFilmFaces.mockImplementationOnce((_job, { signal, onProgress } = {}) => {
      onProgress?.(0.4)
      signal!.onabort = () => reject(new PlatformError('cancelled', 'Stopped'))
      return given
    })
  })
  await show()
  await expect.element(page.getByText('40 %')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => session.state.value.tool).toBeNull()
  const [clip] = session.shown.value.videoClips
  // The mock above counted for one call, so this search reaches the usual one. Getting the faces
  // proves that the cancelled search wasn't kept as the answer.
  expect(await faceKeeper(session).find(clip!)).toBe(faces)
})
