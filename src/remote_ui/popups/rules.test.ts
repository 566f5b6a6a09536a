/*
 * Pins down what the rule parser accepts, how it words its refusals, and how parsed conditions are
 * judged. The refusal cases spread a change over a sound rule, so the error comes from that
 * change. The condition cases pass through the parser first and the judge second, so a shift in
 * either one shows here.
 */
import { describe, expect, it } from 'vitest'
import { conditionsHold, type PopupJudgeContext } from '@/remote_ui/popups/judging'
import { parsePopupConditions, parsePopupRule, parsePopupRuleFile } from '@/remote_ui/popups/rules'

const rule = { id: 'a', popup: 'p', slot: 'app_open' }

describe('rule file', () => {
  it('keeps the sound rules and names what is wrong with the others', () => {
    const ignored: string[] = []
    // The second entry repeats id "a", and "screen:" has nothing after its colon. A negative,
    // fractional priority is sound, so "a" and "c" remain.
    const rules = [rule, rule, { ...rule, id: 'b', slot: 'screen:' }, { ...rule, id: 'c', priority: -2.5 }]
    const file = parsePopupRuleFile(JSON.stringify({ rules, other: 1 }), (error) => ignored.push(error.message))
    expect(file.enabled).toBe(true)
    expect(file.rules.map((one) => one.id)).toEqual(['a', 'c'])
    expect(ignored).toEqual(['rule id "a" repeats an earlier rule', 'rule slot "screen:" is unknown'])
  })

  // `toThrow` looks for the text anywhere in the message, so 'JSON' matches the syntax error of
  // `JSON.parse` itself.
  it.each([
    ['[]', 'the rule file is not an object'],
    ['{"enabled": "yes"}', 'the rule file "enabled" is not a bool'],
    ['{"rules": {}}', 'the rule file "rules" is not a list'],
    ['{', 'JSON'],
  ])('refuses %s', (text, message) => {
    expect(() => parsePopupRuleFile(text, () => {})).toThrow(message)
  })

  // The first row breaks both slot and id. The slot is read first and the first defect ends the
  // parsing, so only the slot is named.
  it.each<[Record<string, unknown>, string]>([
    [{ slot: 'Screen:home', id: undefined }, 'rule slot "Screen:home" is unknown'],
    [{ id: '' }, 'rule "id" is not a non-empty string'],
    [{ args: { a: null } }, 'rule "args" is not an object of values'],
    [{ when: { moon: 1, tide: 2 } }, '"when" has conditions this app cannot evaluate: moon, tide'],
    [{ when: { runCount: { min: 1.5 } } }, '"when.runCount.min" is not a whole number'],
    [{ when: { appVersion: { min: '3.x' } } }, '"when.appVersion.min" is not a version: 3.x'],
    [{ when: { dates: { until: '2025-06-01' } } }, '"when.dates" has unknown keys: until'],
    [{ when: { dates: { to: 'soon' } } }, '"when.dates.to" is not an ISO-8601 date: soon'],
    [{ when: { locales: ['de', 1] } }, '"when.locales" is not a list of strings'],
    [{ frequency: { perDay: 0 } }, '"frequency.perDay" is not a whole number >= 1'],
    [{ frequency: { cooldownDays: -1 } }, '"frequency.cooldownDays" is not a number >= 0'],
  ])('refuses %j', (change, message) => {
    expect(() => parsePopupRule({ ...rule, ...change })).toThrow(message)
  })
})

describe('conditions', () => {
  const context: PopupJudgeContext = {
    appVersion: '3.2.0+41',
    platform: 'android',
    language: 'pt',
    runCount: 3,
    installAgeDays: 0,
    now: new Date('2025-06-01T00:00:00Z'),
  }
  // The context stands at midnight UTC on 1 June. A `to` of that date still holds because bounds
  // are included; 01:59:59+02:00 is 23:59:59 UTC the day before, one second too early. An empty
  // platform list matches nothing, unlike an absent one.
  it.each<[Record<string, unknown>, boolean]>([
    [{}, true],
    [{ appVersion: { max: '3.2.0' } }, true],
    [{ appVersion: { max: '3.2.0+40' } }, false],
    [{ appVersion: { min: '3.2.1' } }, false],
    [{ locales: ['pt-PT', 'EN_us'] }, true],
    [{ platforms: [] }, false],
    [{ runCount: { min: 3, max: 3 } }, true],
    [{ installAgeDays: { min: 1 } }, false],
    [{ dates: { to: '2025-06-01' } }, true],
    [{ dates: { to: '2025-06-01T01:59:59+02:00' } }, false],
    [{ dates: { from: '2025-06-01T00:00:01' } }, false],
  ])('%j: %s', (when, holds) => {
    expect(conditionsHold(parsePopupConditions(when), context)).toBe(holds)
  })

  it('fails every version bound while the version is unknown', () => {
    const when = parsePopupConditions({ appVersion: { min: '1' } })
    expect(conditionsHold(when, { ...context, appVersion: null })).toBe(false)
  })
})
