/*
 * Takes collage sessions through their life on a fake platform: begin, change, export, close and
 * reopen, and checks what is left in the project folder each time. Painting and face search are
 * mocked, while files, credits and projects run through the real code on top of the fake. The
 * platform and the mocks are shared variables that beforeEach sets up anew, so each test starts
 * with three picked photos and an anonymous account. A last table checks the format sniffing on
 * raw bytes.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { collageTools } from '@/gui_collage/collageTools'
import { type Collage, rotateFrameImage } from '@/gui_collage/layout/collage'
import { updateLayoutStyle } from '@/gui_collage/layout/collageStyle'
import { documentPath } from '@/gui_collage/session/CollageSession'
import { looksTruncated, sniffImageFormat } from '@/gui_collage/session/imageDecodeFailure'
import { addFramePhoto } from '@/gui_collage/session/projectPhotos'
import { beginCollage, reopenCollage } from '@/gui_collage/session/startCollage'
import { scanProjects } from '@/media/projects/projectList'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ownCoverOf, procFolderOf, projectsFolder } from '@/projects/projectFolder'

// Painting takes a worker, which only browsers have.
const captureCollageImage = vi.hoisted(() => vi.fn(async () => new Blob(['picture'])))
vi.mock('@/gui_collage/paint/captureCollageImage', () => ({ captureCollageImage }))
/**
 * vi.mock is moved above the imports, so the function that its factory uses has to be hoisted as
 * well.
 */
const drawCover = vi.hoisted(() =>
  vi.fn((_: Collage) => ({ width: 1, height: 1, data: new Uint8ClampedArray(4), close() {} })),
)
vi.mock('@/gui_collage/paint/drawCover', () => ({ drawCover }))

/**
 * Kept apart from the vision object so that a test can hold back or shape a single answer.
 */
const faces = vi.fn()
const vision = { setBase: async () => ({ width: 1, height: 1 }), faces, close: async () => {} }
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const photos = ['picked/a.png', 'picked/b.png', 'picked/c.png']

beforeEach(async () => {
  // Some tests count calls or look at the last one, so calls of the test before must not linger.
  vi.clearAllMocks()
  platform = fakePlatform()
  faces.mockResolvedValue([])
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => vision } } as unknown as Engine))
  appRegistry().add({ tools: collageTools })
  await platform.cloud.auth.signInAnonymously()
  for (const [index, path] of photos.entries()) {
    // The sizes are 1x2, 2x2 and 3x2, which makes the first photo a tall one and lets the layouts
    // tell them apart.
    const [width, height] = [index + 1, 2]
    const pixels = { width, height, data: new Uint8ClampedArray(width * height * 4).fill(255) }
    await platform.files.write(path, await platform.codec.encode(pixels, 'png'))
  }
})

const account = () => `userCredit/${platform.cloud.auth.user.value!.uid}`
const credits = () => platform.cloud.server.documents.read(account())?.pro_gift
/**
 * Paths come back in full; cutting off the folder leaves names like source_0.png.
 */
const names = (folder: string) => platform.files.list(folder).map(({ path }) => path.slice(folder.length))

test('a collage comes back as it was left, with copies of its photos', async () => {
  const session = await beginCollage(photos, { margin: 0.95, corner: 0.3 })
  const { folder } = session
  expect(names(folder)).toEqual(expect.arrayContaining(['source_0.png', 'source_1.png', 'source_2.png']))
  expect(platform.files.has('picked/a.png')).toBe(true)

  session.swap(0, 2)
  session.change((now) => rotateFrameImage(now, 1))
  const { shown: collage } = session
  session.change((now) => ({ ...now, style: updateLayoutStyle(now.style, { backgroundColor: '#123456' }) }))
  // Taken with the new colour in place. The step back and the step forward below must end at this
  // same state, which closing then stores.
  const left = collage.value
  session.step(-1)
  expect(collage.value.style.backgroundColor).toBeNull()
  session.step(1)
  await session.close()

  const again = await reopenCollage(folder)
  // Compares by value, since the collage has been through JSON; this also covers the renamed photo
  // fields and the style.
  expect(again!.shown.value).toEqual(left)
  expect(again!.shown.value.photos.map(({ file }) => file)).toEqual(['source_2.png', 'source_1.png', 'source_0.png'])
})

test('faces that are found late move photos within their frames, and the layout stays', async () => {
  // Replaced as soon as the promise below is made, and then resolves the first face search when
  // the test wants it.
  let find = (_found: unknown[]) => {}
  faces.mockReturnValueOnce(new Promise((resolve) => (find = resolve)))
  // Only setTimeout is faked: the wait for faces in beginCollage can then be run out at once,
  // while promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const beginning = beginCollage(photos, {})
  await vi.waitFor(() => expect(faces).toHaveBeenCalled())
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  const session = await beginning
  // The layout was chosen without any faces. It is kept here to be compared by identity at the
  // end.
  const { layout } = session.kept
  // Of the tall photo all matters.
  find([{ box: { x: 0, y: 0, width: 1, height: 1 } }])
  await vi.waitFor(() => expect(session.pictures.focus['source_0.png']).toBeDefined())
  // Photos are searched one after the other, so the second and third calls can only come once the
  // first has been answered.
  await vi.waitFor(() => expect(faces).toHaveBeenCalledTimes(3))
  await session.close()
  expect(session.kept.layout).toBe(layout)
})

test('edited photos stay as long as a frame shows them', async () => {
  const session = await beginCollage(photos, {})
  // Both copies are made for the same frame from the same photo, and only the time in their names
  // keeps them apart.
  const [unused, used] = [
    await addFramePhoto(session.folder, 1, photos[0]!),
    await addFramePhoto(session.folder, 1, photos[0]!),
  ]
  expect(unused.file).not.toBe(used.file)
  session.change((now) => ({ ...now, photos: now.photos.with(1, used) }))
  await session.close()
  // Reopening clears out edits that the stored document does not name. The unused one goes, the
  // one in frame 1 stays.
  await reopenCollage(session.folder)
  expect([unused, used].map(({ file }) => platform.files.has(session.folder + file))).toEqual([false, true])
})

test('what the photo editor hands back counts, also when the collage is left along with it', async () => {
  const session = await beginCollage(photos, {})
  const edited = await addFramePhoto(session.folder, 1, photos[0]!)
  const handBack = async () => session.change((now) => ({ ...now, photos: now.photos.with(1, edited) }))
  // The editor hands its picture back only while it is being closed, a timer later. The session
  // has to wait for that before it writes the document, or the edit would be lost.
  session.photoEditor = { close: () => new Promise((resolve) => setTimeout(() => resolve(handBack()))) }
  await session.close()
  expect((await reopenCollage(session.folder))!.kept.photos[1]).toEqual(edited)
})

test('with a damaged document the photos are arranged anew, which is told', async () => {
  const session = await beginCollage(photos, {})
  await session.close()
  // JSON that breaks off makes the reading throw, and the three source photos in the folder are
  // then arranged like a new collage.
  await platform.files.write(documentPath(session.folder), '{"layout":')
  expect((await reopenCollage(session.folder))!.shown.value.photos).toHaveLength(3)
  expect(navigator().top?.kind).toBe('dialog')
  // A folder with neither a document nor photos has nothing to arrange, so the answer is null.
  expect(await reopenCollage('projects/1/')).toBeNull()
})

test('a photo that is gone makes no project', async () => {
  await expect(beginCollage([photos[0]!, 'picked/gone.png'], {})).rejects.toThrow('One or more images do not exist')
  // The photos are checked before the folder is made, so a failure leaves no half-filled project
  // behind.
  expect(platform.files.list(projectsFolder)).toEqual([])
})

test('each change is paid for once, also after the project was closed', async () => {
  // From 5 credits the first export leaves 4. The second export and the one after reopening cost
  // nothing, and only the rotation brings it down to 3.
  platform.cloud.server.documents.patch(account(), { pro_gift: 5 })
  const session = await beginCollage(photos, {})
  expect(session.price).toBe(1)
  const first = await session.export()
  expect(await session.export()).toBe(first)
  // The second export answered with the same path, without painting the picture again.
  expect([credits(), session.price, captureCollageImage.mock.calls.length]).toEqual([4, 0, 1])
  await session.close()
  const again = (await reopenCollage(session.folder))!
  // That this state is paid for has to come from the stored document, as the session is a new one.
  await again.export()
  expect(credits()).toBe(4)
  again.change((now) => rotateFrameImage(now, 0))
  const last = await again.export()
  expect(credits()).toBe(3)
  const stored = platform.files.list(procFolderOf(again.folder)).map(({ path }) => path)
  // Besides the cover only the latest export is left; the picture of the earlier state has been
  // removed.
  expect(stored.filter((path) => path !== ownCoverOf(again.folder))).toEqual([last])
})

test('its project shows the collage as it is, also one that was never saved', async () => {
  const session = await beginCollage(photos, {})
  const cover = ownCoverOf(session.folder)
  // The cover is not awaited by beginCollage, so the test waits until it lies in the folder.
  await vi.waitFor(() => expect(platform.files.has(cover)).toBe(true))
  const rows = await scanProjects({ featureKind: 'collage', listProjects: async () => [session.folder] })
  expect(rows).toMatchObject([{ preview: cover, media: [cover] }])
  session.change((now) => rotateFrameImage(now, 0))
  // Whoever leaves at once finds it there, too.
  await session.close()
  // Identity shows that the cover was painted from the final collage, after the rotation, and not
  // from an earlier state.
  expect(drawCover.mock.lastCall![0]).toBe(session.kept)
})

// Each row gives the bytes, the expected format and whether the end is missing. In the whole photo
// the pair 0xff, 0 within the picture data must not count as an end. The half picture claims 100 +
// 8 bytes but has 12. Unknown formats are not called truncated, not even an empty file.
test.each<[string, number[], type: string, truncated: boolean]>([
  ['a whole photo', [0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 0xff, 0, 2, 0xff, 0xd9], 'jpeg', false],
  ['one that was cut short', [0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 0xff, 0, 2], 'jpeg', true],
  ['a drawing without its end', [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0], 'png', true],
  ['a sound', [...new TextEncoder().encode('RIFF0000WAVE')], 'unknown', false],
  [
    'half a picture',
    [...new TextEncoder().encode('RIFF'), 100, 0, 0, 0, ...new TextEncoder().encode('WEBP')],
    'webp',
    true,
  ],
  ['a photo of a phone', [0, 0, 0, 24, ...new TextEncoder().encode('ftypmif1')], 'heif', false],
  ['nothing', [], 'unknown', false],
])('tells %s from its bytes', (_, bytes, type, truncated) => {
  const file = new Uint8Array(bytes)
  expect([sniffImageFormat(file), looksTruncated(file)]).toEqual([type, truncated])
})
