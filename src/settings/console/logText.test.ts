/*
 * Writes a small log with the app's own formatter and checks that the parser and the filters read
 * it back, so a change to either side alone shows up here.
 */
import { expect, it } from 'vitest'
import { dayBanner, formatLine } from '@/app/logging/log'
import { entryPassesFilters, type LogLevel, parseLogText } from '@/settings/console/logText'

const at = new Date(2026, 2, 4, 5, 6, 7)
/**
 * The message holds a blank line, which the parser skips, so two error lines remain.
 */
const error = Object.assign(new Error('No room\n\nleft'), { stack: 'Error: No room\n    at save (files.ts:1)' })
const file = [
  dayBanner(at),
  formatLine('error', at, 'files', 'Could not save', error),
  formatLine('debug', at, 'runner', 'Two lines:\nthe second'),
  formatLine('warning', at, 'files', 'Nearly full'),
].join('')

it('reads what the log writes: each entry with what tells more about it', () => {
  const entries = parseLogText(file)
  expect(entries.map(({ line }) => line.replace(/^<.> \(.*?\) /, ''))).toEqual([
    dayBanner(at).trim(),
    '[files] Could not save',
    '[runner] Two lines:',
    'the second',
    '[files] Nearly full',
  ])
  expect(entries[1]).toMatchObject({ errorLines: ['Error: No room', 'left'], stackLines: ['at save (files.ts:1)'] })
})

// The day banner and the second line of a message carry no level and so survive hidden levels.
// "files.ts" stands only in a stack line, which the query does not search.
it.each<[LogLevel[], string, string[]]>([
  [['error', 'warning'], '', ['━━━', '[runner] Two lines:', 'the second']],
  [[], 'NEARLY', ['[files] Nearly full']],
  [['debug'], 'files.ts', []],
])('without %j and with "%s" shows %j', (hidden, query, lines) => {
  const shown = parseLogText(file).filter((entry) => entryPassesFilters(entry, new Set(hidden), query))
  expect(shown.map(({ line }) => line.replace(/^<.> \(.*?\) /, '').replace(/^━+ .*/, '━━━'))).toEqual(lines)
})
