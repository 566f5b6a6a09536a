/*
 * Tests how avatar banners and filters are read from content and applied to sections. Hand-written
 * section maps are parsed first, so the functions under test receive the same kind of sections as
 * the page. The banner tests follow a banner from its numbered section to the style section it
 * precedes. The filter tests fold chip choices through `toggleFilter` and hand the resulting
 * selection to `filterAvatarSections` or `shownChips`. Malformed content is expected to throw with
 * a message that tells what is wrong.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { registerPageBuilder } from '@/app/routing/pages'
import { avatarContentMap, buildAvatarBrowseModel } from '@/catalogue/browseModel'
import { parseContentFile } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import {
  attachBanners,
  filterAvatarSections,
  readAvatarBanners,
  readAvatarFilterGroups,
} from '@/features/portrait/avatars/avatarContent'
import { noFilters, shownChips, toggleFilter } from '@/features/portrait/avatars/filters'
import { fakePlatform } from '@/platform/fake/fakePlatform'

// The banner tests depend on `page_faceswap` having a builder, while `page_nowhere` is
// deliberately left without one. That difference makes one banner stay and the other disappear.
beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  registerPageBuilder('page_faceswap', async () => null)
})

/**
 * Wraps bare sections in a list named `any`, the shape that `parseContentFile` expects, so a test
 * states just what matters to it.
 */
const sectionsOf = (sections: Record<string, unknown>) =>
  parseContentFile({ lists: { any: { root: 'assets/x/', sections } } }, 'any').sections

describe('banners', () => {
  // Without a path the medium has no `route` at all, which the "names no route" case relies on.
  const banner = (path?: string) => ({ data: { 'b.png': path ? { route: { path } } : {} } })

  it('stand before the section of their number; one of an unknown page is left out', () => {
    const banners = readAvatarBanners(sectionsOf({ 1: banner('/page_faceswap'), 0: banner('/page_nowhere') }))
    // Section `a` has index 0 and `b` index 1. Banner 0 leads to an unknown page, so `a` gets
    // `false`, and banner 1 lands on `b`.
    const styles = buildAvatarBrowseModel(sectionsOf({ a: { data: { '1.png': {} } }, b: { data: { '2.png': {} } } }))
    const { sections } = attachBanners(avatarContentMap(styles), banners)
    expect(sections.map((section) => section.banner)).toEqual([
      false,
      expect.objectContaining({ route: '/page_faceswap', target: 'avatars_banner_/page_faceswap', kind: 'image' }),
    ])
  })

  it.each([
    ['a word for a number', { first: banner('/page_faceswap') }, 'is not named by the index'],
    ['two media', { 2: { data: { 'a.png': {}, 'b.png': {} } } }, 'has 2 media, not one'],
    ['no route', { 2: banner() }, 'names no route'],
  ])('refuse %s', (_what, sections, message) => {
    expect(() => readAvatarBanners(sectionsOf(sections))).toThrow(message)
  })
})

describe('filters', () => {
  const chip = (value: string) => ({ value, title: value })
  const groups = readAvatarFilterGroups({
    filters: [
      { metadata: 'gender', chips: [chip('male'), chip('female')], alsoMatches: ['Unisex'] },
      { metadata: 'facestyle', chips: [chip('soft')] },
    ],
  })
  const sections = sectionsOf({
    a: { data: { 'm.png': { gender: 'Male' }, 'u.png': { gender: 'unisex', facestyle: 'soft' }, 'x.png': {} } },
    b: { data: { 'f.png': { gender: 'female' } } },
  })
  // Applies the choices in order, beginning with nothing chosen. The result is reduced to section
  // names and single letters: `at(-5)` picks the character before `.png`, so `m.png` becomes `m`.
  // File names here must therefore keep one distinct letter before the extension.
  const filtered = (...choices: [group: number, value: string][]) => {
    const state = choices.reduce((before, choice) => toggleFilter(before, groups, ...choice)!, noFilters)
    return filterAvatarSections(sections, groups, state.selected).map(({ name, mediaItems }) => [
      name,
      ...mediaItems.map(({ filePath }) => filePath.at(-5)),
    ])
  }

  it('keep what suits every chosen chip, and drop sections without anything left', () => {
    expect(filtered([0, 'male'])).toEqual([['a', 'm', 'u']])
    // A group holds one choice, so `female` replaces `male` instead of joining it. `u` matches
    // through `alsoMatches`, although `Unisex` and `unisex` differ in case.
    expect(filtered([0, 'male'], [0, 'female'])).toEqual([
      ['a', 'u'],
      ['b', 'f'],
    ])
    // Choices of different groups must both hold: `m` has no `facestyle`, so `u` alone is left.
    expect(filtered([0, 'male'], [1, 'soft'])).toEqual([['a', 'u']])
    // Choosing the same chip twice clears it, which also brings back `x`, an item without any
    // metadata.
    expect(filtered([0, 'male'], [0, 'male'])).toEqual([
      ['a', 'm', 'u', 'x'],
      ['b', 'f'],
    ])
  })

  it('show of a group with a choice only that chip, and know no others', () => {
    // Group 0 shrinks to its chosen chip, while group 1 has no choice and still shows `soft`.
    const { selected } = toggleFilter(noFilters, groups, 0, 'female')!
    expect(shownChips(groups, selected).map(({ value }) => value)).toEqual(['female', 'soft'])
    // In turn: a group beyond the list, an index given as a string, and a value that no chip of
    // the group has.
    for (const [group, value] of [
      [7, 'male'],
      ['0', 'male'],
      [0, 'other'],
    ])
      expect(toggleFilter(noFilters, groups, group, value)).toBeNull()
  })

  it.each([
    [{}, 'has no `filters` list'],
    [{ filters: [{ metadata: 'gender' }] }, 'Filter group 0 has no `metadata` string and `chips` list'],
    [{ filters: [{ metadata: 'a', chips: [], alsoMatches: [3] }] }, 'an `alsoMatches` value that is no string: 3'],
    [{ filters: [{ metadata: 'a', chips: [{ value: 'x', title: null }] }] }, 'a chip without'],
  ])('refuse %j', (content, message) => expect(() => readAvatarFilterGroups(content)).toThrow(message))
})
