import { expect, it } from 'vitest'
import { avatarContentMap, buildAvatarBrowseModel, videoThumbName } from '@/catalogue/browseModel'
import { parseContentFile } from '@/content/catalogue'

const sectionsOf = (sections: Record<string, unknown>) =>
  parseContentFile({ lists: { thumbnails: { root: 'assets/x/', sections } } }, 'thumbnails').sections

it('tells layouts everything about sections and cards', () => {
  const model = buildAvatarBrowseModel(
    sectionsOf({
      hero: { metadata: { title: { de: 'Neu', en: 'New' } }, data: { 'a.mp4': { name: 'Alps', credit: 20 } } },
      city: {
        data: {
          'b.png': { aspectRatio: 0.5, multisize: 2, thumbnails: { transition: 'flash', names: ['c/1.png', '2.png'] } },
          'd.png': { aspectRatio: 0.75 },
        },
      },
    }),
  )
  const { state, sections } = avatarContentMap(model)
  expect(state).toBe('ready')
  expect(sections).toMatchObject([
    { index: 0, name: 'hero', title: 'New', subtitle: '', type: 'single', baseAspect: 1 },
    { index: 1, name: 'city', title: '', type: 'grid', baseAspect: 0.5, rowAspect: 0.125 },
  ])
  expect(sections[0]!.items[0]).toMatchObject({
    ref: 'hero|assets/x/a.mp4',
    kind: 'video',
    preview: 'assets/x/a.webp',
    title: 'Alps',
    credit: 20,
    gallery: false,
  })
  expect(sections[1]!.items).toMatchObject([
    { scale: 2, tileAspect: 0.5, gallery: true, thumbs: ['assets/x/1.png', 'assets/x/2.png'], transition: 'flash' },
    { scale: 1, tileAspect: 0.75 },
  ])
  expect('credit' in sections[1]!.items[0]!).toBe(false)
  expect(model.refs.get('city|assets/x/d.png')?.section.name).toBe('city')
})

it('is empty without a card, and refuses two of one name', () => {
  const [section] = sectionsOf({ one: { data: { 'a.png': {} } } })
  expect(buildAvatarBrowseModel([{ ...section!, mediaItems: [] }]).state).toBe('empty')
  expect(() => buildAvatarBrowseModel([section!, section!])).toThrow('share a section name and file')
})

it.each([
  ['a/clip.MP4', 'a/clip.webp'],
  ['a.mov/clip', 'a.mov/clip'],
  ['a/still.png', 'a/still.png'],
])('%s is previewed by %s', (path, preview) => expect(videoThumbName(path)).toBe(preview))
