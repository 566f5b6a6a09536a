/*
 * Follows captions from the backend's answer to lines in the film. The first test covers parsing
 * and grouping alone; the others run a whole job on a fake platform and engine. There
 * generateCaptions has to come first, since it creates the job that finish then answers, and the
 * result reaches the session some time later, which is why the tests wait for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { groupCaptionLines, parseCaptionCues } from '@/gui_editor_video/captions/captionLines'
import { generateCaptions } from '@/gui_editor_video/captions/generateCaptions'
import { moveClip } from '@/gui_editor_video/film/edits/move'
import { addSound } from '@/gui_editor_video/film/edits/sound'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { linesOf } from '@/gui_editor_video/film/spokenWords'
import { withClips } from '@/gui_editor_video/film/testing'
import { openResults } from '@/gui_editor_video/results/FilmResults'
import { resultKinds } from '@/gui_editor_video/results/resultKinds'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { HeldProject } from '@/projects/heldProject'

const word = (text: string, startMs: number, endMs: number, cueId: number) => ({ text, startMs, endMs, cueId })
const answer = (...segments: object[]) => JSON.stringify({ segments })

test('words become lines in the order in which they are said', () => {
  // The empty segment becomes a silent word at 0 in group 0. It starts together with "a" and stays
  // behind it, because sorting keeps the order of equals.
  const cues = parseCaptionCues(answer(word('b', 500, 900, 2), word('a', 0, 400, 1), word('c', 1500, 1800, 2), {}))
  expect(groupCaptionLines(cues)).toMatchObject([
    { startSec: 0, endSec: 0.4, text: 'a' },
    { startSec: 0, endSec: 0, text: '' },
    { startSec: 0.5, endSec: 1.8, text: 'b c' },
  ])
  // Times of words count from the start of their line: "c" at 1.5 s in a line from 0.5 s gives 1.
  // The space belongs to the word before it.
  expect(groupCaptionLines(cues)[2]!.words).toEqual([
    { text: 'b ', startSec: 0, endSec: 0.4 },
    { text: 'c', startSec: 1, endSec: expect.closeTo(1.3) },
  ])
  const mixed = parseCaptionCues(
    answer(...['私は', 'Anna Lee', 'です。', 'Hi', 'you'].map((text, at) => word(text, at, at, 0))),
  )
  expect(groupCaptionLines(mixed)[0]!.text, 'spaces only where the script has them').toBe('私はAnna Leeです。Hi you')
  // Missing or null segments mean that nothing was said; any other value that is no list throws.
  for (const empty of ['[]', '{}', '{"segments":null}']) expect(parseCaptionCues(empty)).toEqual([])
  for (const damaged of ['{"segments":{}}', answer({ startMs: '1' }), answer({ text: 1 }), '{"segments":["a"]}'])
    expect(() => parseCaptionCues(damaged)).toThrow(SyntaxError)
})

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let session: FilmSession
const writeFilmSpeech = vi.fn<Engine['writeFilmSpeech']>()
const source = { sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 8 }
const look = { assetPath: 'pop.json' }

beforeEach(async () => {
  platform = fakePlatform()
  // The reset also drops calls of earlier tests, as the first call is looked at below. Something
  // has to be written at the path, since the engine makes no real sound here.
  writeFilmSpeech.mockReset().mockImplementation((_film, _folder, path) => platform.files.write(path, 'sound'))
  setEnvironment(new AppEnvironment(platform, { openThumb: async () => null, writeFilmSpeech } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'captions', videoRoute: '/video/transcribe' }] })
  await platform.cloud.auth.signInAnonymously()
  // Two clips of 8 seconds, with music under all 16, so that it would show if music were sent
  // along.
  const film = addSound(
    withClips(emptyFilm(), [source, source]),
    { path: 'assets/music/calm.m4a', label: '', durationSec: 16 },
    0,
  )
  session = await openedFilm(film, fakePlayer())
})

/**
 * Throws while there is no job, so it may only be called after generateCaptions.
 */
const job = () =>
  platform.cloud.server.documents
    .paths()
    .find((path) => path.startsWith('jobs/'))!
    .slice('jobs/'.length)
const finish = (text: string) => platform.cloud.server.finishJob(job(), new Blob([text]), 'json')
/**
 * Rounded to three decimals, because adding the 0.4 seconds after the last word can leave a tiny
 * remainder.
 */
const shown = ({ kept }: FilmSession) =>
  kept.textClips.flatMap(linesOf).map(({ line, from, to }) => `${line.text} ${from}-${+to.toFixed(3)}`)
/**
 * "one" falls into the first clip, "two" one second into the other, which begins at 8.
 */
const spoken = answer(word('one', 1000, 2000, 0), word('two', 9000, 10_000, 1))

test('captions come into the film that is there by then, and the tool that waited for them closes', async () => {
  session.begin('captions')
  await generateCaptions(session, look, 4)
  expect(writeFilmSpeech.mock.calls[0]![0].audioClips, 'music says nothing').toEqual([])
  // Moving the second clip to the front before the answer comes makes the words follow their
  // clips: "two" goes from 9 to 1, "one" from 1 to 9. Each end is 0.4 later than the word's own.
  session.change((film) => moveClip(film, 'clip_1', 0))
  finish(spoken)
  await vi.waitFor(() => expect(shown(session)).toEqual(['two 1-2.4', 'one 9-10.4']))
  await vi.waitFor(() => expect(session.state.value.tool).toBeNull())
  // Once the captions are in the film, settling removes the folder with the note and its result.
  expect(platform.files.list(`${session.procFolder}captions`, true).filter(({ folder }) => !folder)).toEqual([])
})

test('they also come when the film was closed meanwhile', async () => {
  await generateCaptions(session, look, 4)
  const { folder, steps } = session
  await session.close()
  // The answer arrives while no session is open, so it has to be found again from what the
  // project's folder holds.
  finish(spoken)
  const again = await HeldProject.open(
    folder,
    'videoEdit',
    async (project) => new FilmSession(project, steps, fakePlayer()),
  )
  openResults(again, resultKinds)
  // No clip was moved here, so both lines keep the times at which they were heard.
  await vi.waitFor(() => expect(shown(again)).toEqual(['one 1-2.4', 'two 9-10.4']))
})

test('where nobody speaks, the person reads so, and the film stays as it is', async () => {
  const before = session.kept
  await generateCaptions(session, look, 4)
  platform.cloud.server.documents.patch(`jobs/${job()}`, { status: 422, error_code: 'no_speech' })
  // Waiting for the dialog first makes sure that the failure has arrived before the film is
  // compared.
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
  // The very same object, not just an equal one: no edit was kept.
  expect(session.kept).toBe(before)
})
