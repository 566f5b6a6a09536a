/*
 * Plays the category and gallery flows against a fake platform and an engine that can only crop
 * faces. Most flows wait for a person, so a test starts one without awaiting it and polls the
 * navigator until the expected page or dialog is on top. It then inspects that route or pops it
 * with an answer. The setup before each test renews the platform and provides one picked photo.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { registerPageBuilder } from '@/app/routing/pages'
import type { Engine } from '@/engine/engine'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { createAvatarProjectOf } from '@/media/projects/avatarProjects'
import { startAvatarCategory, startCategoryProject } from '@/media/projects/categoryStart'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { fixedPhoto } from '@/platform/fake/fixedMedia'
import { readProjectConfig, readSelectedProject } from '@/projects/projectFolder'

/** How many faces the engine finds in a photo. */
let facesInPhoto: number
const newPlatform = () => fakePlatform()
let platform: ReturnType<typeof newPlatform>

beforeEach(async () => {
  // The session reads this when it crops, so a test can change it up to the start of its flow.
  facesInPhoto = 1
  platform = newPlatform()
  const session = {
    // Writes a real picture for each face, since a chosen crop is read again later. Two faces with
    // the prefix "p" give p0.png and p1.png.
    cropFaces: async (_: string, prefix: string) => {
      const crops = Array.from({ length: facesInPhoto }, (_, face) => ({ path: `${prefix}${face}.png` }))
      for (const { path } of crops) await platform.files.write(path, fixedPhoto)
      return crops
    },
    close: async () => {},
  }
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => session } } as unknown as Engine))
  appRegistry().add({ features: ['avatar'] })
  registerPageBuilder('page_result_avatars', async () => 'results')
  navigator().push({ name: 'home', kind: 'page', content: null })
  await platform.files.write('picked/a.jpg', fixedPhoto)
  // One prepared answer serves one picking.
  platform.picker.answers.push(['picked/a.jpg'])
})

describe('a category', () => {
  test('makes a project of the picked face and opens its results', async () => {
    // Not awaited, because the flow also waits for the page it pushes; the poll sees the page as
    // soon as it is on top.
    void startAvatarCategory({ key: 'clay', mode: 'face1' })
    await expect.poll(() => navigator().top?.arguments).toMatchObject({ selectedCategory: 'clay' })
    const folder = navigator().top!.arguments!.projectPath as string
    expect(readSelectedProject()).toBe(folder)
    expect(await readProjectConfig(folder)).toEqual({ feature: 'avatar', imagetype: 'face1' })
    expect(await platform.codec.size(`${folder}source.png`)).toMatchObject({ type: 'image/png', width: 64 })
  })

  test('that has a suitable project offers it in place of a picker', async () => {
    // Uses up the prepared pick and leaves a project of type "none", which the next call must
    // find.
    await startCategoryProject('none')
    void startAvatarCategory({ key: 'clay', mode: 'none' })
    await expect.poll(() => navigator().top?.name).toBe('projects')
  })

  test('leaves no project behind when the photo cannot be read', async () => {
    // The name ends in .png but the content is text, so it fails only when it is decoded.
    await platform.files.write('picked/broken.png', 'no picture')
    const made = createAvatarProjectOf([{ photo: 'picked/broken.png', face: null }], 'none')
    expect(await made).toBeNull()
    expect(platform.files.list('projects')).toEqual([])
    expect(navigator().top?.kind).toBe('dialog')
  })
})

describe('a face from the gallery', () => {
  test('is chosen by the person when there are several', async () => {
    facesInPhoto = 2
    const picked = pickFaceFromGallery()
    await expect.poll(() => navigator().top?.name).toBe('face_choice')
    // Reads the offered faces from the props of the pushed element, without rendering the dialog.
    const { faces } = (navigator().top!.content as React.ReactElement<{ faces: string[] }>).props
    navigator().pop([faces[1]])
    expect(await picked).toEqual({ photo: 'picked/a.jpg', face: faces[1] })
  })

  test('is none when the photo shows nobody, and the person is told', async () => {
    facesInPhoto = 0
    const picked = pickFaceFromGallery()
    await expect.poll(() => navigator().top?.kind).toBe('dialog')
    // Popped before the result is awaited, as the flow may be waiting for the message to close.
    navigator().pop()
    expect(await picked).toBeNull()
  })
})
