/*
 * Checks the layout format from text to verdict: what the parser builds or refuses, which parsed
 * texts it keeps, and what the checks say about imports, widgets, slots and data. Most cases are
 * one-line layouts that go through `parseLibrary` first, so a parser fault can fail the later
 * groups as well.
 */
import { describe, expect, it } from 'vitest'
import { checkDataPaths, checkImportsAndWidgets, collectDataPaths, collectSlotUsage } from '@/remote_ui/format/checks'
import type { Libraries } from '@/remote_ui/format/libraries'
import { parseLibrary, parseLibraryCached } from '@/remote_ui/format/parse'
import type { LayoutNode, ListNode } from '@/remote_ui/format/tree'
import { type LayoutWidget, Real } from '@/remote_ui/widgets/types'

/**
 * Wraps a value in the smallest layout, a single widget, and gives back the node that the value
 * became.
 */
const rootOf = (value: string): LayoutNode => parseLibrary(`widget root = ${value}`).widgets[0]!.root

describe('parsing', () => {
  it.each<[string, unknown]>([
    ['"a \\"b\\"\\n\\u{1F600}"', 'a "b"\n😀'],
    ['8', 8],
    ['-8.0', new Real(-8)],
    ['0.5', 0.5],
    ['0xFF00AA11', 0xff00aa11],
    ['true', true],
  ])('reads the literal %s', (text, value) => {
    // "8" becomes a plain number, while "-8.0" stays a `Real`: a whole number written with a
    // decimal point is kept apart from an integer.
    expect(rootOf(text)).toEqual({ kind: 'literal', value })
  })

  it('reads references with indexes, loops and switches', () => {
    const [loop] = (rootOf('[for chip in data.page.0.chips: chip.label,]') as ListNode).items
    // The index 0 must be a number and not the text "0", because `collectDataPaths` tells indexes
    // from names by their type. The loop's own item gets the root "item", which keeps it out of
    // the data paths.
    expect(loop).toEqual({
      kind: 'loop',
      item: 'chip',
      source: { kind: 'reference', root: 'data', path: ['page', 0, 'chips'] },
      body: { kind: 'reference', root: 'item', path: ['chip', 'label'] },
    })
    const choice = rootOf('switch state.open { true: 1, default: 2 }')
    expect(choice).toMatchObject({ cases: [{ value: true }], otherwise: { value: 2 } })
  })

  it.each([
    ['widget root = Text(text: )', 'Expected a name at line 1, column 26'],
    ['widget root = [chip.label]', '"chip" is neither a widget with its arguments nor an item of a loop around it'],
    ['widget root = "open', 'Expected the end of the text'],
    ['widget root = {a: 1, a: 2}', '"a" stands here twice'],
    ['widget root = 1 widget root = 2', 'The widget "root" is declared twice'],
    ['<!doctype html>', 'Expected an import or a widget'],
    [`widget root = ${'['.repeat(5000)}`, 'The layout is nested too deeply'],
  ])('refuses %.40s', (text, message) => {
    // `toThrow` looks for the text within the message, so the rows may give only a part of it. In
    // the first row 25 characters stand before the closing bracket, hence column 26.
    expect(() => parseLibrary(text)).toThrow(message)
  })

  it('keeps the eight texts used last', () => {
    const text = (index: number) => `widget root = ${index}`
    const first = parseLibraryCached(text(0))
    for (let index = 1; index < 8; index++) parseLibraryCached(text(index))
    // `toBe` compares identity: the same object proves that the text was not parsed again. Reading
    // a text also renews it, so 0 and then 1 become the newest, and 2 is now the oldest.
    expect(parseLibraryCached(text(0))).toBe(first)
    const second = parseLibraryCached(text(1))
    // The ninth text pushes out 2, not 0 or 1.
    parseLibraryCached(text(8))
    expect(parseLibraryCached(text(1))).toBe(second)
    expect(parseLibraryCached(text(0))).toBe(first)
    // Text 0 was read last, after 1. The seven new texts push out 3 to 8 and then 1, which leaves
    // 0 and 9 to 15.
    for (let index = 9; index < 16; index++) parseLibraryCached(text(index))
    expect(parseLibraryCached(text(1))).not.toBe(second)
  })
})

describe('imports and widgets', () => {
  const native = {} as LayoutWidget
  // "one" and "two" import each other, so a lookup has to end in spite of the circle. `AppText` is
  // reached from "one" by way of "two" and "app".
  const libraries: Libraries = {
    app: { AppText: native },
    one: parseLibrary('import two widget Card = AppText()'),
    two: parseLibrary('import one import app'),
  }
  it.each([
    ['import app widget root = Late() widget Late = AppText()', null],
    ['import one widget root = [Card(), AppText()]', null],
    ['import home widget root = 1', 'imports "home", which this app does not register'],
    ['import one widget root = 1 widget b = [AppTxt()]', 'widget "b" uses "AppTxt", which no imported library defines'],
    [
      'import app widget root = switch 1 { 2: Hidden() }',
      'widget "root" uses "Hidden", which no imported library defines',
    ],
    ['import app widget root = toString()', 'widget "root" uses "toString", which no imported library defines'],
  ])('%s', (text, message) => {
    expect(checkImportsAndWidgets(parseLibrary(text), libraries)?.message ?? null).toBe(message)
  })
})

describe('slots', () => {
  it('lists slots with the names of their arguments', () => {
    const { slots, error } = collectSlotUsage(
      parseLibrary('widget root = [AppSlot(name: "a", args: {x: [1, 2]}), AppSlot(name: "a", args: {y: data.y})]'),
    )
    // Both placements of "a" share one entry, and the list `[1, 2]` is allowed because it holds no
    // map.
    expect([...slots]).toEqual([['a', new Set(['x', 'y'])]])
    expect(error).toBeNull()
  })
  it.each([
    ['AppSlot(name: data.name, args: [1])', 'places an AppSlot whose name is not a string literal'],
    ['AppSlot(name: "a", args: {x: [{y: 1}]})', 'passes the slot "a" a map nested in its args; slot args are flat'],
    ['AppSlot(name: "a", args: data.all)', 'passes the slot "a" args that are not a map literal'],
  ])('refuses %s', (text, message) => {
    expect(collectSlotUsage(parseLibrary(`widget root = ${text}`)).error).toBe(`widget "root" ${message}`)
  })
})

describe('data', () => {
  // The third column is the subject of the expected problem, or null. The loop over an empty list
  // passes because just `data.items` is looked up, not the title of its items.
  // `data.items.0.title` fails since the path without its index asks the list itself for a title.
  it.each([
    ['data.user.name', { user: { name: '' } }, null],
    ['data.user.name', { user: 'Ada' }, 'data.user.name'],
    ['data.items.0.title', { items: [{ title: '' }] }, 'data.items.title'],
    ['[for one in data.items: one.title]', { items: [] }, null],
    ['event "log" { name: data.toString }', {}, 'data.toString'],
  ])('%s in %o', (text, data, missing) => {
    const paths = collectDataPaths(parseLibrary(`widget root = ${text}`))
    expect(checkDataPaths(paths, data)?.subject ?? null).toBe(missing)
  })
})
