/*
 * Checks how parsed content sections are filtered, shaped, spread over columns and named. The
 * tests build their sections with `sectionsOf`, which goes through the real parser, so items with
 * no fields get the parser's defaults before the function under test sees them.
 */
import { expect, it } from 'vitest'
import { baseAspectOf, filteredSections, tileAspectsOf } from '@/catalogue/browseModel'
import { balancedColumns } from '@/catalogue/CardGrid'
import { parseContentSections } from '@/content/catalogue'
import { itemEnglishTitle } from '@/content/itemTitle'
import { appWithFiles } from '@/remote_ui/testing'

/**
 * Wraps the fields of each item in the `data` object that the parser reads. The item paths come
 * out below the folder of the config, "packages/p/".
 */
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
  // An item without a gender passes as well, so `all` keeps b.png while `men` loses its one item
  // and goes.
  const shown = filteredSections(sections, ({ metadata }) => metadata.gender !== 'male')
  expect(shown.map(({ name, mediaItems }) => [name, mediaItems.length])).toEqual([['all', 1]])
})

it('gives all tiles of a section the first shape that is asked for', () => {
  const [square, tall] = sectionsOf({
    square: { 'a.png': {} },
    tall: { 'a.png': {}, 'b.png': { aspectRatio: 1 }, 'c.png': { aspectRatio: 0.75 } },
  })
  // In `tall` the first item names no ratio and the second names 1, yet the answer is 0.75: a
  // ratio of 1 does not count as asking for a shape.
  expect([square, tall].map((section) => baseAspectOf(section!))).toEqual([1, 0.75])
})

it('gives larger cards more of a row, and the largest all of its height', () => {
  const [section] = sectionsOf({
    all: { 'a.png': { aspectRatio: 0.75 }, 'b.png': { aspectRatio: 0.5, multisize: 2 }, 'c.png': { multisize: 2 } },
  })
  expect(tileAspectsOf(section!)).toEqual([0.75, 0.5, 0.5])
})

it('puts each card into the shorter column', () => {
  const [section] = sectionsOf({
    all: { 'tall.png': { aspectRatio: 0.5 }, 'b.png': {}, 'c.png': {}, 'd.png': { aspectRatio: 2 } },
  })
  // The cut of 11 characters takes off "packages/p/". Heights are 1 / ratio: tall.png fills the
  // first column to 2, b.png and c.png bring the second to 2, and the tie sends d.png to the
  // first.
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
  // A title wins over a name even when it is there in German alone.
  expect(section!.mediaItems.map(itemEnglishTitle)).toEqual(['Ein Haus', 'Tree', null])
})
