/*
 * Checks the text that the log book writes, using a storage in memory and a fixed clock. Entries
 * are written, flushed by hand instead of waiting for the delay, and the file is compared line by
 * line. The console is silenced because errors are printed there as well.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LogBook, type LogStorage, logFilePath } from '@/app/logging/log'

function memory(files: Record<string, string> = {}): LogStorage & { files: Record<string, string> } {
  return {
    files,
    has: (path) => path in files,
    read: async (path) => new TextEncoder().encode(files[path]),
    write: async (path, data) => {
      files[path] = data
    },
  }
}

beforeEach(() => {
  // Months count from zero, so 2 is March, as in the banner below.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 9, 5, 3) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

const banner = `${'━'.repeat(20)} 2026-03-04 ${'━'.repeat(20)}`

test('early entries wait, then stand in their order below the header, with newer ones above', async () => {
  const log = new LogBook()
  log.write('info', 'start', 'one')
  log.write('info', 'start', 'two')
  const storage = memory({ [logFilePath]: 'older\n' })
  log.open(storage)
  await log.flush()
  log.write('warning', 'jobs', 'three', 'first\nsecond')
  log.write('warning', 'jobs', 'three', 'first\nsecond')
  await log.flush()
  expect(storage.files[logFilePath]!.split('\n')).toEqual([
    '<W> (09:05:03) [jobs] three',
    ' <E> first',
    ' <E> second',
    banner,
    '<I> (09:05:03) [start] one',
    '<I> (09:05:03) [start] two',
    'older',
    '',
  ])
  // The repeated entry is missing from the file but still counted, since counting comes before the
  // comparison with the last line.
  expect([log.warnings.value, log.errors.value]).toEqual([2, 0])
})

test('errors keep their stack, a long file is cut, a failing storage is silent', async () => {
  const log = new LogBook()
  const storage = memory({ [logFilePath]: 'x\n'.repeat(12_000) })
  log.open(storage)
  const error = new Error('broken')
  // A fixed stack makes the frames predictable. Its first line is dropped, as the message already
  // has its own line.
  error.stack = 'Error: broken\n  at a\n  at b'
  log.write('error', 'app', 'no', error)
  await log.flush()
  const lines = storage.files[logFilePath]!.split('\n')
  expect(lines.slice(0, 7)).toEqual([
    banner,
    '<E> (09:05:03) [app] no',
    ' <E> Error: broken',
    ' <STACK_START>',
    ' <ST>   at a',
    ' <ST>   at b',
    ' <STACK_END>',
  ])
  // The old text splits into 12,001 parts, of which 9,999 are kept below the seven new lines.
  expect(lines.length).toBe(7 + 9999)
  const { write } = storage
  storage.write = () => Promise.reject(new Error('full'))
  log.write('error', 'app', 'again')
  await expect(log.flush()).resolves.toBeUndefined()
  storage.write = write
  // The failed write put its entry back among the waiting ones, so this flush writes it.
  await log.flush()
  expect(storage.files[logFilePath]).toContain('again')
})
