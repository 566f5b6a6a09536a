import { beforeEach, describe, expect, test } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import {
  editRecordFromJson,
  editStackFromJson,
  initialEditRecordFor,
  plainEditRecord,
  stableParamsHash,
  vintageCamEditToJson,
} from '@/funnel_vintagecam/gallery/editRecords'
import {
  addGalleryItem,
  galleryEditStore,
  galleryStore,
  galleryVersionPath,
  loadGalleryItems,
  writeEditHistory,
} from '@/funnel_vintagecam/gallery/galleryStore'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  for (const name of ['shot.jpg', 'shot.mp4', 'poster.jpg', 'look.png'])
    await platform().files.write(`recordings/${name}`, name)
})

const text = async (path: string) => new TextDecoder().decode(await platform().files.read(path))
const failWritesTo = (name: string) => {
  const { files } = platform()
  const write = files.write.bind(files)
  files.write = async (path, data) => {
    if (path.endsWith(name)) throw new PlatformError('no-space', 'The disk is full')
    return write(path, data)
  }
}

describe('a capture', () => {
  test('is entered with copies of its files, newest first, and found after a restart', async () => {
    await addGalleryItem({ path: 'recordings/shot.jpg', kind: 'photo' })
    const firstEdit = initialEditRecordFor({ lookId: 'handycam', lutIntensity: 80 }, 'video')!
    const video = await addGalleryItem({
      path: 'recordings/shot.mp4',
      kind: 'video',
      durationSec: 3,
      poster: 'recordings/poster.jpg',
      rendered: 'recordings/look.png',
      firstEdit,
    })
    expect(video.currentPath).toBe(galleryVersionPath(video.id, stableParamsHash(firstEdit)))
    expect(await text(video.currentPath)).toBe('look.png')
    expect(await text(video.posterPath!)).toBe('poster.jpg')
    expect(platform().files.has('recordings/shot.mp4')).toBe(true)

    setEnvironment(new AppEnvironment(platform(), {} as Engine))
    const items = await loadGalleryItems()
    expect(items.map(({ kind }) => kind)).toEqual(['video', 'photo'])
    expect(items[0]).toEqual(video)
    expect((await galleryEditStore().load()).get(video.id)).toEqual({ records: [firstEdit], index: 0 })
  })

  test('that does not fit on the disk leaves nothing behind', async () => {
    failWritesTo('items.json')
    const capture = { path: 'recordings/shot.jpg', kind: 'photo' as const, firstEdit: plainEditRecord }
    await expect(addGalleryItem(capture)).rejects.toThrow('The gallery could not be written')
    expect(await loadGalleryItems()).toEqual([])
    expect((await galleryEditStore().load()).size).toBe(0)
    expect(platform().files.list('projects/gallery/media')).toEqual([])
  })
})

describe('a gallery file', () => {
  test('that is damaged is never written over', async () => {
    await platform().files.write('projects/gallery/items.json', '{}')
    await expect(addGalleryItem({ path: 'recordings/shot.jpg', kind: 'photo' })).rejects.toThrow()
    expect(await text('projects/gallery/items.json')).toBe('{}')
    await platform().files.write('projects/gallery/items.json', '[]')
    expect(await loadGalleryItems()).toEqual([])
  })

  test('that another tab has changed is read again before the next change', async () => {
    const [one] = [await addGalleryItem({ path: 'recordings/shot.jpg', kind: 'photo' })]
    const theirs = JSON.stringify([{ ...one, id: 'theirs' }, one])
    await platform().files.write('projects/gallery/items.json', theirs)
    await addGalleryItem({ path: 'recordings/shot.jpg', kind: 'photo' })
    expect((await galleryStore().load()).map(({ id }) => id)).toEqual([expect.any(String), 'theirs', one!.id])
  })

  test('keeps the edits of before when a change cannot be written', async () => {
    await writeEditHistory('7', () => ({ records: [plainEditRecord], index: 0 }))
    expect(await writeEditHistory('7', (stack) => stack)).toBe(false)
    failWritesTo('edits.json')
    await expect(writeEditHistory('7', () => undefined)).rejects.toThrow('item 7')
    expect((await galleryEditStore().load()).get('7')?.records).toHaveLength(1)
  })
})

describe('edit records', () => {
  test('are stored with whole reals as reals, and named the same on every device', () => {
    const json = vintageCamEditToJson({ ...plainEditRecord, photoLookId: 'meridian-35' })
    expect(json).toBe(
      '{"brightness":100,"contrast":100,"saturation":100,"photoLookId":"meridian-35","videoLookId":"none",' +
        '"lutIntensity":100.0,"cropRatio":"original","cropRect":{"left":0.0,"top":0.0,"right":1.0,"bottom":1.0},' +
        '"lightLeakIntensity":0,"lightLeakTone":"warm","trimStart":0.0,"trimEnd":1.0}',
    )
    expect(editRecordFromJson(JSON.parse(json))).toEqual({ ...plainEditRecord, photoLookId: 'meridian-35' })
    // FNV-1a of the text above, computed independently.
    expect(stableParamsHash({ ...plainEditRecord, photoLookId: 'meridian-35' })).toBe('739710476')
  })

  test('of older files get what they were made with', () => {
    const { photoLookId, videoLookId, cropRatio } = editRecordFromJson({ cropRatio: 'panorama' })
    expect([photoLookId, videoLookId, cropRatio]).toEqual(['meridian-35', 'handycam-retro', 'original'])
    expect(() => editRecordFromJson({ brightness: '100' })).toThrow(TypeError)
  })

  test.each([
    [{ records: [] }, 1, 0],
    [{ records: [{}, {}, 'no record', {}], index: 7 }, 3, 2],
    [{ records: [{}, {}, {}] }, 3, 2],
    [{ records: [{}, {}], index: -1 }, 2, 0],
  ])('%j is a stack of %i at %i', (json, count, index) => {
    const stack = editStackFromJson(json)
    expect([stack.records.length, stack.index]).toEqual([count, index])
  })
})
