/*
 * Runs the way from a tapped template to a selected project on a fake platform, with a stub in
 * place of the engine. `beforeEach` puts a readable photo into the files, queues it as the
 * picker's answer and places a home page under whatever opens. Flows that wait for a person are
 * started without awaiting them; the test polls the navigator, answers what is on top and then
 * checks the project folder. Tests steer the face cropper through `facesInPhoto` and `faceFile`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { registerPageBuilder } from '@/app/routing/pages'
import { startProject } from '@/catalogue/itemProject'
import { openItem } from '@/catalogue/openItem'
import { parseContentSections } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { encodeImageClip } from '@/engine/oneOff'
import { pickSpecFor } from '@/media/pick/mediaPickSpec'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { fixedPhoto } from '@/platform/fake/fixedMedia'
import type { Platform } from '@/platform/platform'
import { readProjectConfig, readSelectedProject, setSelectedProject } from '@/projects/projectFolder'

// Replaces the module by automatic mocks, so `encodeImageClip` does nothing until a test gives it
// an implementation.
vi.mock('@/engine/oneOff')

/** How many faces the engine finds in a photo. */
let facesInPhoto: number
/**
 * What the cropper stub writes for each face. Text that is no picture shows whether a flow reads
 * the crop at all.
 */
let faceFile: Parameters<Platform['files']['write']>[1]
const newPlatform = () => fakePlatform()
let platform: ReturnType<typeof newPlatform>

beforeEach(async () => {
  facesInPhoto = 1
  faceFile = fixedPhoto
  platform = newPlatform()
  const session = {
    // Faces grow by one with their index: of two, the first is 10 by 10 and the second 11 by 11,
    // which makes the last the likeliest.
    cropFaces: async (_: string, prefix: string) => {
      // The last one stands in front.
      const crops = Array.from({ length: facesInPhoto }, (_, face) => ({
        path: `${prefix}${face}.png`,
        bounds: { x: 0, y: 0, width: 10 + face, height: 10 + face },
      }))
      // The crops have to exist as files, because later steps read them by path.
      for (const { path } of crops) await platform.files.write(path, faceFile)
      return crops
    },
    close: async () => {},
  }
  // The cast lets a stub with nothing but `vision.openSession` pass as the engine; a flow that
  // needs more of it fails here.
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => session } } as unknown as Engine))
  registerPageBuilder('page_result_avatars', async () => 'results')
  navigator().push({ name: 'home', kind: 'page', content: null })
  await platform.files.write('picked/a.jpg', fixedPhoto)
  platform.picker.answers.push(['picked/a.jpg'])
})

/**
 * The item paths follow the folder of the config, hence "styles/face.png". `room` asks for no
 * face, while `face` leaves it to the default, which comes out as `face1` below.
 */
const [clay] = parseContentSections('styles/config.json', {
  clay: { data: { 'face.png': {}, 'room.png': { imageType: 'none' } } },
}).sections
const [face, room] = clay!.mediaItems

describe('a template', () => {
  test('makes a project of the picked face and opens where it is used', async () => {
    // Without an earlier project nothing is offered, so this goes straight on to the picker.
    void openItem('avatars', face!, clay!)
    await expect
      .poll(() => navigator().top?.arguments)
      .toEqual({ selectedCategory: 'clay', template: 'styles/face.png' })
    const folder = readSelectedProject()!
    expect(await readProjectConfig(folder)).toEqual({ feature: 'avatar', imagetype: 'face1' })
    expect(await platform.codec.size(`${folder}source.png`)).toMatchObject({ type: 'image/png', width: 64 })
  })

  test('offers the projects that suit it, and goes on with the chosen one', async () => {
    // Made with `none`, the image type that `room` asks for, so `openItem` finds a suitable
    // project and offers the list.
    const earlier = (await startProject('avatar', pickSpecFor('none')))!
    // Another project is selected in between; otherwise the last check would hold even if the
    // choice selected nothing.
    await setSelectedProject('projects/other/')
    void openItem('avatars', room!, clay!)
    await expect.poll(() => navigator().top?.name).toBe('projects')
    // Calls the prop of the pushed element directly, in place of a tap in a drawn page.
    const { onUse } = (navigator().top!.content as React.ReactElement<{ onUse: (folder: string) => void }>).props
    onUse(earlier)
    await expect.poll(() => navigator().top?.arguments).toMatchObject({ template: 'styles/room.png' })
    expect(readSelectedProject()).toBe(earlier)
  })

  test('leaves no project behind when the photo cannot be read', async () => {
    await platform.files.write('picked/broken.png', 'no picture')
    // Takes the place of the answer queued in `beforeEach`, which would be used first.
    platform.picker.answers[0] = ['picked/broken.png']
    expect(await startProject('avatar', pickSpecFor('none'))).toBeNull()
    expect(platform.files.list('projects')).toEqual([])
    expect(navigator().top?.kind).toBe('dialog')
  })
})

describe('a film', () => {
  test('is made of the whole photo, not of the face alone', async () => {
    // The crop is now unreadable, so a source 64 wide can come from the whole photo alone.
    faceFile = 'no picture'
    const folder = (await startProject('faceMotion', pickSpecFor('face1')))!
    expect(await readProjectConfig(folder)).toEqual({ feature: 'faceMotion', imagetype: 'face1', inputtype: 'image' })
    expect(await platform.codec.size(`${folder}source.png`)).toMatchObject({ width: 64 })
  })

  test('starts from a still clip where only clips can be changed, and is priced by its length', async () => {
    // Writes a small file where the clip is expected, as the later steps look for it at `outPath`.
    vi.mocked(encodeImageClip).mockImplementation((files, { outPath }) => files.write(outPath, 'clip'))
    const folder = (await startProject('aiVideoFilter', pickSpecFor('none')))!
    // `inputtype` tells what the person picked and stays `image` although a clip was made. The
    // duration is the fixed 5 seconds of a still clip.
    expect(await readProjectConfig(folder)).toEqual({
      feature: 'aiVideoFilter',
      imagetype: 'none',
      inputtype: 'image',
      durationsec: 5,
    })
    expect(platform.files.has(`${folder}source.png`) && platform.files.has(`${folder}source.mp4`)).toBe(true)
  })
})

describe('a face from the gallery', () => {
  test('is chosen by the person when there are several', async () => {
    facesInPhoto = 2
    const picked = pickFaceFromGallery()
    await expect.poll(() => navigator().top?.name).toBe('face_choice')
    const { content } = navigator().top!
    const { faces, likeliest } = (content as React.ReactElement<{ faces: string[]; likeliest: string }>).props
    expect(likeliest).toBe(faces[1])
    // The chooser answers with a list, even for a single face.
    navigator().pop([faces[1]])
    expect(await picked).toEqual({ photo: 'picked/a.jpg', face: faces[1] })
  })

  test('is none when the photo shows nobody, and the person is told', async () => {
    facesInPhoto = 0
    const picked = pickFaceFromGallery()
    await expect.poll(() => navigator().top?.kind).toBe('dialog')
    // The dialog is closed before the result is awaited, since nobody else would close it.
    navigator().pop()
    expect(await picked).toBeNull()
  })
})
