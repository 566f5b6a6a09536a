/*
 * Follows a cut-out from the marks to the matte in the clip, with a fake platform as disk and
 * server. The tests start a job, change, close or reopen the film around it, let the server
 * deliver, and then check the clip's `cutOut`. `platform` and `session` are set anew before each
 * test, and the helpers read them only when called, so they also follow a reopened film.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import type { VideoProjectDocument } from '@/engine/film/film'
import { cutOutJobs } from '@/gui_editor_video/cutting/cutOutJobs'
import { setCut, withBehind } from '@/gui_editor_video/film/edits/cutOut'
import { withVersion } from '@/gui_editor_video/film/edits/replace'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { HeldProject } from '@/projects/heldProject'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let session: FilmSession

/**
 * Puts a new environment over the same platform: files and server documents stay, while what lives
 * only in memory, such as the tracked jobs, begins empty, as after a reload of the page.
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
const jobs = () => platform.cloud.server.documents.paths().flatMap((path) => path.match(/^jobs\/(.*)/)?.[1] ?? [])
const finish = () => platform.cloud.server.finishJob(jobs()[0]!, new Blob(['matte']), 'mp4')
const start = () =>
  cutOutJobs(session).start(clip(), [{ second: 3, mask: new Blob(['mask']) }], { from: 2, to: undefined })

async function openAgain(film: VideoProjectDocument): Promise<void> {
  session = await HeldProject.open(
    session.folder,
    'videoEdit',
    async (project) => new FilmSession(project, { all: [film], at: 0 }, fakePlayer()),
  )
  // Building the object is enough: its constructor looks through the records on disk once and
  // takes any matte that has come meanwhile.
  cutOutJobs(session)
}

test('what was marked is sent, and its matte comes into the clip before what stands there already', async () => {
  await start()
  // The clip's file lasts 8 seconds and the range begins at second 2, so 2 / 8 is sent as 0.25.
  expect(platform.cloud.server.documents.read(`jobs/${jobs()[0]}`)!.metadata_in).toMatchObject({
    route: '/video/segment',
    start_pos: 0.25,
    marks: [{ second: 3, mask: 'user:mask' }],
    path_in_mask: 'remote/mask.png',
    path_in_video: 'remote/video.mp4',
  })
  await vi.waitFor(() => expect(cutOutJobs(session).running.value.has('clip_0')).toBe(true))
  // What stands behind is chosen while the job still runs, so the matte has to join the existing
  // `cutOut` and not replace it.
  session.change((film) => setCut(film, 'clip_0', withBehind(clip(), { replaceKind: 'blurred' })))
  finish()
  await vi.waitFor(() => expect(clip().cutOut).toMatchObject({ replaceKind: 'blurred', rangeStartPos: 2 }))
  const { mattePath = '' } = clip().cutOut!
  expect(await (await platform.files.blob(session.procFolder + mattePath)).text()).toBe('matte')
  expect(await cutOutJobs(session).marksOf(clip())).toMatchObject([{ second: 3 }])
  expect(cutOutJobs(session).running.value.size).toBe(0)
})

test('a result that comes after the film was closed is in it at the next opening, once', async () => {
  await start()
  const kept = session.kept
  await session.close()
  restart()
  finish()
  await backgroundJobs().restore()
  await vi.waitFor(() => expect(backgroundJobs().jobs[0]?.status).toBe('completed'))
  await openAgain(kept)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
  // The step back takes the matte out again. The look that `notify` sets off must not put it back:
  // its record is done, or a later step of the history still holds that matte.
  session.step(-1)
  backgroundJobs().notify()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(clip().cutOut).toBeUndefined()
})

test('a clip that has become another one meanwhile stays as it is', async () => {
  await start()
  // The record keeps the version the clip had at the start. With another one active, `#show`
  // leaves the film alone but counts the result as settled, so its job is no longer tracked.
  session.change((film) => withVersion(film, 'clip_0', { version: 1 }))
  finish()
  await vi.waitFor(() => expect(backgroundJobs().jobs).toEqual([]))
  expect(clip().cutOut).toBeUndefined()
})

test('a matte waits for a clip that was deleted, since a step back may bring that again', async () => {
  await start()
  // An earlier step still has the clip, so `#show` answers false and the record stays open. The
  // step back then fires `session.changes`, which starts another look.
  session.change((film) => ({ ...film, videoClips: [] }))
  finish()
  await vi.waitFor(() => expect(backgroundJobs().jobs[0]?.status).toBe('completed'))
  session.step(-1)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
})

test('a film that is closed while a result comes leaves it to the next opening', async () => {
  await start()
  const { kept } = session
  // What still reads for this film must not close the next one.
  const closed = session
  const { files } = platform
  const read = files.read.bind(files)
  const isMatte = ({ path }: { path: string }) => /cut_\d+\.mp4$/.test(path)
  // Closes the film between the reading of a record and the taking of its matte. Reads from before
  // the matte is on disk pass through unchanged.
  const reading = vi.spyOn(files, 'read').mockImplementation(async (path) => {
    const bytes = await read(path)
    const hasCome = files.list(`${session.procFolder}clips`, true).some(isMatte)
    if (hasCome && /cut_\d+\.json$/.test(path)) await closed.close()
    return bytes
  })
  finish()
  await vi.waitFor(() => expect(session.operations.over.aborted).toBe(true))
  await session.close()
  reading.mockRestore()
  await openAgain(kept)
  await vi.waitFor(() => expect(clip().cutOut?.mattePath).toBeDefined())
})
