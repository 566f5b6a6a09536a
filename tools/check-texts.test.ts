import { expect, test } from 'vitest'
import { checkTexts, faultsOf } from './check-texts'

test('every translation keeps what its English text carries and what is fixed', () => {
  expect(checkTexts().faults).toEqual([])
})

test.each([
  ['an unknown key', { common: { nobodyAsksForThis: 'x' } }, 'is not in en.ts'],
  ['a lost value', { common: { photoCount: 'Fotos' } }, 'common.photoCount needs "<count>"'],
  ['a filled marker', { io: { timeLeft: 'Noch 5 Minuten' } }, 'io.timeLeft needs "{time}"'],
  ['a lost emoji', { io: { timeToHaveFun: 'Viel Spaß' } }, 'io.timeToHaveFun needs'],
  ['a stray bracket', { common: { save: 'Sichern >' } }, 'common.save needs "" and has ">"'],
  ['another text than the fixed one', { common: { save: 'Sichern' } }, 'has to read "Speichern"'],
])('finds %s', (_, own, fault) => {
  expect(faultsOf('de', own, { common: { save: 'Speichern' } }).join()).toContain(fault)
})

test('finds a Simplified Chinese text that only repeats the Chinese one', () => {
  const texts = { common: { save: '保存' } }
  expect(faultsOf('zh_Hans', texts, {}, texts).join()).toContain('repeats')
})
