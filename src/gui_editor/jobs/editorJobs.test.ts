/*
 * Runs the jobs of an open picture from order to history step, on a fake platform and server. Each
 * picture has a single colour value, so one number tells which result shows and what it was laid
 * on. A typical test opens an editor, sends the photo, lets the server finish or fail the job and
 * waits for the editor to take that in. The waiting is needed because results arrive, and files
 * are cleared, after the call that caused it.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import type { Tool } from '@/app/tools'
import type { Engine } from '@/engine/engine'
import { editorJobs } from '@/gui_editor/jobs/EditorJobs'
import { EditSession } from '@/gui_editor/session/EditSession'
import type { Asked } from '@/gui_editor/session/edits'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { deleteProject, renameProject } from '@/media/projects/projectChanges'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectsFolder } from '@/projects/projectFolder'

const pixel = (value: number) => ({ width: 2, height: 2, data: new Uint8ClampedArray(16).fill(value) })
/**
 * Outlives restart, so files and server documents are still there afterwards; beforeEach gives
 * every test a new one.
 */
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>

/** Pictures of one colour. The result of a job has the colour of what it was laid on in its tens; the photo's own is 1. */
function openVision() {
  let value = 0
  const png = () => platform.codec.encode(pixel(value), 'png')
  const open = async (path: string) => {
    value = platform.codec.pixels(await platform.codec.decode(path)).data[0]!
    return { width: 2, height: 2 }
  }
  const write = async (path: string) => {
    await platform.files.write(path, await png())
    return { width: 2, height: 2 }
  }
  return {
    paint: async (next: number) => {
      value = next
    },
    setBase: open,
    openPhoto: async (photo: string, path: string) => {
      await open(photo)
      await write(path)
    },
    takeResult: async ({ result }: { result: string }) => {
      const under = value
      await open(result)
      // Result 5 on the photo stays 5, as (1 - 1) * 10 adds nothing; on a picture of 3 it becomes
      // 5 + 20 = 25.
      value += (under - 1) * 10
      return true
    },
    size: async () => ({ width: 2, height: 2 }),
    exportBase: write,
    saveOutput: write,
    keepOutput: write,
    output: async () => platform.codec.decode(await png()),
    close: async () => {},
  }
}

/**
 * What a reload leaves: a new environment on the same platform, to which the tools are added
 * again.
 */
function restart(): void {
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
  const [glass, dress] = (['glass', 'dress'] as const).map((kind): Tool => ({ kind, route: '/flow/run', price: 10 }))
  // Has a route like the AI tools above, but is charged on confirming, so a result does not push
  // it aside while a person works in it. Without a route, tune is not pushed aside either.
  const eraser = { kind: 'eraser', route: '/image/inpaint', price: 5, charged: 'onConfirm' } as const
  appRegistry().add({ tools: [glass!, dress!, eraser, { kind: 'tune' }] })
}

beforeEach(async () => {
  platform = fakePlatform()
  restart()
  await platform.cloud.auth.signInAnonymously()
  const { uid } = platform.cloud.auth.user.value!
  platform.cloud.server.documents.patch(`userCredit/${uid}`, { pro_gift: 100 })
  await platform.files.write('picked/a.png', await platform.codec.encode(pixel(1), 'png'))
})

const shownValue = (session: EditSession) => platform.codec.pixels(session.shown.value!.image).data[0]
/** The newest: the editor of the test before may still write into its own. */
const project = () =>
  platform.files
    .list(projectsFolder)
    .flatMap(({ path, folder }) => (folder ? `${path}/` : []))
    .sort()
    .at(-1)!
/**
 * Names of the job's files in the project, from pending_ on; an empty list means that nothing
 * waits to be brought in.
 */
const leftovers = () => platform.files.list(project()).flatMap(({ path }) => path.match(/pending_.*/)?.[0] ?? [])
/**
 * The tests take the first id for the job sent first, so they need the server to list jobs in that
 * order.
 */
const jobIds = () => platform.cloud.server.documents.paths().flatMap((path) => path.match(/^jobs\/(.*)/)?.[1] ?? [])
const statusOf = (id: string) => platform.cloud.server.documents.read(`jobs/${id}`)!.status
const finish = async (id: string, value: number) =>
  platform.cloud.server.finishJob(id, await platform.codec.encode(pixel(value), 'png'), 'png')
const tools = ({ state }: EditSession) => state.value.history.steps.map(({ tool }) => tool)

async function edited(session: EditSession, value: number): Promise<void> {
  await session.begin('tune')
  session.preview(['paint', value] as unknown as Asked)
  await session.confirm()
}

/** A project with an open editor whose tool has sent the photo. */
async function started(choice = 'round') {
  const session = await EditSession.create('picked/a.png')
  const jobs = editorJobs(session)
  const stop = jobs.follow()
  await session.begin('glass')
  await jobs.start('glass', { choice })
  // Stops following before the session closes, so a result that comes later is left for the next
  // editor of the project.
  const close = () => {
    stop()
    return session.close()
  }
  return { session, jobs, close }
}

it('takes no second order while a result is on its way into the picture', async () => {
  const { session, jobs } = await started()
  const orders: Promise<void>[] = []
  // arriving is set before the job is let go, so start finds one of its guards shut throughout. It
  // turns null afterwards, which the condition leaves out.
  jobs.arriving.listen((job) => {
    if (job) orders.push(jobs.start('glass', { choice: 'square' }))
  })
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  await Promise.all(orders)
  expect([orders.length, jobIds().length]).toEqual([1, 1])
})

it('makes the result a step of its tool, and the same choice again costs nothing', async () => {
  const { session, jobs } = await started()
  await jobs.start('glass', { choice: 'square' })
  expect(jobIds()).toHaveLength(1)
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  await jobs.start('glass', { choice: 'square' })
  await finish(jobIds()[1]!, 6)
  await vi.waitFor(() => expect(shownValue(session)).toBe(6))
  // The second order moved the round result aside under its choice, so this one copies it back and
  // sends nothing.
  await jobs.start('glass', { choice: 'round' })
  expect([shownValue(session), jobIds().length]).toEqual([5, 2])
  await session.step(-1)
  expect(shownValue(session)).toBe(6)
  await session.confirm()
  await vi.waitFor(() => expect(leftovers()).toEqual([]))
  // Three results were shown, but undo went back to the second, and closing the tool leaves one
  // step of it.
  expect([shownValue(session), tools(session)]).toEqual([6, [null, 'glass']])
})

it('shows the result in another AI tool that only waits for it', async () => {
  const { session } = await started()
  // dress has a route, no charge on confirming and no result yet, so the editor may leave it for
  // glass.
  await session.begin('dress')
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  expect(session.state.value.tool).toMatchObject({ kind: 'glass', work: { at: 1 } })
})

it('keeps what was finished before it could be cancelled', async () => {
  const { session, jobs } = await started()
  await finish(jobIds()[0]!, 5)
  // The device is still fetching it.
  expect(jobs.job?.status).not.toBe('completed')
  // The server has finished the job, so it can no longer be given up, and the record of what to
  // bring in is kept.
  await jobs.cancel()
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
})

it.each([
  ['while another tool is open', async ({ session }: Awaited<ReturnType<typeof started>>) => session.begin('tune')],
  [
    'while a person marks what to erase',
    async ({ session }: Awaited<ReturnType<typeof started>>) => session.begin('eraser'),
  ],
  ['after the tool was closed', async ({ session }: Awaited<ReturnType<typeof started>>) => session.abort()],
])('keeps a result that comes %s for the moment when nobody is disturbed', async (_when, leave) => {
  const running = await started()
  await leave(running)
  await finish(jobIds()[0]!, 5)
  // Where a tool is open, closing it changes the session's state, which makes the jobs look again
  // for the result they had left alone.
  await running.session.end()
  await vi.waitFor(() => expect(shownValue(running.session)).toBe(5))
  expect(running.session.state.value.tool).toMatchObject({ kind: 'glass', work: { at: 1 } })
})

it('brings a dismissed result back by redo, and what could be redone before after it', async () => {
  const session = await EditSession.create('picked/a.png')
  await edited(session, 2)
  await session.step(-1)
  const jobs = editorJobs(session)
  jobs.follow()
  await session.begin('glass')
  await jobs.start('glass', {})
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  await session.abort()
  await vi.waitFor(() => expect(leftovers()).toEqual([]))
  // The dismissed result stands right after the step it was laid on, ahead of the tune step that
  // had been undone before.
  expect([shownValue(session), tools(session)]).toEqual([1, [null, 'glass', 'tune']])
  await session.close()
  const again = (await EditSession.open(project()))!
  expect(shownValue(again)).toBe(1)
  await again.step(1)
  expect(shownValue(again)).toBe(5)
  await again.step(1)
  expect(shownValue(again)).toBe(2)
})

it('lays a result that comes after the editor was closed on what was edited meanwhile, once', async () => {
  const { session, close } = await started()
  await edited(session, 2)
  await edited(session, 3)
  await close()
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(leftovers()).toContain('pending_result.png'))
  const again = (await EditSession.open(project()))!
  // The result is laid on the 3 of the second edit, not on the 1 that was sent: 5 + (3 - 1) * 10 =
  // 25.
  expect([shownValue(again), tools(again), leftovers()]).toEqual([25, [null, 'tune', 'tune', 'glass'], []])
  await again.close()
  expect(tools((await EditSession.open(project()))!)).toHaveLength(4)
})

it('does not bring in twice what was stored when the page was killed', async () => {
  const { session } = await started()
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  // Read while the result shows, since confirming clears these files. Written back later, they
  // give the state of a page that ended after storing the step but before clearing.
  const kept = await Promise.all(
    leftovers().map(async (name) => [project() + name, await platform.files.read(project() + name)] as const),
  )
  await session.confirm()
  await vi.waitFor(() => expect(leftovers()).toEqual([]))
  for (const [path, content] of kept) await platform.files.write(path, content)
  restart()
  expect(tools((await EditSession.open(project()))!)).toEqual([null, 'glass'])
  expect(leftovers()).toEqual([])
})

it.each([
  ['its page was killed', async () => {}],
  ['its editor was closed', ({ close }: Awaited<ReturnType<typeof started>>) => close()],
])('keeps what showed while a further job ran, and brings that one in as well, after %s', async (_when, leave) => {
  const running = await started('round')
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(running.session)).toBe(5))
  await running.jobs.start('glass', { choice: 'square' })
  await leave(running)
  restart()
  await backgroundJobs().restore()
  const again = (await EditSession.open(project()))!
  // Sending the second job moved the first result aside; what the tool had made until then was
  // copied first, so the 5 is not lost.
  expect([shownValue(again), tools(again)]).toEqual([5, [null, 'glass']])
  await again.close()
  await finish(jobIds()[1]!, 6)
  await vi.waitFor(() => expect(leftovers()).toContain('pending_result.png'))
  const last = (await EditSession.open(project()))!
  // 6 shows that the second result was laid on the photo as well; on top of the first it would be
  // 6 + (5 - 1) * 10 = 46.
  expect([shownValue(last), tools(last), leftovers()]).toEqual([6, [null, 'glass', 'glass'], []])
})

it('goes back to what showed before a job that was cancelled', async () => {
  const { session, jobs } = await started('round')
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(shownValue(session)).toBe(5))
  await jobs.start('glass', { choice: 'square' })
  await jobs.cancel()
  await vi.waitFor(() => expect(statusOf(jobIds()[1]!)).toBe(499))
  // The choice changes only when a result shows, so a job cancelled before that leaves round
  // standing.
  expect([shownValue(session), jobs.choice]).toEqual([5, 'round'])
  await jobs.start('glass', { choice: 'round' })
  expect([shownValue(session), jobIds().length]).toEqual([5, 2])
  await session.confirm()
  await vi.waitFor(() => expect(leftovers()).toEqual([]))
  expect(tools(session)).toEqual([null, 'glass'])
})

it('starts one job for two taps', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('glass')
  // Both calls get the same jobs object, and the first is marked as starting before control comes
  // back from it, so the second returns at once.
  await Promise.all([editorJobs(session).start('glass', {}), editorJobs(session).start('glass', {})])
  expect(jobIds()).toHaveLength(1)
})

it.each(['while the photo is made ready', 'when the backend has just taken it'])(
  'costs nothing what is given up %s, and lets the next one start at once',
  async (when) => {
    const session = await EditSession.create('picked/a.png')
    const jobs = editorJobs(session)
    await session.begin('glass')
    const given = new AbortController()
    const first = jobs.start('glass', {}, given.signal).catch(() => {})
    // Here a job exists by now, and the callback that gets its id sees the signal and cancels it;
    // in the other case the preparation throws before anything is sent.
    if (when === 'when the backend has just taken it') await vi.waitFor(() => expect(jobIds()).toHaveLength(1))
    given.abort()
    await jobs.start('glass', {})
    await first
    const open = jobIds().filter((id) => statusOf(id) !== 499)
    expect([open.length, jobs.job?.id]).toEqual([1, open[0]])
  },
)

it('finds the result after a restart in a project that has another name now', async () => {
  await (await started()).close()
  // The job was sent with a path in the old folder; the file awaited below shows that its result
  // follows the new name, even after a restart.
  await renameProject(project(), 'Summer')
  restart()
  await backgroundJobs().restore()
  await finish(jobIds()[0]!, 5)
  await vi.waitFor(() => expect(leftovers()).toContain('pending_result.png'))
  expect(shownValue((await EditSession.open('projects/Summer/'))!)).toBe(5)
})

it.each(['this window', 'another window', 'a start without a connection'])(
  'ends the job of a project that was deleted in %s, and makes no new project for it',
  async (where) => {
    const { close } = await started()
    await close()
    // The project is then deleted by an environment that has not restored its jobs.
    if (where !== 'this window') restart()
    platform.cloud.server.offline = where === 'a start without a connection'
    await deleteProject(project())
    // The cancellation could not reach the server; the next start, with a connection, has to get
    // it through.
    if (platform.cloud.server.offline) restart()
    platform.cloud.server.offline = false
    await backgroundJobs().restore()
    await vi.waitFor(() => expect(statusOf(jobIds()[0]!)).toBe(499))
    expect([platform.files.list(projectsFolder), backgroundJobs().jobs]).toEqual([[], []])
  },
)

it.each(['open', 'closed'])(
  'tells in the %s editor that a job has failed, and lets the next one start',
  async (when) => {
    const { session, jobs, close } = await started()
    if (when === 'closed') await close()
    platform.cloud.server.failJob(jobIds()[0]!, 500)
    // An open editor takes the failed job away, while without one it may stay listed as failed;
    // both pass here.
    await vi.waitFor(() => expect(backgroundJobs().jobs.filter(({ status }) => status !== 'failed')).toEqual([]))
    if (when === 'closed') await EditSession.open(project())
    await vi.waitFor(() => expect(leftovers()).toEqual([]))
    expect(navigator().top?.kind).toBe('dialog')
    // Looked up by the path of the result, so the old session answers for the reopened project
    // too.
    expect(editorJobs(session).job).toBeUndefined()
    if (when === 'open') await jobs.start('glass', {})
    expect(jobIds()).toHaveLength(when === 'open' ? 2 : 1)
  },
)

it('leaves nothing behind when a job cannot be paid', async () => {
  const session = await EditSession.create('picked/a.png')
  const { uid } = platform.cloud.auth.user.value!
  platform.cloud.server.documents.patch(`userCredit/${uid}`, { pro_gift: 0 })
  await session.begin('glass')
  await expect(editorJobs(session).start('glass', {})).rejects.toThrow()
  // The record is written before the job is sent, so an empty list shows that the failed start
  // dropped it.
  expect(leftovers()).toEqual([])
})
