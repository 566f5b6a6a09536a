/*
 * Runs whole edit sessions on a fake platform, with an engine whose pictures have one flat colour,
 * so that a single byte tells which edit shows. The tests open tools, preview or make edits,
 * confirm, abort and step, then compare the shown value with the numbers of the files in `proc`. A
 * page that was killed is played by a promise that never settles, then a new environment on the
 * same platform, and the project opened again. All helpers share `platform` and `held`, which are
 * set anew before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import { navigator } from '@/app/routing/navigator'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { payDebts } from '@/gui_editor/session/debts'
import { EditSession } from '@/gui_editor/session/EditSession'
import { mostSteps } from '@/gui_editor/session/editState'
import type { Asked } from '@/gui_editor/session/edits'
import { removeLeftWorkFolders } from '@/gui_editor/session/workFolders'
import { deleteProject, renameProject } from '@/media/projects/projectChanges'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectsFolder } from '@/projects/projectFolder'

const pixel = (value: number, { width, height } = { width: 2, height: 2 }) => ({
  width,
  height,
  data: new Uint8ClampedArray(width * height * 4).fill(value),
})
/** More than a screen shows: its steps have smaller copies, and the whole pictures follow. */
const large = { width: 1500, height: 1400 }
/**
 * The helpers read it when they are called, not when they are made, so they work on the files of
 * the running test.
 */
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
/** How many pictures the engine holds. */
let held = 0

/** Pictures of one colour: an edit sets the value that the next output has. */
function openVision() {
  // Goes up here and down in `close`, so a session that fails to begin shows by a count that is
  // not back at 0.
  held++
  let picture = pixel(0)
  const png = () => platform.codec.encode(picture, 'png')
  // Reads the stored file, not a picture kept in memory, so a file that is damaged or missing
  // makes the engine fail as well.
  const setBase = async (path: string) => {
    picture = platform.codec.pixels(await platform.codec.decode(path)) as typeof picture
    return { ...picture, reduced: false }
  }
  const keepOutput = async (path: string) => {
    await platform.files.write(path, await png())
    return picture
  }
  return {
    // Keeps the size and replaces the colour: `paint(3)` on a picture of 2 by 2 gives 16 bytes of
    // 3. What was there before does not shine through.
    paint: async (next: number) => {
      picture = pixel(next, picture)
    },
    setBase,
    openPhoto: async (photo: string, path: string) => {
      await setBase(photo)
      return { ...(await keepOutput(path)), reduced: false }
    },
    keepOutput,
    size: async () => picture,
    output: async () => platform.codec.decode(await png()),
    cancel: async () => {},
    close: async () => void held--,
  }
}
/** The engine of this test has one edit. */
const paint = (value: number) => ['paint', value] as unknown as Asked

beforeEach(async () => {
  held = 0
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
  await platform.cloud.auth.signInAnonymously()
  // The photos have the values 1 and 40, which differ from what the tests paint, so a shown value
  // tells a photo from an edit.
  await platform.files.write('picked/a.png', await platform.codec.encode(pixel(1), 'png'))
  await platform.files.write('picked/large.png', await platform.codec.encode(pixel(40, large), 'png'))
})

const shownValue = (session: EditSession) => platform.codec.pixels(session.shown.value!.image).data[0]
/**
 * Takes the first folder it finds, so it fits tests with a single project. The slash at its end
 * belongs to it, as the paths below are joined without one.
 */
const project = () =>
  platform.files
    .list(projectsFolder)
    .find(({ folder }) => folder)!
    .path.concat('/')
/**
 * Small copies end in `.webp` and drop out here. The names are sorted as numbers, since as text 10
 * would come before 2.
 */
const pictures = () =>
  platform.files
    .list(`${project()}proc`)
    .flatMap(({ path }) => path.match(/(\d+)\.png$/)?.[1] ?? [])
    .map(Number)
    .sort((one, other) => one - other)

/** Also before a test ends: the next one has other files, into which the rest would be written. */
const stored = (session: EditSession) => expect.poll(() => session.storing.value).toBe(false)

/** No whole picture is written until the answer is called. */
function holdWholePictures(): () => void {
  const { write } = platform.files
  const asked = new Deferred()
  // Only `.png` files wait. Small copies still get through, so a result can show and be confirmed
  // while its whole picture hangs. Once released, later writes pass at once, although the wrapper
  // stays in place.
  platform.files.write = async (path, data) => {
    if (path.endsWith('.png')) await asked.promise
    return write.call(platform.files, path, data)
  }
  return () => asked.complete()
}

/**
 * Adds exactly one step and waits until it is stored, so a test can read the file numbers right
 * after it.
 */
async function edited(session: EditSession, value: number): Promise<void> {
  await session.begin('tune')
  session.preview(paint(value))
  await session.confirm()
  await stored(session)
}

it('makes one step of what a tool did, takes it back, and opens where it was left', async () => {
  const session = await EditSession.create('picked/a.png')
  await edited(session, 2)
  await session.begin('eraser')
  await session.make(paint(3))
  await session.make(paint(4))
  // Goes back within the open tool, from 4 to 3. The picture's own history still ends at the step
  // with 2, and that is what the abort returns to.
  await session.step(-1)
  expect(shownValue(session)).toBe(3)
  await session.abort()
  await stored(session)
  expect([shownValue(session), pictures()]).toEqual([2, [0, 1]])
  await edited(session, 5)
  await session.step(-1)
  await session.close()
  expect(platform.files.list('tmp/edit')).toEqual([])

  // Opens at step 1 with the value 2, while step 2 with the value 5 is still there to be redone.
  // The edit with 6 then takes the place of step 2, so three files remain and redo is gone.
  const again = (await EditSession.open(project()))!
  expect([shownValue(again), again.canStep(1)]).toEqual([2, true])
  await edited(again, 6)
  expect([pictures(), again.canStep(1)]).toEqual([[0, 1, 2], false])
  expect(again.state.value.history.steps.map(({ tool }) => tool)).toEqual([null, 'tune', 'tune'])
})

it('keeps two tools apart while the whole picture of the first is still being written', async () => {
  const session = await EditSession.create('picked/large.png')
  await stored(session)
  const writeWhole = holdWholePictures()
  await session.begin('glass')
  await session.make(paint(2))
  await session.abort()
  await session.begin('beautify')
  // The whole picture of the first tool is still waiting in the queue here. If it got mixed up
  // with the work of the second, redo would show 2 at the end instead of 3.
  await session.make(paint(3))
  writeWhole()
  await stored(session)
  await session.confirm()
  await stored(session)
  // The photo is 40 and the edits are 2 and 3, so a value above 30 can only be the photo.
  await session.step(-1)
  // The small copy loses a little.
  expect(shownValue(session)).toBeGreaterThan(30)
  await session.step(1)
  expect([shownValue(session), pictures()]).toEqual([3, [0, 1]])
  await stored(session)
})

it('leaves the copy alone that the next tool reads while the whole picture is stored', async () => {
  const session = await EditSession.create('picked/large.png')
  await edited(session, 2)
  // From the photo the next confirm replaces step 1, so its files get names that were in use
  // before.
  await session.step(-1)
  await session.begin('tune')
  session.preview(paint(3))
  const writeWhole = holdWholePictures()
  await session.confirm()
  const changed: string[] = []
  // Listens only after the confirm, because that is what moves the small copy to its place. Any
  // change to it from here on would disturb a tool that reads it.
  platform.files.changes.listen((changes) => changed.push(...changes.map(({ path }) => path)))
  writeWhole()
  await stored(session)
  expect(changed).toContain(`${project()}proc/1.png`)
  expect(changed).not.toContain(`${project()}proc/small/1.webp`)
})

it('keeps what shows when a person just goes on', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('tune')
  session.preview(paint(7))
  // Both calls find `tune` open and share one confirm, so 7 becomes one step and not two. The
  // first call then sees that a newer tap came and opens nothing.
  await Promise.all([session.begin('filters'), session.begin('crop')])
  await stored(session)
  expect([shownValue(session), pictures(), session.state.value.tool?.kind]).toEqual([7, [0, 1], 'crop'])
  // Nothing to keep: the tool closes at once, and the last tap still counts.
  await Promise.all([session.begin('filters'), session.begin('tune')])
  expect(session.state.value.tool?.kind).toBe('tune')
})

it('takes back what only shows, and brings it again', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('tune')
  session.preview(paint(7))
  // `preview` gives nothing to wait for, so the test polls until the engine's answer shows.
  await expect.poll(() => shownValue(session)).toBe(7)
  // A preview is no step yet: going back only hides it and leaves the tool open, and going forward
  // runs the same edit again.
  await session.step(-1)
  expect([shownValue(session), session.canStep(-1), session.canStep(1)]).toEqual([1, false, true])
  await session.step(1)
  await expect.poll(() => shownValue(session)).toBe(7)
  expect(session.canStep(1)).toBe(false)
  await session.step(-1)
  // A new preview takes the place of the one that was taken back, so there is nothing left to
  // redo.
  session.preview(paint(8))
  expect(session.canStep(1)).toBe(false)
  await session.confirm()
  await stored(session)
  expect(shownValue(session)).toBe(8)
})

it('lets the oldest step go at the limit, never the photo, and closes the gap of a page that was killed meanwhile', async () => {
  const session = await EditSession.create('picked/a.png')
  for (let step = 1; step <= mostSteps; step++) await edited(session, step + 1)
  // The photo and all the edits would be one picture more than the limit. The edit with 2 went, so
  // the way forward from the photo leads from 1 straight to 3.
  expect(pictures()).toHaveLength(mostSteps)
  for (let step = 0; step < mostSteps; step++) await session.step(-1)
  expect(shownValue(session)).toBe(1)
  await session.step(1)
  expect(shownValue(session)).toBe(3)
  await stored(session)

  // A file missing in the middle stands for the gap. Opening drops that step, so the history is
  // one shorter, and the numbers of the files must again match the ids of the steps.
  await platform.files.remove(`${project()}proc/4.png`)
  const again = (await EditSession.open(project()))!
  expect(again.state.value.history.steps).toHaveLength(mostSteps - 1)
  expect(pictures()).toEqual(again.state.value.history.steps.map(({ id }) => id))
})

it('follows a renamed project, and says when it is gone', async () => {
  const session = await EditSession.create('picked/a.png')
  await edited(session, 2)
  await renameProject(project(), 'Lake')
  // The session was opened under the old name. Its next step must land in the renamed folder as
  // number 2 and not bring the old folder back.
  await edited(session, 3)
  expect([session.folder, pictures()]).toEqual(['projects/Lake/', [0, 1, 2]])
  await deleteProject('projects/Lake/')
  await expect.poll(() => session.project.lost.value).toBe('deleted')
})

it('leaves nothing open of a project whose picture is damaged', async () => {
  await (await EditSession.create('picked/a.png')).close()
  // The photo is the only step, so there is no other one to fall back on and the opening has to
  // fail.
  const [picture] = platform.files.list(`${project()}proc`).filter(({ path }) => path.endsWith('.png'))
  await platform.files.write(picture!.path, 'no picture')
  await expect(EditSession.open(project())).rejects.toThrow()
  expect(held).toBe(0)
})

it('opens at the newest step that can be read, says so, and steps over the others', async () => {
  const session = await EditSession.create('picked/large.png')
  for (const value of [2, 3, 4, 5]) await edited(session, value)
  await session.close()
  // Of the third only the small copy is damaged.
  for (const name of ['4.png', 'small/3.webp', '2.png'])
    await platform.files.write(`${project()}proc/${name}`, 'no picture')

  // The values 2 to 5 are the steps 1 to 4. Step 4 is passed over for its damaged whole picture;
  // step 3 still counts, because its whole file can stand in for the small copy.
  const again = (await EditSession.open(project()))!
  expect([again.state.value.history.at, again.shown.value!.path]).toEqual([3, `${project()}proc/3.png`])
  expect(navigator().top?.kind).toBe('dialog')
  await again.step(-1)
  // Undo passes over the damaged step 2 and lands on 1. The edit with 9 then becomes the new step
  // 2, and what came after it goes.
  expect(again.state.value.history.at).toBe(1)
  await edited(again, 9)
  expect(pictures()).toEqual([0, 1, 2])
})

it('goes back to what is stored when a picture cannot be written', async () => {
  const session = await EditSession.create('picked/large.png')
  await edited(session, 2)
  const { write } = platform.files
  platform.files.write = async (path, data) => {
    // Small copies are still written, so the edit can show although its whole picture fails. The
    // session then returns to the history on disk: the photo and the step with 2.
    if (/proc|tool/.test(path) && path.endsWith('.png')) throw new PlatformError('no-space', 'full')
    return write.call(platform.files, path, data)
  }
  await edited(session, 3)
  platform.files.write = write
  expect([shownValue(session), pictures(), session.state.value.history.steps.length]).toEqual([2, [0, 1], 2])
})

it('keeps paid work unconfirmed without a connection, and takes its price once for two quick taps', async () => {
  appRegistry().add({ tools: [{ kind: 'eraser', price: 5, charged: 'onConfirm' }] })
  const session = await EditSession.create('picked/a.png')
  const account = `userCredit/${platform.cloud.auth.user.value!.uid}`
  platform.cloud.server.documents.patch(account, { pro_gift: 10 })
  await session.begin('eraser')
  await session.make(paint(2))
  platform.device.online.value = false
  // The credits are checked before anything is noted or stored, so a refusal leaves the tool open
  // with its result, and the same confirm can be tried later.
  await expect(session.confirm()).rejects.toMatchObject({ userMessage: expect.stringContaining('offline') })
  expect([shownValue(session), session.state.value.tool?.kind]).toEqual([2, 'eraser'])

  platform.device.online.value = true
  // The second tap gets the promise of the confirm that is already running. So 10 credits become 5
  // and not 0.
  await Promise.all([session.confirm(), session.confirm()])
  await stored(session)
  // Polled, because the session starts the payment after storing the step and does not wait for
  // it.
  await vi.waitFor(() => expect(platform.cloud.server.documents.read(account)).toMatchObject({ pro_gift: 5 }))
  expect(pictures()).toEqual([0, 1])
})

// The second column holds the numbers of the whole pictures on disk when the page ends: the
// photo's, or none at all.
it.each([
  ['after', [0]],
  ['before', []],
])(
  'finishes the last step at the next opening when the page ended right after the confirm, %s the photo was stored, and takes its price once',
  async (when, written) => {
    appRegistry().add({ tools: [{ kind: 'eraser', price: 5, charged: 'onConfirm' }] })
    const session = await EditSession.create('picked/large.png')
    const account = `userCredit/${platform.cloud.auth.user.value!.uid}`
    platform.cloud.server.documents.patch(account, { pro_gift: 10 })
    if (when === 'after') await stored(session)
    // From now on no whole picture is stored any more.
    const { write } = platform.files
    // A promise that never settles acts like a page that ended in the middle of writing: no error
    // reaches the session, so it does not fall back.
    platform.files.write = (path, data) =>
      path.endsWith('.png') ? new Promise<void>(() => {}) : write.call(platform.files, path, data)
    await session.begin('eraser')
    await session.make(paint(2))
    await session.make(paint(3))
    await session.confirm()
    expect([shownValue(session), pictures()]).toEqual([3, written])

    platform.files.write = write
    // The new environment stands for a fresh page, while the same `platform` keeps the files, the
    // account and its credits.
    setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
    appRegistry().add({ tools: [{ kind: 'eraser', price: 5, charged: 'onConfirm' }] })
    const again = (await EditSession.open(project()))!
    // Both strokes are done again from the note, 2 and then 3, and make a single step. The empty
    // `asked` folder shows that the note is gone, so a further opening would not do it twice.
    expect([shownValue(again), pictures(), platform.files.list(`${project()}proc/asked`)]).toEqual([3, [0, 1], []])
    expect(again.state.value.history.steps.map(({ tool }) => tool)).toEqual([null, 'eraser'])
    await vi.waitFor(() => expect(platform.cloud.server.documents.read(account)).toMatchObject({ pro_gift: 5 }))
  },
)

it.each(['a', 'large'])('finishes a step whose small copy of %s.png was never made', async (photo) => {
  const session = await EditSession.create(`picked/${photo}.png`)
  await edited(session, 2)
  await edited(session, 3)
  await session.step(-1)
  await stored(session)
  await session.begin('tune')
  // The confirm calls this function twice, first to note the edit and then to make it. The first
  // call answers `paint(7)` and the second never ends, so the note is all that is left of the
  // step.
  let isAsked = false
  session.keepAtConfirm(() => {
    // Once it is noted, nothing is heard of this page any more.
    if (isAsked) return new Promise<Asked>(() => {})
    isAsked = true
    return paint(7)
  })
  void session.confirm()
  // The number is 2 because the undo went back to step 1: the new step replaces the one with 3,
  // and nothing can be redone afterwards.
  await expect.poll(() => platform.files.has(`${project()}proc/asked/2/step.json`)).toBe(true)

  setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
  const again = (await EditSession.open(project()))!
  expect([shownValue(again), pictures(), again.canStep(1)]).toEqual([7, [0, 1, 2], false])
})

it('finishes a step whose files were still being copied when the page ended', async () => {
  const session = await EditSession.create('picked/a.png')
  await stored(session)
  const file = `${session.newFilePrefix()}filled.png`
  await platform.files.write(file, await platform.codec.encode(pixel(9), 'png'))
  const { copy } = platform.files
  // The copy never ends, so the confirm cannot either, which is why it is not awaited. The test
  // waits for the record of the step instead.
  platform.files.copy = () => new Promise(() => {})
  await session.begin('tune')
  session.keepAtConfirm(['setBase', file] as unknown as Asked)
  void session.confirm()
  await expect.poll(() => platform.files.has(`${project()}proc/asked/1/step.json`)).toBe(true)

  platform.files.copy = copy
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
  await removeLeftWorkFolders()
  // The picture that the edit needs is no longer at its old path, yet the opening below must still
  // bring the value 9.
  expect(platform.files.has(file)).toBe(false)
  const again = (await EditSession.open(project()))!
  expect([shownValue(again), pictures()]).toEqual([9, [0, 1]])
})

it('takes the price of a step when the page ended as soon as that was in its place', async () => {
  const tool = { kind: 'eraser', price: 5, charged: 'onConfirm' } as const
  appRegistry().add({ tools: [tool] })
  const session = await EditSession.create('picked/a.png')
  const account = `userCredit/${platform.cloud.auth.user.value!.uid}`
  platform.cloud.server.documents.patch(account, { pro_gift: 10 })
  const { move } = platform.files
  platform.files.move = async (from, to) => {
    await move.call(platform.files, from, to)
    // The real move is done first and only then everything stops. The picture is in its place, but
    // the payment that follows the storing is never reached.
    if (to.endsWith('proc/1.png')) await new Promise(() => {})
  }
  await session.begin('eraser')
  await session.make(paint(2))
  void session.confirm()
  await expect.poll(() => pictures()).toEqual([0, 1])

  platform.files.move = move
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: openVision } } as unknown as Engine))
  appRegistry().add({ tools: [tool] })
  const again = (await EditSession.open(project()))!
  expect([shownValue(again), pictures()]).toEqual([2, [0, 1]])
  // The opening has to take the price although the step needs no more work: 10 credits become 5.
  await vi.waitFor(() => expect(platform.cloud.server.documents.read(account)).toMatchObject({ pro_gift: 5 }))
})

it('pays at the next start what a page has stored and not paid any more, and nothing for somebody else', async () => {
  appRegistry().add({ tools: [{ kind: 'eraser', price: 5, charged: 'onConfirm' }] })
  const userId = platform.cloud.auth.user.value!.uid
  platform.cloud.server.documents.patch(`userCredit/${userId}`, { pro_gift: 10 })
  const owed = { kind: 'eraser', name: 'one', userId }
  // Two debts that differ in name and owner. Only the one of the user who is signed in may be
  // taken from this account.
  await runtimeStore().writeStored('editorDebts', { list: [owed, { ...owed, name: 'two', userId: 'somebody' }] })
  await payDebts()
  // The second call must find nothing left to pay for this user, or the account would end at 0
  // instead of 5.
  await payDebts()
  expect(platform.cloud.server.documents.read(`userCredit/${userId}`)).toMatchObject({ pro_gift: 5 })
})

it('shows what a tool has made although the one before is still closing', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('tune')
  session.preview(paint(7))
  await expect.poll(() => shownValue(session)).toBe(7)
  const { codec } = platform
  const decode = codec.decode.bind(codec)
  const [asked, slow] = [new Deferred(), new Deferred()]
  // Slows a single decode, the one by which the abort gets the picture from before the tool.
  // `asked` tells that it has begun, and `slow` holds it back; later ones run as usual.
  vi.spyOn(codec, 'decode').mockImplementationOnce(async (...photo) => {
    asked.complete()
    await slow.promise
    return decode(...photo)
  })
  const closing = session.abort()
  await asked.promise
  // The next tool opens and shows 3 while the abort still waits for its picture. When that
  // arrives, something newer shows, so it must be dropped.
  await session.begin('eraser')
  await session.make(paint(3))
  slow.complete()
  await closing
  expect(shownValue(session)).toBe(3)
  await stored(session)
})

it('counts every tap on undo, and forgets a glance that ended before the old picture was there', async () => {
  const session = await EditSession.create('picked/a.png')
  await edited(session, 2)
  await edited(session, 3)
  // The steps run one after the other, from 3 over 2 to 1. Side by side, both would start from the
  // same state, and the second would be lost.
  await Promise.all([session.step(-1), session.step(-1)])
  expect(shownValue(session)).toBe(1)
  await session.step(1)
  // The button is let go while the old picture is still loading. When it arrives the newest call
  // no longer asks for it, so it must not stay on the screen.
  await Promise.all([session.compare(true), session.compare(false)])
  expect(session.compared.value).toBeNull()
  await stored(session)
})

it('makes nothing of what a person gave up, and goes on with the next', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('eraser')
  const given = new AbortController()
  const making = session.make(
    () => {
      // Gives up from within the edit, while it is tried on the small copy, and still answers. The
      // signal is looked at again after the engine is done, so 7 neither shows nor becomes a step.
      given.abort()
      return paint(7)
    },
    { signal: given.signal },
  )
  await making
  expect(shownValue(session)).toBe(1)
  expect(session.canStep(-1)).toBe(false)
  await session.make(paint(3))
  expect(shownValue(session)).toBe(3)
  await session.confirm()
  await stored(session)
  expect(pictures()).toEqual([0, 1])
})

it('keeps nothing of a tool that was cancelled during its confirm, and leaves the next one alone', async () => {
  const session = await EditSession.create('picked/a.png')
  let go = () => {}
  const waiting = new Promise<Asked>((resolve) => {
    go = () => resolve(paint(2))
  })
  await session.begin('crop')
  session.keepAtConfirm(() => waiting)
  const confirming = session.confirm()
  await session.abort()
  await session.begin('tune')
  // Only now does the confirm of `crop` get its edit. That tool was closed and the work of `tune`
  // is the current one, so it must end without a step and without closing `tune`.
  go()
  await confirming
  expect([session.state.value.tool?.kind, session.canStep(-1)]).toEqual(['tune', false])
  await session.abort()
  await stored(session)
  expect(pictures()).toEqual([0])
})

it('keeps nothing of a thing that was lifted and not moved when the person just goes on', async () => {
  const session = await EditSession.create('picked/a.png')
  for (const moved of [false, true]) {
    await session.begin('move')
    await session.make(paint(2))
    // When nothing was moved, `end` acts as an abort and also drops the 2 that was made. When it
    // was moved, `end` confirms, and there is a step to undo.
    session.keepAtConfirm(paint(3), moved)
    await session.end()
    expect(session.canStep(-1)).toBe(moved)
  }
  await stored(session)
})

it('lets a confirm that failed be tried again', async () => {
  const session = await EditSession.create('picked/a.png')
  await session.begin('tune')
  let fails = false
  session.preview(() => {
    if (fails) throw new Error('out of memory')
    return paint(7)
  })
  await expect.poll(() => shownValue(session)).toBe(7)
  // The preview has worked, and the same function now throws at the confirm. The session must hold
  // on to what was tried, so that the second confirm needs no new preview.
  fails = true
  await expect(session.confirm()).rejects.toThrow('out of memory')
  fails = false
  await session.confirm()
  await stored(session)
  expect([session.state.value.tool, shownValue(session), pictures()]).toEqual([null, 7, [0, 1]])
})

it('draws looks live, also those that were tried before it could, and tells it once where people stand', async () => {
  const live = { show: vi.fn(), setPeople: vi.fn(), close: vi.fn() }
  const mask = new Blob()
  const drawn: unknown[] = []
  const draw = async (looks: unknown) => void drawn.push(looks)
  const vision = { openSession: () => ({ ...openVision(), personMask: async () => mask, draw }) }
  setEnvironment(new AppEnvironment(platform, { vision, openLivePhoto: async () => live } as unknown as Engine))
  const session = await EditSession.create('picked/a.png')
  await stored(session)
  await session.begin('tune')
  const [dark, soft] = [{ tune: { brightness: -9 } }, { bokeh: { shape: 'heart', radius: 9 } }] as const
  // Not awaited yet: the look is tried while live drawing is still starting, and it has to be
  // shown as soon as that is ready.
  const starting = session.drawLive()
  session.preview(dark)
  await starting
  expect(live.show).toHaveBeenLastCalledWith(dark)
  expect(live.setPeople).not.toHaveBeenCalled()
  session.preview(soft)
  session.preview(null)
  // Taking the preview away shows empty looks, which leaves the plain photo on the canvas without
  // ending live drawing.
  expect(live.show).toHaveBeenLastCalledWith({})
  session.preview(soft)
  // The mask is needed for the blur in `soft`, not for `dark`. It takes time to come, and although
  // `soft` is shown twice it may be handed over only once.
  await vi.waitFor(() => expect(live.setPeople).toHaveBeenCalledExactlyOnceWith(mask))
  // Forgets what was drawn until now, so that the list holds the work of the confirm alone: the
  // engine draws the look once into the picture that is kept.
  drawn.length = 0
  await session.confirm()
  await stored(session)
  expect(drawn).toEqual([soft])
  expect(live.close).toHaveBeenCalledOnce()
})
