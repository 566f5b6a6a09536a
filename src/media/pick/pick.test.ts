/*
 * Runs picking, card settings, conversion, saving and sharing against a fake platform whose files,
 * picker and handover the tests fill and inspect. Before each test a fresh environment is set,
 * with a home page open and three files ready to be picked. A test queues answers for the picker
 * or replaces a platform method, calls the app's function, and then looks at the result, the files
 * or the top route. The warnings already given are the exception: they outlive a single test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { logBook } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { busyStep, errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { convertedSize, convertImageToPng } from '@/media/pick/convertImage'
import { toggleFace } from '@/media/pick/FaceChoiceDialog'
import { pickFeatureInput } from '@/media/pick/featureInput'
import { getImage, getMediaMulti } from '@/media/pick/mediaPicker'
import { type MediaInputType, pickSpecFor, refineInputSpec, videoPickSpec } from '@/media/pick/mediaPickSpec'
import { readPhotoFacts } from '@/media/pick/photoFacts'
import { exportSteps, saveMedia, shareMedia } from '@/media/pick/saveMedia'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { fixedPhoto } from '@/platform/fake/fixedMedia'
import { openProjects } from '@/projects/projectFolder'

const newPlatform = () => fakePlatform()
let platform: ReturnType<typeof newPlatform>
let seconds: number | null

beforeEach(async () => {
  // Tests overwrite methods of the platform, so each one gets its own and nothing has to be put
  // back.
  platform = newPlatform()
  seconds = 6
  // Reads `seconds` only when it is called, so a test can still change it after the environment is
  // set. Null makes the probe find no video.
  const probe = async () => seconds && { width: 64, height: 48, duration: seconds }
  setEnvironment(new AppEnvironment(platform, { probe } as unknown as Engine))
  // With a page at the bottom, a dialog on top can only come from what the test did.
  navigator().push({ name: 'home', kind: 'page', content: null })
  // All three hold the same bytes, whatever their endings say.
  for (const name of ['a.jpg', 'b.mov', 'photo.avif']) await platform.files.write(`picked/${name}`, fixedPhoto)
})

describe('picking', () => {
  test('opens one chooser for two quick taps', async () => {
    platform.picker.answers.push(['picked/a.jpg'], ['picked/b.mov'])
    // The first call marks the picker as busy before it waits for anything, so the other two
    // return empty-handed at once. The second answer therefore stays in the queue.
    expect(await Promise.all([getImage(), getImage(), getMediaMulti()])).toEqual(['picked/a.jpg', null, []])
    expect(platform.picker.answers).toHaveLength(1)
  })

  test('turns formats that the app does not show into common ones', async () => {
    platform.picker.answers.push(['picked/photo.avif'])
    expect(await getImage()).toBe('picked/photo.png')
    expect((await platform.codec.size('picked/photo.png')).type).toBe('image/png')
  })

  test('says so when it fails, and works again afterwards', async () => {
    const { photo } = platform.picker
    platform.picker.photo = () => Promise.reject(new PlatformError('no-space', 'full'))
    expect(await getImage()).toBeNull()
    expect(navigator().top?.kind).toBe('dialog')
    // The picker works again from here, so the next failure comes from the file: text under the
    // name of a picture. The last pick shows that both failures released the busy mark.
    platform.picker.photo = photo
    await platform.files.write('picked/letter.png', 'Dear Ana')
    platform.picker.answers.push(['picked/letter.png'])
    expect(await getImage()).toBeNull()
    platform.picker.answers.push(['picked/a.jpg'])
    expect(await getImage()).toBe('picked/a.jpg')
  })

  test('asks for another tap when the last one was too long ago for the browser', async () => {
    const { photo } = platform.picker
    platform.picker.photo = () => Promise.reject(new PlatformError('tap-needed', 'late'))
    // Not awaited yet, because the pick hangs until the question is answered.
    const picked = getImage()
    await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
    // Must be restored before the dialog is confirmed, since confirming calls the picker a second
    // time.
    platform.picker.photo = photo
    platform.picker.answers.push(['picked/a.jpg'])
    navigator().pop(true)
    expect(await picked).toBe('picked/a.jpg')
  })
})

describe('the input of a feature', () => {
  test('is a video as it is when it is short enough', async () => {
    platform.picker.answers.push(['picked/b.mov'])
    // The spec trims at 10 seconds, so a video of 6 keeps its path and length.
    expect(await pickFeatureInput(videoPickSpec)).toEqual({ photos: [], videoPath: 'picked/b.mov', videoSeconds: 6 })
  })

  test('is nothing when the browser cannot play the video, and the person is told', async () => {
    seconds = null
    platform.picker.answers.push(['picked/b.mov'])
    expect(await pickFeatureInput(videoPickSpec)).toBeNull()
    expect(navigator().top?.kind).toBe('dialog')
  })

  test('is a plain photo where no face is needed', async () => {
    platform.picker.answers.push(['picked/a.jpg'])
    // The mode 'none' turns face detection off, so the photo comes back without a face and no face
    // step runs.
    const input = await pickFeatureInput(pickSpecFor('none'))
    expect(input?.photos).toEqual([{ photo: 'picked/a.jpg', face: null }])
  })
})

describe('the settings of a card', () => {
  const all: MediaInputType[] = ['video', 'photo', 'twoPhotos']
  const filter: MediaInputType[] = ['video', 'photo']

  // The second row may not ask for two photos, so both its type and its dialog are dropped. In the
  // third, null counts as not set. In the last, 0 is not above zero, 1 is no boolean, and neither
  // text is one that its key knows.
  test.each([
    [{ type: 'two_photos', maxSec: 4 }, all, { type: 'twoPhotos', maxSec: 4 }],
    [{ type: 'two_photos', dialog: 'photo_type' }, filter, {}],
    [{ type: null, trim: false, maxSec: 7.5 }, all, { trim: false, maxSec: 7.5 }],
    [{ maxSec: 0, trim: 1, faceDetect: 'yes', dialog: 'gallery' }, all, {}],
  ])('%j change what it asks for, where they make sense', (settings, allowed, changes) => {
    // The refined spec also carries `dialog: undefined`, which toEqual treats like a missing key.
    expect(refineInputSpec(settings, videoPickSpec, allowed)).toEqual({ ...videoPickSpec, ...changes })
  })

  // Texts already reported are remembered for as long as the module lives, so these two must not
  // occur in an earlier test. The table above uses other bad values and thus makes other texts.
  test('that make none are reported once', () => {
    const warn = vi.spyOn(logBook, 'write')
    for (let card = 0; card < 3; card++)
      refineInputSpec({ trim: false, maxSec: 'ten' }, videoPickSpec, filter, { trimLocked: true })
    // False is a proper flag, but unusable here because trimming is locked. A whole number of
    // seconds is written with one decimal, hence "10.0".
    expect(warn.mock.calls.map(([, , text]) => text)).toEqual([
      'Content input "trim" has the unusable value false; the card uses "true"',
      'Content input "maxSec" has the unusable value "ten"; the card uses "10.0"',
    ])
  })
})

test('tapped faces take free places first, then the first one', () => {
  // The only place is taken, so the new face replaces it. Tapping a chosen face again empties its
  // place but keeps the place itself.
  expect(toggleFace(['a'], 'b')).toEqual(['b'])
  expect(toggleFace(['a'], 'a')).toEqual([''])
  expect(toggleFace(['a', ''], 'b')).toEqual(['a', 'b'])
})

describe('a converted picture', () => {
  // The sizes fit a limit of two million pixels: 4000×3000 is twelve million, so each side shrinks
  // by √(2/12) ≈ 0.408 to 1633×1225. One million stays as it is. In the last row the width would
  // scale to 0.8, yet 2 is expected.
  test.each([
    [4000, 3000, 1633, 1225],
    [1000, 1000, 1000, 1000],
    [1, 3_000_000, 2, 2_449_490],
  ])('of %i×%i has %i×%i pixels', (width, height, newWidth, newHeight) => {
    expect(convertedSize({ width, height })).toEqual({ width: newWidth, height: newHeight })
  })

  test('is named after its place, and keeps nearly transparent colours', async () => {
    // The first pixel has an alpha of 3 out of 255. Multiplied by that and back, its red of 200
    // would become 2 and then 170, so any such step on the way shows up here.
    const data = new Uint8ClampedArray([200, 100, 50, 3, 10, 20, 30, 255])
    await platform.files.write('in/a.b.webp', await webp({ width: 2, height: 1, data }))
    const { path } = await convertImageToPng('in/a.b.webp', 'out.d/a.b.jpg')
    // Only the last ending is replaced; the dots in the folder and in the rest of the name stay.
    expect(path).toBe('out.d/a.b.png')
    const { data: read } = platform.codec.pixels(await platform.codec.decode(path))
    expect([...read]).toEqual([...data])
  })

  test('that is none is refused', async () => {
    await platform.files.write('a.png', 'text')
    await expect(convertImageToPng('a.png', 'b')).rejects.toThrow('Could not decode image a.png')
    // The target was given without an ending, so this is the name it would have got.
    expect(platform.files.has('b.png')).toBe(false)
  })

  // Lossless and exact together keep the colours under transparent pixels, without which the
  // comparison above could not hold. It may stand below the tests, as they run only after the
  // whole block was read.
  const webp = async (pixels: Pixels) => {
    const { default: sharp } = await import('sharp')
    const raw = { width: pixels.width, height: pixels.height, channels: 4 as const }
    return new Uint8Array(await sharp(pixels.data, { raw }).webp({ lossless: true, exact: true }).toBuffer())
  }
})

describe('saving and sharing', () => {
  test('puts the files into the gallery, and a copy into an edited project', async () => {
    const seen: string[] = []
    exportSteps().before.push(async (feature) => void seen.push(feature))
    openProjects().set('edit', 'projects/5/')
    expect(await saveMedia('edit', ['picked/a.jpg', 'picked/a.jpg'])).toBe(true)
    expect(await saveMedia('avatar', ['picked/a.jpg'])).toBe(true)
    // Two files from the edit and one from the avatar. Only the edit has an open project, which
    // gets two copies although the same file was given twice.
    expect(platform.handover.saved).toHaveLength(3)
    expect(platform.files.list('projects/5')).toHaveLength(2)
    // The step runs once for each save, not for each file.
    expect(seen).toEqual(['edit', 'avatar'])
  })

  test('has saved what arrived in the gallery, also when the project has no room for its copy', async () => {
    errorPresenter().present = async () => false
    openProjects().set('edit', 'projects/5/')
    platform.files.write = async () => {
      throw new PlatformError('no-space', 'The disk is full')
    }
    // Both ways of putting a file into the project now fail. The photo to save was written before
    // that.
    platform.files.copy = platform.files.write
    expect(await saveMedia('edit', ['picked/a.jpg'])).toBe(true)
    expect(platform.handover.saved).toHaveLength(1)
  })

  test('saves nothing that a person has given up meanwhile, and says nothing of it', async () => {
    const present = vi.fn(async () => false)
    errorPresenter().present = present
    // Gives up the save from within, after it has started and before anything reaches the gallery.
    exportSteps().before.push(async () => busyStep().value?.cancel())
    expect(await saveMedia('avatar', ['picked/a.jpg'])).toBe(false)
    expect([platform.handover.saved, present.mock.calls]).toEqual([[], []])
  })

  test('stops before anything is written when one file is missing', async () => {
    errorPresenter().present = async () => false
    // The missing file stands last, so an empty gallery shows that the first one was not handed
    // over ahead of the check.
    expect(await saveMedia('avatar', ['picked/a.jpg', 'gone.png'])).toBe(false)
    expect(platform.handover.saved).toEqual([])
  })

  test('hands out photos as JPEG files with date and camera, and see-through pictures as they are', async () => {
    const { default: sharp } = await import('sharp')
    const flat = (alpha: number) =>
      sharp({ create: { width: 60, height: 40, channels: 4, background: { r: 9, g: 99, b: 200, alpha } } })
    // In sharp, IFD2 is the list for details of the exposure, which the reader reaches through a
    // pointer in the main list.
    const notes = { IFD0: { Make: 'Velmora', Model: 'Pocket One' }, IFD2: { DateTimeOriginal: '2019:08:12 10:11:12' } }
    // Orientation 6 means that the stored 60×40 pixels are shown after a quarter turn, as 40×60.
    const photo = await flat(1).jpeg().withExif(notes).withMetadata({ orientation: 6 }).toBuffer()
    const write = async (path: string, data: Uint8Array) => platform.files.write(path, new Uint8Array(data))
    await write('projects/5/source.jpg', photo)
    await write('projects/5/proc/1.png', await flat(1).png().toBuffer())
    await write('projects/5/proc/2.png', await flat(0.5).png().toBuffer())
    expect(await saveMedia('edit', ['projects/5/proc/1.png', 'projects/5/proc/2.png'])).toBe(true)
    const [saved, seeThrough] = platform.handover.saved.flat() as [string, string]
    // The opaque PNG became a JPEG of the same name, while the half transparent one is handed over
    // from its own place.
    expect([saved.split('/').at(-1), seeThrough]).toEqual(['1.jpg', 'projects/5/proc/2.png'])
    const bytes = await platform.files.read(saved)
    // The edited PNG had no notes, so these come from the source photo of the project. No time
    // zone was written there, so none is reported.
    expect(readPhotoFacts(bytes)).toEqual({ maker: 'Velmora', camera: 'Pocket One', takenAt: '2019:08:12 10:11:12' })
    // The orientation of the source is not carried over: the edited picture is already upright,
    // and a 6 would turn it once more.
    expect(await sharp(bytes).metadata()).toMatchObject({ format: 'jpeg', orientation: 1, width: 60, height: 40 })
    // A copy within the project tells them, too.
    const { path } = await convertImageToPng('projects/5/source.jpg', 'projects/6/source.png')
    expect(readPhotoFacts(await platform.files.read(path))).toMatchObject({ takenAt: '2019:08:12 10:11:12' })
    // Here the turn went into the pixels, so width and height have changed places.
    expect(await platform.codec.size(path)).toMatchObject({ type: 'image/png', width: 40, height: 60 })
  })

  test('counts a share only when it was completed', async () => {
    expect(await shareMedia('avatar', 'picked/a.jpg')).toBe(true)
    // A file that was merely downloaded instead of shared does not count.
    platform.handover.share = async () => 'downloaded'
    expect(await shareMedia('avatar', 'picked/a.jpg')).toBe(false)
  })
})
