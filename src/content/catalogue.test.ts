/*
 * Checks how both forms of a content file are read: the one with named lists, and the older one.
 * The sample file mixes good values with ones of the wrong kind, so that the first test shows what
 * is converted, what falls back and what is left out. Refusals are tested apart, each by its
 * message.
 */
import { beforeEach, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { type MediaItem, parseContentFile, parseContentSections } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * trim is true for the file and false for the section, so the tests can tell which level wins.
 */
const file = {
  input: { type: 'photo', trim: true },
  lists: {
    home: {
      root: 'assets/home/',
      sections: {
        first: {
          metadata: { title: 'Hello', subtitle: { en: 'a', de: 'b' } },
          input: { trim: false },
          data: {
            'a.png': { title: 'A title', remoteExt: 'x', credit: 2.7, textInput: ['Name', 3], input: ['no map'] },
            'packages/p/b.mp4': {
              feature: 'avatar',
              imageType: 'face2',
              thumbnails: { transition: 'fade', names: ['1.png'] },
              input: { type: 'video' },
            },
            'no item': 3,
          },
        },
      },
    },
  },
}

it('reads the items of a list', () => {
  const { path, sections } = parseContentFile(file, 'home')
  const [section] = sections
  expect([path, section!.title, section!.subtitle]).toEqual(['assets/home/', { en: 'Hello' }, { en: 'a', de: 'b' }])
  const [first, second] = section!.mediaItems as [MediaItem, MediaItem]
  // The third entry is a number and not an object, so it gives no item.
  expect(section!.mediaItems).toHaveLength(2)
  // The credit of 2.7 is cut to 2, the 3 among the text inputs is dropped, and the list given as
  // input is ignored, which leaves the file's type and the section's trim.
  expect(first).toMatchObject({
    filePath: 'assets/home/a.png',
    aspectRatio: 1,
    prompt: { en: 'A title' },
    remoteKey: 'x',
    credit: 2,
    textInputs: [{ en: 'Name' }],
    metadata: { remoteExt: 'x', animated: false, input: { type: 'photo', trim: false } },
  })
  // The root is not put before a key that starts with "packages/". The type is the item's own,
  // trim still the section's.
  expect(second).toMatchObject({
    filePath: 'packages/p/b.mp4',
    thumbnails: { transition: 'fade', names: ['1.png'] },
    metadata: { feature: 'avatar', imageType: 'face2', input: { type: 'video', trim: false } },
  })
})

// Each case gets past the checks at which the earlier ones fail. toThrow looks for its text within
// the message, so a part is enough.
it.each([
  [{}, 'The content file has no `lists` object'],
  [{ lists: { a: {}, b: {} } }, 'The content file has no list "home"; it has a,b'],
  [{ lists: { home: { root: 'assets' } } }, 'must be an asset key directory ending in `/`, got assets'],
  [{ lists: { home: { root: 'a/' } } }, 'List "home" has no `sections` object'],
  [{ lists: { home: { root: 'a/', sections: { x: 1 } } } }, 'Section "x" of list "home" is not an object'],
])('refuses %j', (json, message) => {
  expect(() => parseContentFile(json, 'home')).toThrow(message)
})

it('reads an older file, whose sections stand at its top', () => {
  // The number under version is passed over as no section, while the empty object of a.png still
  // makes an item.
  const json = { updatedAt: '2024-05-01', version: 3, styles: { data: { 'a.png': {} } } }
  const content = parseContentSections('packages/p/styles/config.json', json)
  expect(content.updatedAt).toEqual(new Date('2024-05-01'))
  expect(content.sections.map((section) => section.name)).toEqual(['styles'])
  expect(content.sections[0]!.mediaItems[0]!.filePath).toBe('packages/p/styles/a.png')
})
