/*
 * Checks looks from catalogue entry to job steps: which changes a look keeps, when they fit into
 * one prompt, how they are chained otherwise, and which entries the parser drops. The sample
 * entries come out of the real parser, so their ids and paths are formed as in a real catalogue.
 * The prompts are worded to match what the combined prompt looks for.
 */
import { beforeEach, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { JobStep } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { parseStyleCatalogue, selectionsIn } from '@/funnel_stylmo/looks/catalogue'
import {
  type EntrySelection,
  type Look,
  type LookCategory,
  lookName,
  lookPrice,
  lookSignature,
  operationOf,
  wears,
  withChange,
} from '@/funnel_stylmo/looks/look'
import { lookSteps } from '@/funnel_stylmo/looks/lookSteps'
import { fakePlatform } from '@/platform/fake/fakePlatform'

// The sample entries below are built when the module loads, before this runs, so building them
// must not need an environment.
beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * Keyed by section. The opening words and the brackets are what `changeLine` checks, so a changed
 * wording here sends looks to the chain.
 */
const prompts: Readonly<Record<string, string>> = {
  style: "Modify ONLY the user's hair to a precision-cut NAME (style look).",
  color: "Modify ONLY the user's hair color to NAME (warm undertone).",
  casual: 'Adaptively replace ONLY the visible clothing with NAME (casual style).',
  skin: 'Modify ONLY the skin: make it fresh. Preserve all else.',
}

const step = (prompt: string): JobStep => ({
  engine: 'gemini',
  inputs: [{ source: 'user:image', role: 'image' }],
  prompt,
})

/**
 * A section without a sample prompt needs its own `steps`. Each entry costs 3, on which the sums
 * below rest.
 */
function entry(category: LookCategory, section: string, id: string, steps?: JobStep[]): EntrySelection {
  const path = `packages/funnel_stylmo/assets/${category}/config.json`
  const record = {
    credit: 3,
    undertone: '',
    shape: '',
    name: { en: id },
    steps: steps ?? [step(prompts[section]!.replace('NAME', id))],
  }
  return selectionsIn(category, parseStyleCatalogue(path, { [section]: { data: { [`${id}.webp`]: record } } }))[0]!
}

const bob = entry('hair', 'style', 'bob')
const long = entry('hair', 'style', 'long')
const red = entry('hair', 'color', 'red')
const fresh = entry('retouch', 'skin', 'fresh')
const teeth = entry('retouch', 'skin', 'teeth')
const coat = entry('clothes', 'casual', 'coat')

const worn = (...changes: EntrySelection[]): Look => changes.reduce<Look>(withChange, [])

it('keeps one change of each kind, but every retouch, and knows the look by its entries', () => {
  // `long` takes the place of `bob` but goes to the end, and the second `fresh` moves behind it:
  // red, teeth, long, fresh.
  const look = worn(bob, red, fresh, teeth, long, fresh)
  const operations = look.map(operationOf)
  expect(lookSignature(operations)).toBe('red>teeth>long>fresh')
  expect(lookName(operations)).toBe('red + teeth + long + fresh')
  expect([wears(look, long), wears(look, bob)]).toEqual([true, false])
  expect(lookPrice(look)).toBe(12)
  // Four entries at 3 make 12; with red already paid, 9 remain.
  expect(lookPrice(look, new Set([red.entry.item.filePath]))).toBe(9)
})

it('tells all changes in one prompt, and holds what none of them changes', () => {
  const [only, ...others] = lookSteps(worn(bob, red, fresh))
  expect(others).toEqual([])
  expect(only!.prompt).toContain('- Hair cut -> a precision-cut bob (hairstyle).')
  expect(only!.prompt).toContain('- Hair colour -> red (warm undertone), with')
  expect(only!.prompt).toContain('- Skin -> Skin: make it fresh.\n')
  expect(only!.prompt).toContain('apply to the SAME hair')
  // Cut, colour and retouch are changed, so only the other three kinds follow the last of the
  // fixed phrases.
  expect(only!.prompt).toContain('background, the makeup, the clothing and outfit, the nails.')
  expect(lookSteps([bob])).toEqual(bob.entry.item.steps)
})

it('makes one change after the other where they cannot be told together', () => {
  // Two steps rule out the single prompt for the whole look, even though `bob` and `red` could be
  // told.
  const two = entry('clothes', 'casual', 'two', [
    step('a'),
    { ...step('b'), inputs: [{ source: 'step:0' }, { source: 'user:image' }] },
  ])
  const sources = lookSteps(worn(bob, two, red)).map(({ inputs }) =>
    (inputs as { source: string }[]).map(({ source }) => source),
  )
  // `bob` is step 0. The entry with two steps starts at 1, so its photo is step 0 and its own
  // "step:0" is step 1. `red` then works on step 2.
  expect(sources).toEqual([['user:image'], ['step:0'], ['step:1', 'step:0'], ['step:2']])
  // This prompt has the name but neither "(casual " nor the marker, so two steps remain where the
  // proper coat needs one.
  const unnamed = entry('clothes', 'casual', 'coat', [step('a coat')])
  expect([lookSteps(worn(bob, unnamed)).length, lookSteps(worn(bob, coat)).length]).toEqual([2, 1])
})

it('leaves out what a catalogue tells only half, and sections that are empty then', () => {
  const good = { credit: 1, undertone: 'warm', shape: '', gender: 'm', colorFamily: 'red' }
  // "y.webp" has no price and "z.webp" no undertone or shape. The only entry of "style" fails
  // likewise, and the section goes with it.
  const catalogue = parseStyleCatalogue('a/config.json', {
    color: { data: { 'x.webp': good, 'y.webp': { ...good, credit: undefined }, 'z.webp': { credit: 1 } } },
    style: { data: { 'y.webp': { credit: 1 } } },
  })
  expect(catalogue).toMatchObject([{ key: 'color', entries: [{ id: 'x', gender: 'male', colorFamily: 'red' }] }])
  expect(catalogue[0]!.entries).toHaveLength(1)
})
