/*
 * Runs jobs from request to result against a fake platform, with the test playing the backend. A
 * run uploads its inputs, adds a document under jobs/ and leaves backgroundJobs to watch it; the
 * test then patches, finishes or fails that document and waits until the job record and the files
 * have followed. Before each test there is a new platform with an anonymous user, 1000 credits and
 * one source file. Restarting keeps that platform and replaces the app on top of it, which
 * separates what is stored from what is merely in memory. The last tests check how results are
 * named and prompts are filled, without any job.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { InsufficientCreditsError, JobCancelledException, JobFailedException } from '@/app/errors'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import { signIn } from '@/app/session'
import type { JobStep } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { jobProgress } from '@/jobs/jobProgress'
import { outputPathForUrl } from '@/jobs/paths'
import { readPendingJobs } from '@/jobs/pendingJobs'
import { fillPromptPlaceholders, fillStepPrompts } from '@/jobs/prompts'
import { repeatJob, runJobForResult, runTrackedJob } from '@/jobs/runJob'
import { isStandInResult, shortfallAt } from '@/jobs/standIns'
import { deleteProject, renameProject } from '@/media/projects/projectChanges'
import { type WireMap, wireTime } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { signedDriver } from '@/storage/drivers'

type TestPlatform = ReturnType<typeof fakePlatform<Record<never, never>>>
/**
 * Both variables are assigned anew before each test. The helpers below read them when they are
 * called, so they must not be called while the tests are still being collected.
 */
let platform: TestPlatform
let server: TestPlatform['cloud']['server']

/** The same device with the app opened anew. */
const restart = () => {
  // Files, session and server documents belong to the platform and live on; what the environment
  // held in memory is gone. Jobs from before show up again once restore() has run.
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // The new environment needs its tool again before a job can start. The price of 10 is what later
  // tests count on: it is sent as creditdata, 9 credits are too few and 10 are enough.
  appRegistry().add({ tools: [{ kind: 'enhance', price: 10, route: '/flow/run' }] })
}

/**
 * Looked up at each call, because some tests change the account halfway. It throws while nobody is
 * signed in.
 */
const uid = () => platform.cloud.auth.user.value!.uid
/**
 * Goes to whoever is signed in at that moment: after a change of account, the new user has to be
 * given credits separately.
 */
const setCredits = (credits: number) => server.documents.patch(`userCredit/${uid()}`, { pro_gift: credits })
const jobDocuments = () => server.documents.paths().filter((path) => path.startsWith('jobs/'))
const sentBy = (id: string) => server.documents.read(`jobs/${id}`)!.metadata_in as WireMap
const picture = (name: string) => new Blob([name], { type: 'image/png' })
const textOf = async (path: string) => new TextDecoder().decode(await platform.files.read(path))
/**
 * Tries again until the value is truthy, as news from the server arrives asynchronously. A 0 or an
 * empty string counts as not yet.
 */
const until = (what: () => unknown) => vi.waitFor(() => expect(what()).toBeTruthy())

// The order matters: the environment is built on the platform, and setCredits needs the uid that
// signing in brings.
beforeEach(async () => {
  platform = fakePlatform()
  server = platform.cloud.server
  restart()
  await platform.cloud.auth.signInAnonymously()
  setCredits(1000)
  await platform.files.write('projects/1/source.png', 'me')
})

/**
 * Without arguments, each call asks for exactly the same thing. Calls at the same time therefore
 * become one job, while calls after one another make separate ones.
 */
const enhance = (uploads: Record<string, string> = { 'image.png': 'projects/1/source.png' }) =>
  runTrackedJob('enhance', { project: 'projects/1/', uploads, steps: [{ engine: 'x', prompt: 'sharper' }] })

describe('a job in the background', () => {
  it('sends its request with price, inputs and place of the result', async () => {
    const job = await enhance()
    expect(sentBy(job.id)).toMatchObject({
      user_id: uid(),
      route: '/flow/run',
      quantity: 1,
      app_name: 'tavimo',
      path_in_image: 'remote/image.png',
      creditdata: 10,
      output_path: job.outputPath,
      steps: [{ engine: 'x', prompt: 'sharper' }],
    })
    // The place is fixed before the result exists, so its ending is a guess that the finished file
    // may correct.
    expect(job.outputPath).toMatch(/^projects\/1\/proc\/\d+\.png$/)
    // The request names the input as remote/image.png, without the user; in the store it lies
    // below the folder of the uid.
    expect(await server.file(`${uid()}/remote/image.png`)!.text()).toBe('me')
  })

  it('shows estimate and progress, then has the result under the ending that it came with', async () => {
    const { id, outputPath } = await enhance()
    server.documents.patch(`jobs/${id}`, { status: 100 })
    await until(() => backgroundJobs().job(id)?.status === 'held')
    // A start 75 seconds ago puts the job in the middle of its estimate without any waiting or
    // fake timers.
    const createdMs = Date.now() - 75_000
    backgroundJobs().update(id, { createdAt: new Date(createdMs) })
    const tell = (seconds: number) => {
      const createdAt = wireTime(createdMs)
      server.documents.patch(`jobs/${id}`, { status: 103, createdAt, estimated_process_time: seconds })
      // The expected end counts from the creation of the job, not from when the estimate arrived:
      // with 100 seconds it lies 25 seconds ahead.
      return until(() => backgroundJobs().job(id)?.expectedEnd?.getTime() === createdMs + seconds * 1000)
    }
    await tell(100)
    expect(backgroundJobs().job(id)!.status).toBe('processing')
    // 75 of 100 seconds are over. jobProgress would make 0.85 * 0.75 of that, about 0.64, so the
    // bound of 0.7 fits the record's own progress and not the share that jobProgress works out.
    expect(backgroundJobs().job(id)!.progress).toBeGreaterThan(0.7)
    // It takes far longer than the backend thought: nothing is taken back.
    await tell(1000)
    // Counted from the start, 75 of 1000 seconds would give 0.85 * 0.075, about 0.06. The share
    // stays above 0.6 because the record keeps in "reached" what the first estimate had led to,
    // about 0.64, and goes on from there.
    expect(jobProgress(backgroundJobs().job(id)!, Date.now()).share).toBeGreaterThan(0.6)
    // The result comes as jpg although the job was promised a png, so it has to be looked for
    // under the changed ending.
    server.finishJob(id, picture('better'), 'jpg')
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    expect(await textOf(outputPath.replace('.png', '.jpg'))).toBe('better')
    expect(await readPendingJobs()).toEqual([])
  })

  it('runs ten at once, and each gets its own input and result', async () => {
    const sources = Array.from({ length: 10 }, (_, index) => `projects/1/in${index}.png`)
    const seen = new Map<string, string>()
    // Each file holds its own path as content, which later tells whose input a job was given.
    for (const source of sources) await platform.files.write(source, source)
    // As the backend does, the input counts that lies there when the job is added.
    const add = platform.cloud.documents.add.bind(platform.cloud.documents)
    // All ten inputs go to the same remote/image.png. Reading it at the moment a job is added
    // shows whether another run has overwritten it between upload and submission.
    platform.cloud.documents.add = async (collection, data, id) => {
      seen.set(id!, await server.file(`${uid()}/remote/image.png`)!.text())
      return add(collection, data, id)
    }
    // Promise.all answers in the order of the sources, so the job at an index belongs to the
    // source at that index.
    const jobs = await Promise.all(sources.map((source) => enhance({ 'image.png': source })))
    expect(jobs.map((job) => seen.get(job.id))).toEqual(sources)
    for (const job of jobs) server.finishJob(job.id, picture(`result of ${job.id}`), 'png')
    await until(() => backgroundJobs().jobs.every((job) => job.status === 'completed'))
    for (const job of jobs) expect(await textOf(job.outputPath)).toBe(`result of ${job.id}`)
  })

  it('sends a video or a large photo once for all that is asked about it, until it changes or another device has sent its own', async () => {
    const http = vi.spyOn(platform, 'http')
    // Answers how many PUT requests one run made. Clearing the calls afterwards lets the next run
    // count from zero.
    const sent = async (uploads: Record<string, string> = { 'video.mp4': 'projects/1/clip.mp4' }) => {
      await runTrackedJob('enhance', { uploads })
      const puts = http.mock.calls.filter(([, request]) => request?.method === 'PUT').length
      http.mockClear()
      return puts
    }
    await platform.files.write('projects/1/clip.mp4', 'walk')
    // The entries are evaluated one after the other: the first run sends the file, the second
    // finds it already there.
    expect([await sent(), await sent()]).toEqual([1, 0])
    await platform.files.write('projects/1/clip.mp4', 'walk, cut')
    expect([await sent(), await sent()]).toEqual([1, 0])
    // Writes to the same remote place past the job's own upload, as another device would. The
    // calls are cleared after it, so that its own request is not counted with the next run.
    await signedDriver.write('remote/video.mp4', new Blob(['another']))
    http.mockClear()
    expect(await sent()).toBe(1)
    expect(await server.file(`${uid()}/remote/video.mp4`)!.text()).toBe('walk, cut')
    // The rule is not tied to videos: a photo of 400,000 bytes is also sent once for two runs.
    await platform.files.write('projects/1/large.jpg', 'x'.repeat(400_000))
    const photo = { 'image.png': 'projects/1/large.jpg' }
    expect([await sent(photo), await sent(photo)]).toEqual([1, 0])
  })

  it('is found again after a restart, whatever has become of it', async () => {
    // The page that started them was closed at once.
    const watch = vi.spyOn(platform.cloud.documents, 'watch').mockReturnValue(() => {})
    // The four requests are alike and must be made one after the other; started together, they
    // would be merged into one job.
    const [done, running, failed, foreign] = [await enhance(), await enhance(), await enhance(), await enhance()]
    // The real watch has to be back before the restart, or the new app would hear as little as the
    // old one.
    watch.mockRestore()
    restart()
    server.finishJob(done.id, picture('while away'), 'png')
    server.documents.patch(`jobs/${running.id}`, { status: 103, estimated_process_time: 50 })
    server.failJob(failed.id, 415, 'bad_media')
    // A job whose document holds nothing any more is dropped from the list, rather than shown as
    // failed.
    server.documents.write(`jobs/${foreign.id}`, null)
    await backgroundJobs().restore()
    await until(() => backgroundJobs().job(done.id)?.status === 'completed')
    expect(await textOf(done.outputPath)).toBe('while away')
    expect(backgroundJobs().job(running.id)).toMatchObject({ featureName: 'enhance', status: 'processing' })
    expect(backgroundJobs().job(failed.id)).toMatchObject({ status: 'failed', errorCode: 'bad_media' })
    expect(backgroundJobs().job(foreign.id)).toBeUndefined()
    // Only the running job is still to be looked for at the next start; the others have reached
    // their end.
    expect((await readPendingJobs()).map((one) => one.jobId)).toEqual([running.id])
  })

  it('is asked for again after a restart, with files that outlived the pick, wherever its project lies by then', async () => {
    await platform.files.write('picked/9/face.png', 'face')
    const uploads = { 'image.png': 'picked/9/face.png', 'image2.png': 'projects/1/source.png' }
    const { id } = await runTrackedJob('enhance', { project: 'projects/1/', uploads, useFreeRequest: true })
    // The picked file is gone before the job fails, so repeating it works only with a copy that
    // was kept for it.
    await platform.files.remove('picked')
    await renameProject('projects/1/', 'Summer')
    restart()
    await backgroundJobs().restore()
    server.failJob(id, 500, 'internal')
    await until(() => backgroundJobs().job(id)?.status === 'failed')
    await platform.files.write('projects/other.png', 'newer')
    const again = await repeatJob(backgroundJobs().job(id)!)
    // Both the new result and the input from the project follow the rename, although the wish was
    // made with paths below projects/1/.
    expect(again.outputPath).toMatch(/^projects\/Summer\/proc\//)
    const sent = ['image', 'image2'].map((name) => server.file(`${uid()}/remote/${name}.png`)!.text())
    expect(await Promise.all(sent)).toEqual(['face', 'me'])
    expect(again.wish?.useFreeRequest).toBe(true)
  })

  it('waits for a first start that is still signing in, with its credits', async () => {
    await platform.cloud.auth.signOut()
    // Stands in for the first sign-in, which a run waits for. It brings exactly the 10 credits
    // that the job costs, so a check made before it would find no user and no credits.
    signIn().ensure = async () => {
      await platform.cloud.auth.signInAnonymously()
      setCredits(10)
    }
    expect(sentBy((await enhance()).id).user_id).toBe(uid())
  })

  it('two quick taps buy one thing, a later one the next', async () => {
    const [one, same] = await Promise.all([enhance(), enhance()])
    // The second tap gets the very same record, not an equal one, and the single document shows
    // that one job was submitted.
    expect(same).toBe(one)
    expect(jobDocuments()).toHaveLength(1)
    // Once the first submission is through, the same request counts as a new wish.
    expect((await enhance()).id).not.toBe(one.id)
  })

  it('counts how often its project asked for the same thing', async () => {
    const attemptOf = async (prompt: string) => {
      const job = await runTrackedJob('enhance', {
        project: 'projects/1/',
        uploads: { 'image.png': 'projects/1/source.png' },
        steps: [{ prompt }],
      })
      return sentBy(job.id).attempt
    }
    const attempts = [await attemptOf('a'), await attemptOf('b'), await attemptOf('a')]
    restart()
    // Prompt "a" was asked for twice before, as attempts 0 and 1, and "b" has a count of its own.
    // That the next "a" gets 2 after a restart shows that the count is not kept in memory alone.
    expect([...attempts, await attemptOf('a')]).toEqual([0, 0, 1, 2])
  })

  it('is taken up again when its person is back after their session ended elsewhere', async () => {
    // Linking turns the anonymous account into one that can be signed in to again, which the
    // return at the end of the test needs.
    const eva = { provider: 'password', email: 'eva@example.com', password: 'Secret-123' } as const
    await platform.cloud.auth.link(eva)
    let end = (_error: PlatformError) => {}
    // Catches the error callback instead of watching, so that the test decides when the session
    // ends.
    const watch = vi.spyOn(platform.cloud.documents, 'watch').mockImplementation((_path, _onChange, onError) => {
      end = onError
      return () => {}
    })
    // Without a token the session cannot simply be renewed, and the job really ends as failed on
    // this device.
    vi.spyOn(platform.cloud.auth, 'idToken').mockResolvedValue(null)
    await backgroundJobs().restore()
    const { id, outputPath } = await enhance()
    end(new PlatformError('unauthenticated', 'The session has ended'))
    await until(() => backgroundJobs().job(id)?.status === 'failed')
    expect(jobFailureText(backgroundJobs().job(id)!)).toContain('trying again costs nothing')
    watch.mockRestore()
    await platform.cloud.auth.signOut()
    await platform.cloud.auth.signInAnonymously()
    await platform.cloud.auth.signIn(eva)
    // The failure was one of the device, not of the backend: the job can still finish there, and
    // its result is fetched once the person is back.
    server.finishJob(id, picture('hers'), 'png')
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    expect(await textOf(outputPath)).toBe('hers')
  })

  it('moves along when an anonymous account becomes another one', async () => {
    const { id } = await enhance()
    const { user } = await platform.cloud.auth.createAccount('eva@example.com', 'Secret-123')
    // Gives the change of account time to reach the jobs. The status is pending before and after,
    // so there is no change to wait for.
    await new Promise((resolve) => setTimeout(resolve, 10))
    expect(backgroundJobs().job(id)?.status).toBe('pending')
    // The test moves the document to the new uid itself, in the part of the backend, before it
    // finishes the job.
    server.documents.patch(`jobs/${id}`, { metadata_in: { ...sentBy(id), user_id: user.uid } })
    server.finishJob(id, picture('mine still'), 'png')
    await until(() => backgroundJobs().job(id)?.status === 'completed')
  })

  it('is found at the next start when the answer to its submission was lost', async () => {
    const add = platform.cloud.documents.add.bind(platform.cloud.documents)
    // The job is stored first and the error thrown afterwards: the server has it, while the app
    // hears of a failure.
    platform.cloud.documents.add = async (...job) => {
      await add(...job)
      throw new PlatformError('unavailable', 'no answer')
    }
    await expect(runTrackedJob('enhance', { project: { feature: 'edit' } })).rejects.toThrow('no answer')
    // The id is read from the server and the path from the device's own list. The entry is there
    // although the submission seemed to fail, and that is what the next start goes by.
    const [id, path] = [jobDocuments()[0]!.slice('jobs/'.length), (await readPendingJobs())[0]!.outputPath]
    server.finishJob(id, picture('paid for'), 'png')
    restart()
    await backgroundJobs().restore()
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    expect(await textOf(path)).toBe('paid for')
    // The project made for this job stays, since the job may exist after all. With too few
    // credits, where nothing was submitted, a new project is removed again.
    expect(platform.files.has(`${path.split('/proc/')[0]}/config.json`)).toBe(true)
  })

  it('waits for its person when they sign out', async () => {
    const eva = { provider: 'password', email: 'eva@example.com', password: 'Secret-123' } as const
    await platform.cloud.auth.link(eva)
    const { id, outputPath } = await enhance()
    await platform.cloud.auth.signOut()
    await platform.cloud.auth.signInAnonymously()
    restart()
    await backgroundJobs().restore()
    // The entry is still on the device, but it belongs to another user and stays out of sight for
    // the one signed in now.
    expect(backgroundJobs().jobs).toEqual([])
    server.finishJob(id, picture('hers'), 'png')
    // Signing in is enough to take the job up again; restore() is not called a second time.
    await platform.cloud.auth.signIn(eva)
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    expect(await textOf(outputPath)).toBe('hers')
  })

  it('waits for the connection when the result cannot be fetched', async () => {
    // Set before the job starts, so that the timers of its later attempts are fake ones too.
    vi.useFakeTimers()
    const { id, outputPath } = await enhance()
    server.offline = true
    server.finishJob(id, picture('late'), 'png')
    await vi.advanceTimersByTimeAsync(60_000)
    // A minute without connection is no reason to give up: the job is done and paid for, and only
    // its file is still to come.
    expect(backgroundJobs().job(id)?.status).not.toBe('failed')
    server.offline = false
    await vi.advanceTimersByTimeAsync(60_000)
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    vi.useRealTimers()
    expect(await textOf(outputPath)).toBe('late')
  })

  /** Finishes a job, and does something while its result is fetched. */
  async function whileFetched(id: string, act: () => Promise<unknown>): Promise<void> {
    const http = platform.http
    // The first tells that the fetch has begun, the second holds its answer back until act is
    // through.
    const [asked, done] = [new Deferred(), new Deferred()]
    // Catches just the next request, so it has to be set before the job finishes; from then on,
    // fetching the result is the next thing asked for.
    vi.spyOn(platform, 'http').mockImplementationOnce(async (...request) => {
      asked.complete()
      await done.promise
      return http(...request)
    })
    server.finishJob(id, picture('better'), 'png')
    await asked.promise
    await act()
    done.complete()
  }

  it('leaves nothing where a project was deleted while its result was fetched', async () => {
    const { id } = await enhance()
    await whileFetched(id, () => deleteProject('projects/1/'))
    // That nothing is written cannot be waited for, so a late write gets a moment to show itself.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(platform.files.has('projects/1')).toBe(false)
  })

  it('brings a result to where its project lies by then, also when that was renamed while it was fetched', async () => {
    await platform.files.write('projects/1/config.json', '{}')
    const { id } = await enhance()
    await whileFetched(id, () => renameProject('projects/1/', 'Summer'))
    await until(() => backgroundJobs().job(id)?.status === 'completed')
    // Read from the record again, because the path that enhance() answered still names the old
    // folder.
    const { outputPath } = backgroundJobs().job(id)!
    expect(outputPath).toMatch(/^projects\/Summer\/proc\//)
    expect(await textOf(outputPath)).toBe('better')
    expect(platform.files.has('projects/1')).toBe(false)
  })

  it('names what nothing is known for', () => {
    const failed = { errorStatus: 422, errorCode: 'unknown_wish' }
    // With names at hand, jobFailureText joins them into its sentence. Without them, "missing"
    // defaults to an empty list and the code leads to the general text for unknown wishes.
    expect(jobFailureText({ ...failed, missing: ['plumbus', 'grook'] })).toContain('plumbus, grook')
    expect(jobFailureText(failed)).toContain('nothing was charged')
  })

  it('remembers that a result only stands in for what was asked', async () => {
    const { id, outputPath } = await enhance()
    server.finishJob(id, picture('x'), 'png')
    const done = server.documents.read(`jobs/${id}`)!
    const notes = { stand_in: true, missing: ['a hat'], drawing: true, cropped: true }
    // The spread keeps what finishJob has written to metadata_out, and the notes are added to it.
    server.documents.patch(`jobs/${id}`, { metadata_out: { ...(done.metadata_out as WireMap), ...notes } })
    await until(() => backgroundJobs().job(id)?.standIn)
    // Both are asked by path and not by job, so a page that knows only the file can tell.
    expect(isStandInResult(outputPath)).toBe(true)
    expect(shortfallAt(outputPath)).toEqual({ missing: ['a hat'], drawing: true, cropped: true })
  })
})

describe('what keeps a job from starting', () => {
  it('too few credits: nothing is uploaded, and a new project goes again', async () => {
    setCredits(9)
    const run = runTrackedJob('enhance', {
      project: { feature: 'edit' },
      uploads: { 'image.png': 'projects/1/source.png' },
    })
    await expect(run).rejects.toThrow(InsufficientCreditsError)
    // Credits are checked before anything is sent: 9 against a price of 10 ends the run ahead of
    // the upload.
    expect(server.file(`${uid()}/remote/image.png`)).toBeUndefined()
    expect(platform.files.list('projects').map((entry) => entry.path)).toEqual(['projects/1'])
  })

  it('a person who gives up while their files are sent: nothing is paid, and the next one goes through', async () => {
    const { http } = platform
    // This request does not end by itself: it reports 0.4 and rejects only when its signal is
    // aborted, which leaves the upload hanging until someone cancels.
    platform.http = (_url, request) =>
      new Promise((_resolve, reject) => {
        request!.signal!.addEventListener('abort', () => reject(request!.signal!.reason))
        request!.onProgress?.(0.4)
      })
    const run = enhance()
    await until(() => busyStep().value?.share === 0.4)
    busyStep().value!.cancel()
    await expect(run).rejects.toThrow(JobCancelledException)
    expect([jobDocuments(), busyStep().value]).toEqual([[], null])
    platform.http = http
    // The same request again must not be taken for the cancelled one, nor wait behind it.
    await enhance()
  })

  it('one file under two names', async () => {
    const twice = { 'image.png': 'projects/1/source.png', 'image2.png': 'projects/1/source.png' }
    await expect(enhance(twice)).rejects.toThrow('is bound to both image.png and image2.png')
    expect(jobDocuments()).toEqual([])
  })

  it('nothing is asked of a person who has a free photo left', async () => {
    setCredits(0)
    server.documents.patch(`userCredit/${uid()}`, { freePhotos: 1 })
    const request = { uploads: { 'image.png': 'projects/1/source.png' }, useFreeRequest: true }
    const job = await runTrackedJob('enhance', request)
    // The price is sent along even when a free photo pays; free_request is what marks the
    // difference.
    expect(sentBy(job.id)).toMatchObject({ creditdata: 10, free_request: true })
    server.documents.patch(`userCredit/${uid()}`, { freePhotos: 0 })
    await expect(runTrackedJob('enhance', request)).rejects.toThrow(InsufficientCreditsError)
  })

  it('an old session is renewed once', async () => {
    const add = vi.spyOn(platform.cloud.documents, 'add')
    add.mockRejectedValueOnce(new PlatformError('unauthenticated', 'old token'))
    await enhance()
    add.mockRejectedValue(new PlatformError('permission-denied', 'never'))
    await expect(enhance()).rejects.toThrow('never')
    // Each run tries twice. The first is refused once and then succeeds, the second is refused
    // both times and passes the error on: 2 + 2 = 4.
    expect(add).toHaveBeenCalledTimes(4)
  })
})

describe('a job that a person waits for', () => {
  const run = (resultPath?: string, signal?: AbortSignal) =>
    runJobForResult('enhance', { uploads: { 'image.png': 'projects/1/source.png' }, resultPath }, { signal })
  // Takes the first document there is, so it suits tests that have submitted a single job.
  const started = async () => {
    await until(() => jobDocuments().length)
    return jobDocuments()[0]!.slice('jobs/'.length)
  }

  it('answers the file, which spares the next run', async () => {
    const result = run('cache/look.png')
    const id = await started()
    server.documents.patch(`jobs/${id}`, { status: 103, estimated_process_time: 20 })
    await until(() => backgroundJobs().job(id)?.expectedEnd)
    server.finishJob(id, picture('look'), 'jpg')
    // Unlike a tracked job, the result keeps the path that was asked for, even though the backend
    // sent a jpg. A cache can thus look for it under a name known beforehand.
    expect(await result).toBe('cache/look.png')
    expect(backgroundJobs().jobs).toEqual([])
    // The file is there by now, so this run answers without a job, and the number of documents
    // stays at one.
    expect(await run('cache/look.png')).toBe('cache/look.png')
    expect(jobDocuments()).toHaveLength(1)
  })

  it('is cancelled also when it was given up while the backend took it', async () => {
    const given = new AbortController()
    const add = platform.cloud.documents.add.bind(platform.cloud.documents)
    platform.cloud.documents.add = (...job) => {
      // Aborts just before the document is written, so the job exists only after the person has
      // given up. It then has to be cancelled at the backend, which the 499 shows.
      given.abort()
      return add(...job)
    }
    await expect(run(undefined, given.signal)).rejects.toThrow(JobCancelledException)
    expect(server.documents.read(jobDocuments()[0]!)!.status).toBe(499)
  })

  it('says why it failed', async () => {
    const result = run()
    server.failJob(await started(), 404, 'unknown_flow')
    await expect(result).rejects.toMatchObject({ status: 404, errorCode: 'unknown_flow' })
    expect(backgroundJobs().jobs).toEqual([])
  })

  it('is let go when the person cancels', async () => {
    const result = run()
    await started()
    await until(() => backgroundJobs().jobs.length)
    // Not awaited, as its effect is seen in the waiting run, which rejects. The empty pending list
    // shows that the job will not be looked for at the next start.
    void backgroundJobs().stopTrackingJob(backgroundJobs().jobs[0]!.id)
    await expect(result).rejects.toThrow(JobCancelledException)
    expect(await readPendingJobs()).toEqual([])
  })

  it('goes on in the background when no estimate comes', async () => {
    vi.useFakeTimers()
    // Turns the rejection into a value at once; otherwise it would go unhandled while the timers
    // advance.
    const result = run().catch((error) => error)
    await until(() => backgroundJobs().jobs.length)
    await vi.advanceTimersByTimeAsync(67_000)
    vi.useRealTimers()
    expect(await result).toBeInstanceOf(JobFailedException)
    const [job] = backgroundJobs().jobs
    // Whoever waited was told of a failure, but the job was kept in the list and still brings its
    // result.
    server.finishJob(job!.id, picture('at last'), 'png')
    await until(() => backgroundJobs().job(job!.id)?.status === 'completed')
  })
})

// The ending is taken from the last part of the address, without its query and in lower case.
// Where that has none, as with "out" or a bare ".png", the path stays as it is; the dot in the
// folder "a.b" does not count as an ending.
it.each([
  ['out.png', '/v1/blob/a/out.JPG?op=get', 'out.jpg'],
  ['out.png', 'https://host/out', 'out.png'],
  ['out', 'https://host/x.mp4?a=b.c', 'out.mp4'],
  ['a.b/out', 'https://host/.png', 'a.b/out'],
])('names %s after the address %s: %s', (path, url, expected) => {
  expect(outputPathForUrl(path, url)).toBe(expected)
})

it('fills prompts without reading what it has put in', () => {
  // USER_INPUT10 has to be read as the tenth text, "j", and not as the first one followed by a 0.
  // Without a number, the first text is meant. The step without a prompt must pass through too.
  const steps: JobStep[] = [{ prompt: 'USER_INPUT10, USER_INPUT1 and USER_INPUT' }, { other: 1 }]
  const texts = ['USER_INPUT2', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j']
  expect(fillPromptPlaceholders(steps, texts)[0]!.prompt).toBe('j, USER_INPUT2 and USER_INPUT2')
  // The value put in for {subject} looks like a placeholder itself and stays as it is, as do
  // {style} and {}, for which no value is given.
  expect(fillStepPrompts([{ prompt: '{subject} in {style}, {}' }], { subject: '{style}' })[0]!.prompt).toBe(
    '{style} in {style}, {}',
  )
})
