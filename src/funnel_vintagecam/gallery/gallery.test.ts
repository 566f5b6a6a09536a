/*
 * Checks the gallery from capture to deletion on a fake platform whose files live apart for each
 * test. Stores and camera are reached through the environment, so a new environment over the same
 * platform acts as a restart: memory is gone, files remain. Several tests make a write fail or put
 * files in place by hand, then look at the list, the edits and the folders together, since a shot
 * must be whole in all three or absent from them.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { deviceCamera } from '@/funnel_vintagecam/camera/deviceCamera'
import { keepShot, notePlan, recoverCaptures } from '@/funnel_vintagecam/gallery/captures'
import {
  addGalleryItem,
  deleteGalleryItems,
  galleryEditStore,
  galleryStore,
  galleryVersionPath,
  loadGalleryItems,
  writeEditHistory,
} from '@/funnel_vintagecam/gallery/galleryStore'
import { groupByMonth } from '@/funnel_vintagecam/gallery/months'
import { initialEditRecordFor, plainEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/** Nothing here can be decoded or drawn: what matters is what is kept. */
const engine = {
  // The two durations differ so that a test can tell which one was kept.
  probe: async () => ({ duration: 12.4, videoDuration: 12.3, width: 640, height: 480 }),
  openThumb: async () => null,
} as unknown as Engine

// Each source file holds its own name as text, so a copy can be recognised by its content wherever
// it ends up.
beforeEach(async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), engine))
  for (const name of ['shot.jpg', 'shot.mp4', 'poster.jpg']) await platform().files.write(`picked/${name}`, name)
})

const text = async (path: string) => new TextDecoder().decode(await platform().files.read(path))
/**
 * Replaces `write` on the current platform for paths with this ending; other writes go through. It
 * lasts until a test puts the old function back or sets up another platform.
 */
const failWritesTo = (name: string) => {
  const { files } = platform()
  const write = files.write.bind(files)
  files.write = async (path, data) => {
    if (path.endsWith(name)) throw new PlatformError('no-space', 'The disk is full')
    return write(path, data)
  }
}
const firstEdit = initialEditRecordFor({ lookId: 'handycam', lutIntensity: 80 }, 'video')!

describe('a capture', () => {
  test('is entered newest first, and found after a restart', async () => {
    await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo' })
    // Only this capture has `moves`, so its source must be gone afterwards while that of the photo
    // stays.
    const video = await addGalleryItem({
      path: 'picked/shot.mp4',
      kind: 'video',
      durationSec: 3,
      poster: 'picked/poster.jpg',
      firstEdit,
      moves: true,
    })
    expect(await text(video.posterPath!)).toBe('poster.jpg')
    expect(platform().files.has('picked/shot.jpg')).toBe(true)
    expect(platform().files.has('picked/shot.mp4')).toBe(false)

    // Same files, new stores: the items below have to come from the disk, with their dates turned
    // back from text into `Date`.
    setEnvironment(new AppEnvironment(platform(), engine))
    const items = await loadGalleryItems()
    expect(items.map(({ kind }) => kind)).toEqual(['video', 'photo'])
    expect(items[0]).toEqual(video)
    expect((await galleryEditStore().load()).get(video.id)).toEqual({ records: [firstEdit], index: 0 })
  })

  test('that does not fit on the disk leaves nothing behind, and stays where it was', async () => {
    // The list is written last, after the file has moved and the edits are stored, so failing here
    // makes `addGalleryItem` undo both of those steps.
    failWritesTo('items.json')
    const capture = { path: 'picked/shot.jpg', kind: 'photo' as const, firstEdit: plainEditRecord, moves: true }
    await expect(addGalleryItem(capture)).rejects.toThrow('The gallery could not be written')
    expect(await loadGalleryItems()).toEqual([])
    expect((await galleryEditStore().load()).size).toBe(0)
    expect(platform().files.list('projects/gallery/media')).toEqual([])
    expect(platform().files.has('picked/shot.jpg')).toBe(true)
  })

  test('goes with everything of its id, and no other', async () => {
    const [kept, gone] = [
      await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo', firstEdit }),
      await addGalleryItem({ path: 'picked/shot.mp4', kind: 'video', poster: 'picked/poster.jpg', firstEdit }),
    ]
    for (const { id } of [kept, gone]) await platform().files.write(galleryVersionPath(id, '7'), 'version')
    await deleteGalleryItems(new Set([gone.id]))
    expect(await loadGalleryItems()).toEqual([kept])
    expect([...(await galleryEditStore().load()).keys()]).toEqual([kept.id])
    // Lists all folders below the gallery and leaves out the two JSON files, so a forgotten poster
    // or version would show up.
    const left = platform()
      .files.list('projects/gallery', true)
      .filter(({ folder, path }) => !folder && !path.endsWith('.json'))
    expect(left.map(({ path }) => path)).toEqual([kept.originalPath, galleryVersionPath(kept.id, '7')])
  })
})

describe('a gallery file', () => {
  // Three sorts of damage: JSON that is no list, a list with an entry that is no item, and text
  // that is not JSON at all.
  test.each(['{}', '[{"id":1}]', '[{'])(
    'that holds %s is kept aside, and the shots are found again',
    async (damaged) => {
      const photo = await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo' })
      const clip = await addGalleryItem({ path: 'picked/shot.mp4', kind: 'video', poster: 'picked/poster.jpg' })
      await platform().files.write('projects/gallery/items.json', damaged)
      setEnvironment(new AppEnvironment(platform(), engine))
      // The list has to be rebuilt from the media folder before this photo is placed there.
      // Otherwise it would be found among the files and then added once more, giving four entries
      // instead of three.
      const next = await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo' })
      const found = await loadGalleryItems()
      expect(found.map(({ id }) => id)).toEqual([next.id, clip.id, photo.id])
      // The poster is matched again by the id in its file name.
      expect(found[1]).toMatchObject({ kind: 'video', posterPath: clip.posterPath })
      const aside = platform()
        .files.list('projects/gallery')
        .find(({ path }) => path.includes('damaged'))
      expect(await text(aside!.path)).toBe(damaged)
    },
  )

  test('that another tab has changed is read again before the next change', async () => {
    const [one] = [await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo' })]
    const theirs = JSON.stringify([{ ...one, id: 'theirs' }, one])
    // Goes past the store, as the write of another tab would. If the store kept its list in
    // memory, the next capture would write over 'theirs'.
    await platform().files.write('projects/gallery/items.json', theirs)
    await addGalleryItem({ path: 'picked/shot.jpg', kind: 'photo' })
    expect((await galleryStore().load()).map(({ id }) => id)).toEqual([expect.any(String), 'theirs', one!.id])
  })

  test('keeps the edits of before when a change cannot be written, and those of others when some are damaged', async () => {
    await writeEditHistory('7', () => ({ records: [plainEditRecord], index: 0 }))
    // Answering the very stack that was passed in counts as no change, hence false.
    expect(await writeEditHistory('7', (stack) => stack)).toBe(false)
    failWritesTo('edits.json')
    // Answering undefined asks for the edits to be removed; as that cannot be written, they must
    // still be there.
    await expect(writeEditHistory('7', () => undefined)).rejects.toThrow('item 7')
    expect((await galleryEditStore().load()).get('7')?.records).toHaveLength(1)

    setEnvironment(new AppEnvironment(fakePlatform(), engine))
    // Stacks are read one by one: the brightness of '7' is no number, so that stack is dropped,
    // while the empty record of '8' is accepted.
    const stored = '{"7":{"records":[{"brightness":"no number"}]},"8":{"records":[{}]}}'
    await platform().files.write('projects/gallery/edits.json', stored)
    expect([...(await galleryEditStore().load()).keys()]).toEqual(['8'])
  })
})

test('what a killed page left behind comes in once, as it was seen, however far it had come', async () => {
  const { files } = platform()
  // The file name and the id differ in each case below, which shows that the id comes from the
  // note and not from the recording.
  const note = (name: string, id: string) =>
    notePlan(`recordings/${name}`, { id, capturedAt: new Date(1_000_000), firstEdit })
  await files.write('recordings/5.mp4', 'clip')
  await note('5.mp4', '4')
  await files.write('recordings/9.jpg', 'photo')
  await note('9.jpg', '8')
  // Moved into the gallery, but not listed there yet.
  await files.write('projects/gallery/media/10.jpg', 'photo')
  await note('11.jpg', '10')
  // Nothing of this one was written.
  await note('13.jpg', '12')
  await recoverCaptures()
  // The second run must find nothing left to do, or the shots would be listed twice.
  await recoverCaptures()
  const items = await loadGalleryItems()
  // The order is not that of the ids, and '12' is missing because neither a recording nor a
  // gallery file exists for it.
  expect(items.map(({ id, kind }) => [id, kind])).toEqual([
    ['8', 'photo'],
    ['4', 'video'],
    ['10', 'photo'],
  ])
  // The date is the noted one, not the time of recovery, and the length is `videoDuration` (12.3),
  // not `duration` (12.4).
  expect(items[1]).toMatchObject({ capturedAt: new Date(1_000_000), durationSec: 12.3 })
  const edits = await galleryEditStore().load()
  for (const { id } of items) expect(edits.get(id)?.records).toEqual([firstEdit])
  expect(files.list('recordings')).toEqual([])
})

test('a photo that did not fit into the gallery comes in at the next start, as it was seen', async () => {
  const viewfinder = { show() {}, close() {} }
  setEnvironment(new AppEnvironment(platform(), { ...engine, openViewfinder: () => viewfinder } as unknown as Engine))
  await deviceCamera().open(true)
  const { files } = platform()
  // Taken before `failWritesTo` replaces it, so that the disk can have room again before the
  // recovery.
  const { write } = files
  failWritesTo('items.json')
  const plan = { id: '7', capturedAt: new Date(1_000_000), firstEdit }
  await expect(deviceCamera().takePhoto(plan)).rejects.toThrow('couldNotSaveThePhoto')
  files.write = write
  await recoverCaptures()
  expect(await loadGalleryItems()).toMatchObject([{ id: '7', kind: 'photo', capturedAt: plan.capturedAt }])
  expect((await galleryEditStore().load()).get('7')?.records).toEqual([firstEdit])
})

test('what is chosen while the camera opens reaches the viewfinder, which is seen only with its look', async () => {
  const view = { looks: {}, shape: 1.5, side: 800 }
  // Holds the `resolve` of the latest `show`, so the test decides when a frame counts as drawn.
  let isDrawn = () => {}
  const show = vi.fn((_: typeof view) => new Promise<void>((resolve) => (isDrawn = resolve)))
  const openViewfinder = () => {
    // Runs just after the viewfinder is returned, while `open` is still being awaited, so the
    // choice arrives in the middle of opening.
    queueMicrotask(() => deviceCamera().show(view))
    return { show, close() {} }
  }
  setEnvironment(new AppEnvironment(platform(), { ...engine, openViewfinder } as unknown as Engine))
  const { hasLook } = deviceCamera()
  await deviceCamera().open(true)
  expect([show.mock.calls, hasLook.value]).toEqual([[[view]], false])
  isDrawn()
  await expect.poll(() => hasLook.value).toBe(true)
  // A shot taken now has the new camera: nobody may see the old one.
  const taken = { camera: 'gr-street', table: '', strength: 1, seed: 1, on: '' } as const
  deviceCamera().show({ ...view, looks: { taken } })
  // Checked without waiting: the look has to be withdrawn within the call itself, not when the
  // next frame arrives.
  expect(hasLook.value).toBe(false)
  isDrawn()
  await expect.poll(() => hasLook.value).toBe(true)
  await deviceCamera().close()
  expect(hasLook.value).toBe(false)
})

test('flash and exposure stay while the app is hidden, and are off for whoever opens the camera anew', async () => {
  const openViewfinder = () => ({ show() {}, close() {} })
  const fake = fakePlatform()
  setEnvironment(new AppEnvironment(fake, { ...engine, openViewfinder } as unknown as Engine))
  const set: string[] = []
  const { open } = fake.cameras
  // Wraps every opening, including the one after resuming. Both setters write to one list, so the
  // order between flash and exposure is visible too.
  fake.cameras.open = async (...args) => ({
    ...(await open(...args)),
    setFlash: async (mode) => void set.push(mode),
    setExposure: async (ev) => void set.push(String(ev)),
  })
  const service = deviceCamera()
  await service.open(true)
  await service.setFlash(true)
  await service.setExposure(-1)
  for (const state of ['hidden', 'resumed'] as const) {
    fake.device.lifecycle.value = state
    await expect.poll(() => service.camera.value !== null).toBe(state === 'resumed')
  }
  // The first two come from the calls above, the last two from the reopened camera, which gets
  // exposure before flash.
  expect(set).toEqual(['always', '-1', '-1', 'always'])
  await service.close()
  await service.begin()
  // Still four entries: after closing, the values are back to off and 0 without a further call to
  // a setter.
  expect([set.length, service.flash.value, service.exposure.value]).toEqual([4, false, 0])
})

test('a camera that the browser takes away is opened anew, and what it recorded is kept', async () => {
  const openViewfinder = () => ({ show() {}, close() {} })
  setEnvironment(new AppEnvironment(platform(), { ...engine, openViewfinder } as unknown as Engine))
  const service = deviceCamera()
  await service.open(true)
  await service.startRecording({ id: '8', capturedAt: new Date(), firstEdit })
  const lost = service.camera.value!
  lost.interrupted.notify()
  // The camera may be null in between; counting null as the lost one keeps the poll waiting for a
  // new camera.
  await expect.poll(() => service.camera.value ?? lost).not.toBe(lost)
  expect([service.availability.value, service.recording.value]).toEqual(['ready', false])
  expect(await loadGalleryItems()).toMatchObject([{ id: '8', kind: 'video' }])
})

test('a recording that shows nothing is no clip', async () => {
  const { files } = platform()
  // This probe reports 0.2 seconds and no `videoDuration`. Such a recording gives null, enters no
  // list, and its file is removed.
  setEnvironment(new AppEnvironment(platform(), { ...engine, probe: async () => ({ duration: 0.2 }) }))
  await files.write('recordings/5.mp4', 'clip')
  expect(await keepShot('recordings/5.mp4', {})).toBeNull()
  expect(await loadGalleryItems()).toEqual([])
  expect(files.list('recordings')).toEqual([])
})

test('shots lie in the months of this place, newest first', () => {
  // Months count from 0 and the times are local. 'a' and 'b' lie one hour apart on either side of
  // midnight, so grouping by UTC would put them into one month in many time zones.
  const at = (id: string, ...time: [number, number, number, number]) =>
    ({ id, capturedAt: new Date(...time) }) as Parameters<typeof groupByMonth>[0][number]
  const groups = groupByMonth([at('a', 2026, 0, 31, 23), at('b', 2026, 1, 1, 0), at('c', 2026, 1, 2, 9)])
  expect(groups.map(({ month, items }) => [month.getMonth(), items.map(({ id }) => id)])).toEqual([
    [1, ['c', 'b']],
    [0, ['a']],
  ])
})
