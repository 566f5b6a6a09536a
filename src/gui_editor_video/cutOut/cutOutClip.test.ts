/*
 * Takes a matte along its path, from the start of the job to its place in the film, on a fake
 * platform whose server finishes the job when a test says so. The cases differ in what happens to
 * the film in between: it is edited, closed, split, or given another version. `platform` and
 * `session` are made anew before each test and shared by the helpers. Files and cloud documents
 * live in `platform`, so they outlast `restart` and `openAgain`, which replace the environment and
 * the session around them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, engine, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import type { VideoProjectDocument } from '@/engine/film/film'
import { noteMade } from '@/gui_editor_video/changing/carryOver'
import { cutOutClip, marksOf } from '@/gui_editor_video/cutOut/cutOutClip'
import { cutOuts } from '@/gui_editor_video/cutOut/cutOuts'
import { setCutOut, withBehind } from '@/gui_editor_video/film/edits/cutOut'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { replaceMedium, withVersion } from '@/gui_editor_video/film/edits/replace'
import { split } from '@/gui_editor_video/film/edits/split'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { filmResults, openResults } from '@/gui_editor_video/results/FilmResults'
import { resultKinds } from '@/gui_editor_video/results/resultKinds'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { HeldProject } from '@/projects/heldProject'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let session: FilmSession

/**
 * Puts a new environment around the same platform, as a new start of the app would. The tool has
 * to be added again each time, and its `videoRoute` is the route that the first test expects in
 * the job.
 */
function restart(): void {
  setEnvironment(new AppEnvironment(platform, { openThumb: async () => null } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'backgroundImage', route: '/flow/run', videoRoute: '/video/segment' }] })
}

beforeEach(async () => {
  platform = fakePlatform()
  restart()
  await platform.cloud.auth.signInAnonymously()
  const film = withClips(emptyFilm(), [{ sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 8 }])
  session = await openedFilm(film, fakePlayer())
  await platform.files.write(`${session.procFolder}clips/clip_0/0/video.mp4`, 'film')
})

const clip = () => session.kept.videoClips[0]!
/**
 * The ids come from the document paths: `jobs/abc` gives `abc`, and paths of other collections
 * give nothing.
 */
const jobs = () => platform.cloud.server.documents.paths().flatMap((path) => path.match(/^jobs\/(.*)/)?.[1] ?? [])
const finish = () => platform.cloud.server.finishJob(jobs()[0]!, new Blob(['matte']), 'mp4')
const start = () => cutOutClip(session, clip(), [{ second: 3, mask: new Blob(['mask']) }], { from: 2, to: undefined })

/**
 * The film that is passed in is the only step of the new session's history, so whatever a test
 * finds beyond it was added after the opening. `openResults` then takes up what is still waiting
 * in the folder.
 */
async function openAgain(film: VideoProjectDocument): Promise<void> {
  session = await HeldProject.open(
    session.folder,
    'videoEdit',
    async (project) => new FilmSession(project, { all: [film], at: 0 }, fakePlayer()),
  )
  openResults(session, resultKinds)
}

test('what was marked is sent, and its matte comes into the clip before what stands there already', async () => {
  await start()
  // The file lasts 8 seconds and the range begins at second 2, so the job gets 2 / 8 = 0.25, while
  // the mark keeps its second.
  expect(platform.cloud.server.documents.read(`jobs/${jobs()[0]}`)!.metadata_in).toMatchObject({
    route: '/video/segment',
    start_pos: 0.25,
    marks: [{ second: 3, mask: 'user:mask' }],
    path_in_mask: 'remote/mask.png',
    path_in_video: 'remote/video.mp4',
  })
  // The background is chosen while the job still runs. The matte that comes later has to join this
  // choice, so both `replaceKind` and the range are expected in the end.
  await vi.waitFor(() => expect(filmResults(session).workOn('clip_0', cutOuts)).toBeDefined())
  session.change((film) => setCutOut(film, 'clip_0', withBehind(clip(), { replaceKind: 'blurred' })))
  finish()
  await vi.waitFor(() => expect(clip().cutOut).toMatchObject({ replaceKind: 'blurred', rangeStartPos: 2 }))
  const { mattePath = '' } = clip().cutOut!
  expect(await (await platform.files.blob(session.procFolder + mattePath)).text()).toBe('matte')
  // The marks are not in the film: they are read from the record that lies beside the matte.
  expect(await marksOf(session, clip())).toMatchObject([{ second: 3 }])
  expect(filmResults(session).running.value).toEqual([])
})

test('a result that comes after the film was closed is in it at the next opening, once', async () => {
  await start()
  // Kept before closing, so the film that is opened later knows nothing of the matte.
  const kept = session.kept
  await session.close()
  restart()
  // The job ends while no film is open. Only the restored list of jobs learns of it, and the matte
  // has to wait there for the opening.
  finish()
  await backgroundJobs().restore()
  await vi.waitFor(() => expect(backgroundJobs().jobs[0]?.status).toBe('completed'))
  await openAgain(kept)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
  // Stepping back takes the matte out again. The notification and the short wait then give a
  // second insertion the chance to happen, and it must not.
  session.step(-1)
  backgroundJobs().notify()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(clip().cutOut).toBeUndefined()
})

test('a matte comes to every piece of its clip, also in a version without noise', async () => {
  // The copy, `clip_1`, is made before the job starts and is a clip of its own, so it gets no
  // matte. The split comes after the start and makes `clip_2`, which is a piece of what was sent
  // and gets one, although it shows version 1 by then: that version keeps the pictures.
  session.change((film) => duplicate(film, 'clip_0'))
  await start()
  session.change((film) => split(film, 'clip_0', 3))
  session.change((film) => withVersion(film, 'clip_2', { version: 1, keepsPictures: true }))
  await vi.waitFor(() => expect(filmResults(session).workOn('clip_2', cutOuts)).toBeDefined())
  finish()
  const areCutOut = () => session.kept.videoClips.map(({ clipId, cutOut }) => [clipId, cutOut?.mattePath !== undefined])
  await vi.waitFor(() =>
    expect(areCutOut()).toEqual([
      ['clip_0', true],
      ['clip_2', true],
      ['clip_1', false],
    ]),
  )
})

test('a matte finds its place in a clip that goes on beyond its edges by now', async () => {
  await start()
  // Stands in for the writing of a film, so that only the arguments of the call are looked at.
  const writeFilm = vi.fn<Engine['writeFilm']>(async () => {})
  Object.assign(engine(), { writeFilm })
  // The new frame is 1280 wide and the old picture fills it from 0.25 to 0.75, which is from 320
  // to 960: its own 640 pixels, with 320 new ones on each side.
  const box = { left: 0.25, top: 0, right: 0.75, bottom: 1 }
  const made = { version: 1, of: 0, carrying: { from: 0, box }, seconds: 8, width: 1280, height: 360 }
  // The note tells how version 1 came out of version 0. Without it nothing would say where the old
  // picture lies in the new one.
  await noteMade(session, clip(), made)
  session.change((film) => withVersion(film, 'clip_0', { ...made, sourceWidth: 1280, sourceHeight: 360, box }))
  finish()
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toMatch(/^clips\/clip_0\/1\/cut_/))
  // The film that is written still has the matte at the old width of 640, and its path is in the
  // folder of version 1, the same one that the clip now names.
  const [{ videoClips }, , path] = writeFilm.mock.lastCall!
  expect([videoClips[0]!.sourceWidth, path]).toEqual([640, session.procFolder + clip().cutOut!.mattePath])
})

test('a matte waits for a clip that was replaced, since a step back may bring that again', async () => {
  await start()
  session.change((film) =>
    replaceMedium(film, 'clip_0', { version: 1, durationSec: 3, sourceWidth: 640, sourceHeight: 360 }),
  )
  finish()
  // Waiting for the dialog makes sure that the result has come before the next line checks that
  // the clip was left alone.
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
  expect(clip().cutOut).toBeUndefined()
  session.step(-1)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
})

test('a note of an older version finds its clip', async () => {
  // This note has neither `medium` nor `others`, and no job stands behind it. The medium is taken
  // from the path, whose second part is `clip_0`.
  const path = `${session.procFolder}clips/clip_0/0/cut_5`
  await platform.files.write(
    `${path}.json`,
    JSON.stringify({ clipId: 'clip_0', version: 0, marks: [], rangeStartPos: 1 }),
  )
  await platform.files.write(`${path}.mp4`, 'matte')
  openResults(session, resultKinds)
  await vi.waitFor(() =>
    expect(clip().cutOut).toMatchObject({ mattePath: 'clips/clip_0/0/cut_5.mp4', rangeStartPos: 1 }),
  )
})

test('a film that is closed while a result comes leaves it to the next opening', async () => {
  await start()
  const { kept } = session
  const { files } = platform
  const write = files.write.bind(files)
  // The matte is really written, and closing begins right after that: the file is there, but the
  // film does not have it yet.
  const writing = vi.spyOn(files, 'write').mockImplementation(async (path, data) => {
    await write(path, data)
    if (/cut_\d+\.mp4$/.test(path)) void session.close()
  })
  finish()
  // The abort shows that closing has begun. The next line waits until it is over, and the spy goes
  // before the film is opened again, so that no later write closes the new session.
  await vi.waitFor(() => expect(session.operations.over.aborted).toBe(true))
  await session.close()
  writing.mockRestore()
  await openAgain(kept)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
})
