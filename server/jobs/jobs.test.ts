/*
 * Runs jobs through a real test backend over HTTP: a client signs in, uploads, submits and then
 * polls the job's document until it ends. Status 100 means that a job waits, 103 that it runs, 200
 * that it has a result; the other ends carry an error code. The first tests share one backend,
 * while those that need a certain number of workers or a generator of their own open and close
 * another. Deferred promises hold generators at a known point, so the order of events does not
 * depend on timing. Tests that replace methods or the clock restore them before they finish, or
 * later tests would run with the replacements.
 */
import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Database } from '@server/database'
import { FileStore } from '@server/files/fileStore'
import type { Gate } from '@server/jobs/gate'
import { GenerationError, unknownWish } from '@server/jobs/generator'
import { mayBegin } from '@server/jobs/turns'
import { TestClient } from '@server/test/client'
import { copyingGenerator, heldGenerator, openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { Deferred } from '@/app/logging/runner'
import { buildGeminiImageSteps, buildOmniVideoRequest, buildUpscaleImageRequest } from '@/jobs/flowSteps'

let backend: TestBackend
beforeAll(async () => {
  // The inpaint route is made to fail with 500, which gives the test of charges a job that ends
  // badly after it was accepted.
  backend = await openTestBackend({
    workers: 3,
    forcedEnds: { '/image/inpaint': { status: 500, errorCode: 'internal' } },
  })
})
afterAll(() => backend.close())
/**
 * Each call makes a new account, so balances, uploads and open jobs of one test do not reach
 * another on the shared backend.
 */
const person = () => new TestClient(backend.origin).signIn()

/** Work that ends only when it is given up. */
const never = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

/** What costs 10 credits, and what costs 20. */
const [ten, twenty] = [
  { kind: 'enhance', creditdata: 10, steps: buildUpscaleImageRequest() },
  { kind: 'imageGenerate', creditdata: 20, steps: buildGeminiImageSteps('a fox', {}) },
]

/**
 * The balances are listed in the order in which they are spent: 10 credits from [3, 4, 10] leave
 * [0, 0, 7].
 */
const credits = async (client: TestClient) => {
  const { pro_gift, pro_referral, pro_consumable } = await client.document(`userCredit/${client.uid}`)
  return [pro_gift, pro_referral, pro_consumable]
}

describe('jobs', () => {
  it('gives each of ten jobs its own result, from the bytes that lay there when it was added', async () => {
    const ana = await person()
    const ids: string[] = []
    for (let index = 0; index < 10; index++) {
      // Every round overwrites the same path. If a job read its input only when it starts, several
      // could return a later picture than their own.
      await ana.upload('remote/image.png', `picture ${index}`)
      // Of this output path only the ending shows in the result: the file is stored as out.png in
      // the job's own folder, whatever folders the path names.
      ids.push(await ana.submit({ path_in_image: 'remote/image.png', output_path: '../../etc/x.png' }))
    }
    const jobs = await Promise.all(ids.map((id) => ana.ended(id)))
    expect(await Promise.all(jobs.map((job) => ana.result(job)))).toEqual(ids.map((_, index) => `picture ${index}`))
    for (const [index, { status, estimated_process_time: estimate, metadata_out }] of jobs.entries()) {
      expect([status, (estimate as number) >= 1]).toEqual([200, true])
      const { pathname } = new URL((metadata_out as { download_url: string }).download_url, backend.origin)
      expect(pathname).toBe(`/v1/blob/${ana.uid}/results/${ids[index]}/out.png`)
    }
  })

  it('takes a job once when the app asks again because it got no answer', async () => {
    const [ana, eve] = [await person(), await person()]
    await ana.setCredits({ gift: 13 })
    // The client chooses the id, so a repeated request can be recognised as the same job.
    const job = (client: TestClient) => ({
      collection: 'jobs',
      id: 'a1b2c3d4e5f6a7b8c9d0',
      data: { status: 0, metadata_in: { user_id: client.uid, route: '/flow/run', ...ten } },
    })
    const answers = [await ana.post('/v1/db/add', job(ana)), await ana.post('/v1/db/add', job(ana))]
    expect(answers.map(({ body }) => body.id)).toEqual([job(ana).id, job(ana).id])
    // The same id from another account is a conflict, and not a way to reach Ana's job.
    expect((await eve.post('/v1/db/add', job(eve))).status).toBe(409)
    await ana.ended(job(ana).id)
    // 13 − 10 = 3 shows one charge for the two requests.
    expect(await credits(ana)).toEqual([3, 0, 0])
  })

  it('writes its state as the app reads it', async () => {
    // So long that the time which the requests take on a busy machine is nothing beside it.
    const hour = 3600
    // Rounding to whole hours swallows the seconds that have already passed: 3598 / 3600 still
    // counts as 1.
    const hours = async (id: string) =>
      Math.round(Number((await ana.document(`jobs/${id}`)).estimated_process_time) / hour)
    // The generator keeps each job until endJob is called, so with one worker the first job runs
    // and the second waits for as long as the test needs.
    const held = heldGenerator()
    const slow = await openTestBackend(
      { workers: 1 },
      {
        estimateSeconds: () => hour,
        generate: async (request) => ({ ...(await held.generate(request)), standIn: true }),
      },
    )
    const ana = await new TestClient(slow.origin).signIn()
    const first = await ana.submit({ prompt: 'one', path_out_video: 'remote/copy.mp4' })
    const second = await ana.submit({ prompt: 'two' })
    await expect.poll(async () => (await ana.document(`jobs/${second}`)).status).toBe(100)
    const running = await ana.document(`jobs/${first}`)
    // The second estimate includes the job ahead of it: one hour for the first and one for itself
    // make 2.
    expect([running.status, await hours(first), await hours(second)]).toEqual([103, 1, 2])
    // A running job keeps renewing updatedAt although nothing else about it happens.
    await expect.poll(async () => (await ana.document(`jobs/${first}`)).updatedAt).not.toEqual(running.updatedAt)

    await held.endJob()
    expect((await ana.ended(first)).metadata_out).toMatchObject({
      download_url: expect.stringMatching(/\/out\.mp4\?/),
      stand_in: true,
    })
    // The result was also copied to the path that the request gave as path_out_video.
    const { body } = await ana.post('/v1/call/s3_metadata', { paths: ['remote/copy.mp4'] })
    expect(body.metadata[0].size).toBe(3)
    // The worker is free again, so the second job moves from 100 to 103. It is released only once
    // it runs.
    await expect.poll(async () => (await ana.document(`jobs/${second}`)).status).toBe(103)
    await held.endJob()
    await ana.ended(second)
    await slow.close()
  })

  it('charges once, in order, and gives everything back when there is no result', async () => {
    const ana = await person()
    // 17 credits in all: too few for the job of 20, enough for one of 10, and the 7 that remain
    // are too few for another.
    const balances = { gift: 3, referral: 4, consumable: 10 }
    await ana.setCredits(balances)
    // Submits a job, waits for its end and compares status, code and balances. The calls build on
    // each other: each expects the balances that the one before it left, so their order matters.
    const expectEnd = async (metadata: object, status: number, errorCode: string | undefined, left: number[]) => {
      const job = await ana.ended(await ana.submit({ prompt: 'x', ...metadata }))
      expect([job.status, job.error_code, await credits(ana)]).toEqual([status, errorCode, left])
      // In these cases a result is present exactly when the status is 200.
      expect('metadata_out' in job).toBe(status === 200)
    }
    await expectEnd(twenty, 402, 'insufficient_credits', [3, 4, 10])
    await expectEnd(ten, 200, undefined, [0, 0, 7])
    await expectEnd(ten, 402, 'insufficient_credits', [0, 0, 7])
    // From here on each job fails with 7 credits left, enough for the 5 that most of them name, so
    // an unchanged balance means that nothing was kept.
    await expectEnd({ kind: 'eraser', creditdata: 5, route: '/image/inpaint' }, 500, 'internal', [0, 0, 7])
    await expectEnd({ creditdata: 5, path_in_image: 'remote/none.png' }, 404, 'missing_input', [0, 0, 7])
    // A path that leads out of the person's own files gets the same answer as a file that does not
    // exist.
    await expectEnd({ creditdata: 5, path_in_image: '../x' }, 404, 'missing_input', [0, 0, 7])
    await expectEnd({ creditdata: -5 }, 400, 'bad_request', [0, 0, 7])
    await expectEnd({ creditdata: 2.5 }, 400, 'bad_request', [0, 0, 7])
    // Results are the server's to write, so a request may not name a path among them for its copy.
    await expectEnd({ creditdata: 5, path_out_video: 'results/x.mp4' }, 400, 'bad_request', [0, 0, 7])
    await expectEnd({ route: 7 }, 400, 'bad_request', [0, 0, 7])
    await expectEnd({ creditdata: 5, steps: Array(21).fill({ prompt: 'x' }) }, 400, 'bad_request', [0, 0, 7])

    const failing = await openTestBackend(
      {},
      {
        // A failed estimate does not end a job: the generator still runs, and its own errors
        // decide the outcomes below.
        estimateSeconds: () => Promise.reject(new Error('no idea')),
        generate: async ({ parameters }) => {
          if (parameters.prompt === 'media') throw new GenerationError(415, 'bad_media', 'This is no picture')
          if (parameters.prompt === 'sushi') throw unknownWish(['sushi'])
          // A plain error has no status of its own and is reported as 500 internal, while a
          // GenerationError keeps its status and code.
          throw new Error('a fault')
        },
      },
    )
    const ben = await new TestClient(failing.origin).signIn()
    await ben.setCredits(balances)
    const media = await ben.ended(await ben.submit({ prompt: 'media', ...ten }))
    const fault = await ben.ended(await ben.submit({ prompt: 'fault', ...ten }))
    expect([media.status, media.error_code, fault.status, fault.error_code]).toEqual([
      415,
      'bad_media',
      500,
      'internal',
    ])
    // This failure does carry metadata_out: it lists the wishes that could not be met, so the app
    // can name them.
    const unknown = await ben.ended(await ben.submit({ prompt: 'sushi', creditdata: 5 }))
    expect([unknown.status, unknown.error_code, unknown.metadata_out]).toEqual([
      422,
      'unknown_wish',
      { missing: ['sushi'] },
    ])
    // Every balance is back at its own amount. Returning the sum to a single balance would fail
    // here.
    expect(await credits(ben)).toEqual([3, 4, 10])
    await failing.close()
  })

  it('takes its own price, and never more than a person agreed to', async () => {
    const item = 'packages/funnel_aivideofilter/assets/styles/videos/watercolour.mp4'
    const ana = await person()
    // Three seconds at 10 credits each.
    await ana.upload('remote/video.mp4', readFileSync(`public/${item}`))
    const steps = buildOmniVideoRequest('Turn the video into a watercolour')
    const filter = { kind: 'aiVideoEdit', path_in_video: 'remote/video.mp4', item, steps }
    // The clip costs 30, and 0.2 seconds less make the lowest accepted amount 10 × 2.8 = 28. An
    // agreed 25 is therefore refused, 29 is charged as 29, and 1000 is charged as 30. The photo
    // has no seconds and so no such margin.
    for (const [request, end, paid] of [
      [{ ...ten, creditdata: 0 }, 'price_changed', 0],
      [{ ...ten, creditdata: 70 }, undefined, 10],
      [{ ...filter, creditdata: 25 }, 'price_changed', 0],
      [{ ...filter, creditdata: 29 }, undefined, 29],
      [{ ...filter, creditdata: 1000 }, undefined, 30],
      [{ kind: 'convert', route: '/video/convert', creditdata: 0 }, undefined, 0],
    ] as const) {
      // The balance is reset for each request, so what is missing from 1000 is what this one
      // request cost.
      await ana.setCredits({ gift: 1000 })
      const { error_code } = await ana.ended(await ana.submit({ prompt: 'x', ...request }))
      expect([request, error_code, 1000 - Number((await credits(ana))[0])]).toEqual([request, end, paid])
    }
  })

  it('goes on where it was after each stop, and charges nothing again', async () => {
    // This generator does not settle, so the first job is still running at every stop.
    const stuck = { ...copyingGenerator, generate: () => new Promise<never>(() => {}) }
    const server = await openTestBackend({ workers: 1 }, stuck)
    const ana = await new TestClient(server.origin).signIn()
    await ana.setCredits({ gift: 25 })
    await ana.upload('remote/image.png', 'mine')
    const id = await ana.submit({ path_in_image: 'remote/image.png', ...ten })
    const waiting = await ana.submit({ prompt: 'later', ...ten })
    await expect.poll(async () => (await ana.document(`jobs/${id}`)).status).toBe(103)
    // The file changes after the job was taken. The result must still be the old bytes, even
    // though they are worked on only after the restarts.
    await ana.upload('remote/image.png', 'newer')
    for (let times = 0; times < 3; times++) await server.restart({}, stuck)
    // 25 − 10 = 15: the running job was paid for once in spite of three restarts, and the waiting
    // one has not been charged yet. It pays when its turn comes, which leaves 5.
    expect(await credits(ana)).toEqual([15, 0, 0])
    await server.restart({}, copyingGenerator)
    expect(await ana.result(await ana.ended(id))).toBe('mine')
    expect(await ana.result(await ana.ended(waiting))).toBe('later')
    expect(await credits(ana)).toEqual([5, 0, 0])
    await server.close()
  })

  it('ends a running and a waiting job when their person cancels them, and gives back what they cost', async () => {
    const begun = new Deferred()
    const aborted: string[] = []
    const server = await openTestBackend(
      { workers: 1 },
      {
        // Everything but the prompt 'last' hangs until its signal aborts. The list records which
        // jobs were told to stop.
        estimateSeconds: () => 1,
        async generate({ parameters, signal, ...request }) {
          signal.addEventListener('abort', () => aborted.push(String(parameters.prompt)))
          begun.complete()
          if (parameters.prompt !== 'last') await never(signal)
          return copyingGenerator.generate({ parameters, signal, ...request })
        },
      },
    )
    const [ana, eve] = [await new TestClient(server.origin).signIn(), await new TestClient(server.origin).signIn()]
    await ana.setCredits({ gift: 16 })
    const running = await ana.submit({ prompt: 'running', ...ten })
    // Makes sure that the first job is inside the generator, so that cancelling it has to go
    // through the signal.
    await begun.promise
    const waiting = await ana.submit({ prompt: 'waiting', ...ten })
    // Somebody else's request must not end the job, so the 10 credits stay taken.
    await eve.post('/v1/call/job_cancel', { id: running })
    expect(await credits(ana)).toEqual([6, 0, 0])
    // The waiting job goes first, or it could start as soon as the running one frees the worker.
    // The running one is cancelled twice to show that its credits come back once: 6 + 10 = 16.
    for (const id of [waiting, running, running]) await ana.post('/v1/call/job_cancel', { id })
    expect([await credits(ana), (await ana.ended(running)).error_code]).toEqual([[16, 0, 0], 'cancelled'])
    const last = await ana.submit({ prompt: 'last', ...ten })
    await ana.ended(last)
    // Cancelling a finished job changes nothing: it keeps its 200 and its price. The list also
    // proves that the waiting job did not reach the generator.
    await ana.post('/v1/call/job_cancel', { id: last })
    expect([await credits(ana), (await ana.document(`jobs/${last}`)).status, aborted]).toEqual([
      [6, 0, 0],
      200,
      ['running'],
    ])
    await server.close()
  })

  it('lets people take turns', async () => {
    const order: string[] = []
    const allAsked = new Deferred()
    const server = await openTestBackend(
      { workers: 1 },
      {
        ...copyingGenerator,
        // Notes the order in which jobs start, and holds a1 until all five have been submitted.
        async generate(request) {
          order.push(String(request.parameters.prompt))
          await allAsked.promise
          return copyingGenerator.generate(request)
        },
      },
    )
    const [ana, ben] = [await new TestClient(server.origin).signIn(), await new TestClient(server.origin).signIn()]
    const last = async (client: TestClient, prompt: string) => {
      const id = await client.submit({ prompt })
      // The next job is submitted only after this one is in the queue, whether waiting or running,
      // so the order of arrival is certain.
      await expect.poll(async () => (await client.document(`jobs/${id}`)).status).toBeGreaterThanOrEqual(100)
      return id
    }
    let id = ''
    for (const prompt of ['a1', 'a2', 'a3', 'a4']) id = await last(ana, prompt)
    await last(ben, 'b1')
    allAsked.complete()
    await ana.ended(id)
    // Ben came last but waits for a2 only, and not for a3 and a4 as he would in a plain queue.
    expect(order).toEqual(['a1', 'a2', 'b1', 'a3', 'a4'])
    await server.close()
  })

  it('lets a long film stand still while somebody else waits, and go on then', async () => {
    const [begun, finished] = [new Deferred(), new Deferred()]
    const gates: (Gate | undefined)[] = []
    const server = await openTestBackend(
      { workers: 1 },
      {
        ...copyingGenerator,
        async generate(request) {
          // The film starts first, so its gate is gates[0].
          gates.push(request.gate)
          if (request.route === '/video/convert') {
            begun.complete()
            await finished.promise
          }
          return copyingGenerator.generate(request)
        },
      },
    )
    // Reports plenty of memory, so the result does not depend on how much the machine has free.
    vi.spyOn(process, 'availableMemory').mockReturnValue(2 ** 40)
    const [ana, ben] = [await new TestClient(server.origin).signIn(), await new TestClient(server.origin).signIn()]
    await ana.upload('remote/video.mp4', 'a film')
    const film = await ana.submit({ kind: 'convert', route: '/video/convert', path_in_video: 'remote/video.mp4' })
    await begun.promise
    const small = await ben.submit({ prompt: 'small' })
    await expect.poll(async () => (await ben.document(`jobs/${small}`)).status).toBe(100)
    // Somebody waits already, but the film has not run long enough to be stopped for that.
    expect(gates[0]!.isOpen).toBe(true)

    // Moves the clock 61 seconds ahead and leaves it standing there. The spy still calls the real
    // clock while this argument is computed.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000)
    // The small job ends on the only worker while the film is unfinished, so the film must have
    // made room for it.
    expect(await ben.result(await ben.ended(small))).toBe('small')
    // Once nobody waits, the gate opens again and the film can finish with its own result.
    await expect.poll(() => gates[0]!.isOpen).toBe(true)
    finished.complete()
    expect(await ana.result(await ana.ended(film))).toBe('a film')
    vi.restoreAllMocks()
    await server.close()
  })

  it('keeps the last worker from films of unknown length', async () => {
    const films = new Deferred()
    const server = await openTestBackend(
      { workers: 2 },
      {
        // The rejected estimate is what makes the length of a film unknown. Other jobs count as
        // one second.
        estimateSeconds: ({ inputs }) => (inputs.video ? Promise.reject(new Error('no idea')) : 1),
        async generate(request) {
          if (request.inputs.video) await films.promise
          return copyingGenerator.generate(request)
        },
      },
    )
    const guests = await Promise.all(Array.from({ length: 3 }, () => new TestClient(server.origin).signIn()))
    const ids = guests.slice(1).map(async (guest) => {
      await guest.upload('remote/video.mp4', 'a film')
      const id = await guest.submit({ kind: 'convert', route: '/video/convert', path_in_video: 'remote/video.mp4' })
      // Only one of the two films may run, so waiting has to be accepted here as well.
      await expect.poll(async () => (await guest.document(`jobs/${id}`)).status).toBeGreaterThanOrEqual(100)
      // Returns a function and not the promise itself. An async function would wait for that
      // promise, and the films cannot end before they are released further down.
      return () => guest.ended(id)
    })
    const ends = await Promise.all(ids)
    // Both films are still held, so this job can end only if one of the two workers was kept free.
    expect(await guests[0]!.result(await guests[0]!.ended(await guests[0]!.submit({ prompt: 'small' })))).toBe('small')
    films.complete()
    await Promise.all(ends.map((end) => end()))
    await server.close()
  })

  it('begins the next job while the result before it is still being stored', async () => {
    const begun: string[] = []
    const server = await openTestBackend(
      { workers: 1 },
      {
        ...copyingGenerator,
        generate(request) {
          begun.push(String(request.parameters.prompt))
          return copyingGenerator.generate(request)
        },
      },
    )
    const stored = new Deferred()
    // The original is saved before the spy takes its place, so the replacement can call it on the
    // right store.
    const adopt = FileStore.prototype.adopt
    // Storing waits for the test while generating goes on. A function with its own this is needed,
    // because the method is called on an instance.
    vi.spyOn(FileStore.prototype, 'adopt').mockImplementation(async function (this: FileStore, file) {
      await stored.promise
      return adopt.call(this, file)
    })
    const ana = await new TestClient(server.origin).signIn()
    const ids = [await ana.submit({ prompt: 'one' }), await ana.submit({ prompt: 'two' })]
    // Both jobs have begun on one worker although no result has been stored yet.
    await expect.poll(() => begun).toEqual(['one', 'two'])
    stored.complete()
    expect(await Promise.all(ids.map(async (id) => ana.result(await ana.ended(id))))).toEqual(['one', 'two'])
    vi.restoreAllMocks()
    await server.close()
  })

  it('keeps the last worker from one account, and from long films', () => {
    // Five seconds stand for a short job, and 400 below for a long one.
    const job = (uid: string, seconds = 5) => ({ uid, seconds })
    const [ana, ben] = [job('ana'), job('ben')]
    // The arguments are the job, the jobs that run and the number of workers. With three workers,
    // Ana's two jobs keep her from the last one but not Ben, and two long films keep out a third
    // while a short job may still start. A full set of workers refuses anybody. With a single
    // worker the reserve does not apply, or nothing could ever run.
    expect([
      mayBegin(ana, [ana], 3),
      mayBegin(ana, [ana, ana], 3),
      mayBegin(ben, [ana, ana], 3),
      mayBegin(ana, [ana, ben], 3),
      mayBegin(ben, [ana, ben, ana], 3),
      mayBegin(job('ben', 400), [job('ana', 400), job('ana', 400)], 3),
      mayBegin(ben, [job('ana', 400), job('ana', 400)], 3),
      mayBegin(ana, [], 1),
      mayBegin(ana, [ben], 1),
    ]).toEqual([true, false, true, true, false, false, true, true, false])
  })

  it('takes a bounded number of open jobs from one account', async () => {
    // No job ends, so each one submitted stays open and counts towards the limit.
    const server = await openTestBackend({}, { ...copyingGenerator, generate: () => new Promise(() => {}) })
    const [ana, ben] = [await new TestClient(server.origin).signIn(), await new TestClient(server.origin).signIn()]
    for (let index = 0; index < 50; index++) expect(await ana.submit({ prompt: 'x' })).toBeTruthy()
    // The 51st job gets no id, while Ben can still submit: the limit belongs to the account and
    // not to the server.
    expect([await ana.submit({ prompt: 'x' }), typeof (await ben.submit({ prompt: 'x' }))]).toEqual([
      undefined,
      'string',
    ])
    await server.close()
  })

  it('ends a job and gives its credits back as soon as the disk takes that again', async () => {
    let isFull = false
    const server = await openTestBackend(
      {},
      {
        estimateSeconds: () => 1,
        async generate() {
          // The disk fills up only now, when the start and the charge are already stored. What
          // fails is storing the end of the job.
          isFull = true
          throw new Error('no space left')
        },
      },
    )
    const full = new Error('database or disk is full')
    const told = vi.spyOn(console, 'error').mockImplementation(() => {})
    const transact = Database.prototype.transact
    // Throws before any step runs, so a refused transaction leaves nothing half done.
    vi.spyOn(Database.prototype, 'transact').mockImplementation(function (this: Database, steps) {
      if (isFull) throw full
      return transact.call(this, steps)
    })
    const ana = await new TestClient(server.origin).signIn()
    await ana.setCredits({ gift: 16 })
    const id = await ana.submit({ prompt: 'x', ...ten })
    // Waiting for this message proves that storing the end was tried and failed before the state
    // is checked.
    await vi.waitFor(() =>
      expect(told).toHaveBeenCalledWith(expect.stringContaining(`${id} cannot be stored yet`), full),
    )
    // The job still counts as running and its 10 credits are still taken, because the end and the
    // refund are not stored yet.
    expect([(await ana.document(`jobs/${id}`)).status, await credits(ana)]).toEqual([103, [6, 0, 0]])
    // Nothing is submitted or asked for again: the server itself tries until the end is stored and
    // the credits are back at 16.
    isFull = false
    expect([(await ana.ended(id)).status, await credits(ana)]).toEqual([500, [16, 0, 0]])
    vi.restoreAllMocks()
    await server.close()
  })

  it('follows a person into another account, and ends with a deleted one', async () => {
    const begun: string[] = []
    const aborted: string[] = []
    const merged = new Deferred()
    const server = await openTestBackend(
      { workers: 2 },
      {
        estimateSeconds: () => 1,
        // The short job waits for the merge, and the endless one for its signal.
        async generate({ parameters, outputFolder, signal }) {
          signal.addEventListener('abort', () => aborted.push(String(parameters.prompt)))
          begun.push(String(parameters.prompt))
          if (parameters.prompt === 'endless') await never(signal)
          await merged.promise
          const file = join(outputFolder, 'x.png')
          await writeFile(file, 'done')
          return { file }
        },
      },
    )
    const guest = await new TestClient(server.origin).signIn()
    const id = await guest.submit({ prompt: 'short' })
    const ana = await new TestClient(server.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
    // The guest's token shows whose jobs move over to Ana.
    await ana.post('/v1/call/user_credit_merge', { anonymousIdToken: guest.idToken })
    // The job is released only after the merge, so it ends under an account other than the one
    // that submitted it.
    merged.complete()
    expect(await ana.result(await ana.ended(id))).toBe('done')

    // A job says that it runs a moment before the generator has it.
    await ana.submit({ prompt: 'endless' })
    await expect.poll(() => begun).toEqual(['short', 'endless'])
    expect((await ana.post('/v1/auth/delete')).status).toBe(200)
    // Deleting the account stops its running work through the signal. The short job had already
    // ended, so it is not in the list.
    await expect.poll(() => aborted).toEqual(['endless'])
    // The token of the deleted account is no longer accepted.
    expect((await ana.post('/v1/db/get', { path: `users/${ana.uid}` })).status).toBe(401)
    await server.close()
  })
})
