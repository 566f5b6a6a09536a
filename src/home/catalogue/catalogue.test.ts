/*
 * Checks the rules behind the catalogue views without drawing them: filtering, tile shapes, the
 * scroll target, the balance of columns and English titles. sectionsOf turns short literals into
 * sections through the real parser, so its defaults take part in the results.
 */
import { expect, it } from 'vitest'
import { parseContentSections } from '@/content/catalogue'
import { balancedColumns } from '@/home/catalogue/SectionCards'
import { itemEnglishTitle } from '@/home/catalogue/templateCards'
import { filteredSections, tappedRowTop, tileAspectOf } from '@/home/catalogue/templateSections'
import { appWithFiles } from '@/remote_ui/testing'

const sectionsOf = (sections: Record<string, Record<string, object>>) => {
  appWithFiles({})
  const file = Object.fromEntries(Object.entries(sections).map(([name, data]) => [name, { data }]))
  return parseContentSections('packages/p/config.json', file).sections
}

it('leaves out sections of which no template is accepted', () => {
  const sections = sectionsOf({
    men: { 'a.png': { gender: 'male' } },
    all: { 'b.png': {}, 'c.png': { gender: 'male' } },
  })
  // `b.png` has no gender and passes, since undefined isn't 'male'. `men` loses its only item and
  // goes.
  const shown = filteredSections(sections, [({ metadata }) => metadata.gender !== 'male'])
  expect(shown.map(({ name, mediaItems }) => [name, mediaItems.length])).toEqual([['all', 1]])
})

it('gives all tiles of a section the first shape that is asked for', () => {
  const [square, tall] = sectionsOf({
    square: { 'a.png': {} },
    tall: { 'a.png': {}, 'b.png': { aspectRatio: 1 }, 'c.png': { aspectRatio: 0.75 } },
  })
  // A shape of 1 counts as not asked for, so 0.75 wins although 1 stands before it.
  expect([square, tall].map((section) => tileAspectOf(section!))).toEqual([1, 0.75])
})

it('brings the row of a tapped tile to the middle, within the page', () => {
  // Index 7 is in row 2, and a view of 800 gives tiles of 150. The row's middle comes to 2 × 168 +
  // 208 − 400 + 75 = 219; half the head adds 104 and the margin takes 27.
  expect(tappedRowTop(7, { top: 0, height: 800, highest: 2000 })).toBe(296)
  expect(tappedRowTop(0, { top: 0, height: 800, highest: 2000 })).toBe(0)
  expect(tappedRowTop(70, { top: 0, height: 800, highest: 900 })).toBe(900)
})

it('puts each card into the shorter column', () => {
  const [section] = sectionsOf({
    all: { 'tall.png': { aspectRatio: 0.5 }, 'b.png': {}, 'c.png': {}, 'd.png': { aspectRatio: 2 } },
  })
  // Cuts off `packages/p/`, 11 characters, which leaves the file name.
  const columns = balancedColumns(section!.mediaItems).map((items) => items.map(({ filePath }) => filePath.slice(11)))
  expect(columns).toEqual([
    ['tall.png', 'd.png'],
    ['b.png', 'c.png'],
  ])
})

it('names a card by its prompt, else by its name', () => {
  const [section] = sectionsOf({
    all: { a: { title: { de: 'Ein Haus' }, name: 'House' }, b: { name: { english: 'Tree', de: 'Baum' } }, c: {} },
  })
  // A title in German alone still comes before the name.
  expect(section!.mediaItems.map(itemEnglishTitle)).toEqual(['Ein Haus', 'Tree', null])
})
