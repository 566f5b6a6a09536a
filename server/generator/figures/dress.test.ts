import type { Worn } from '@server/generator/characters/worn'
import { wornBy } from '@server/generator/figures/dress'
import { expect, it } from 'vitest'

const plain: Worn = {
  ...{ under: null, sides: '#39556d', middle: '#617583', neckline: 0.5 },
  ...{ neck: 'pointed', arms: 'covered', pattern: null },
}
const stars: Worn['pattern'] = { run: 'scattered', colours: ['#9daabc', '#1c364f'] }
const across: Worn['pattern'] = { run: 'across', colours: ['#f96ca4', '#0a4ac8'] }
const down: Worn['pattern'] = { run: 'down', colours: ['#1d2230', '#eceef2'] }
const none = { tee: 0, hoodie: 0, denim: 0, knit: 0, jacket: 0, tie: 0, bow: 0 }

it.each([
  ['a T-shirt whose neck a shadow draws to a point', plain, { tee: 0.6 }, 'tee', undefined],
  [
    'a denim jacket over a T-shirt, which is no print',
    { ...plain, pattern: stars },
    { denim: 0.5 },
    'denim',
    undefined,
  ],
  ['a striped jumper', { ...plain, pattern: across }, { hoodie: 0.4 }, 'stripes', undefined],
  ['a jumper over a shirt with a bow', plain, { hoodie: 0.4, bow: 0.3 }, 'sweater', 'bow'],
  [
    'a suit with a tie, whose edges look like stripes',
    { ...plain, pattern: down },
    { jacket: 0.3, tie: 0.4 },
    'suit',
    'long',
  ],
  ['a white shirt with a tie and no jacket', { ...plain, sides: '#e6e9f2' }, { tie: 0.4 }, 'shirt', 'long'],
  ['a shirt that nothing names', plain, { tee: 0.1 }, 'shirt', undefined],
] as const)('knows %s', (_, seen, named, outfit, tie) => {
  const worn = wornBy(seen, { ...none, ...named }, true, 1)
  expect([worn.outfit, worn.tie]).toEqual([outfit, tie])
  if (outfit !== 'stripes') expect(worn.worn.pattern).toBeNull()
})
