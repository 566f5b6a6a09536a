/*
 * Runs four builds at made-up hours in a temporary folder and checks which replaced files are
 * still there after each.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { setAside } from './keepOldCode'

const hourMs = 3_600_000

it('keeps replaced code for a day, counted from its end and not from its making', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-code-'))
  const [current, old] = [join(folder, 'app', 'code'), join(folder, 'before', 'code')]
  const now = Date.now()
  // Sets the previous build aside before writing its own file, so the list it returns never holds
  // `name` itself.
  const build = (name: string, hours: number) => {
    setAside(current, old, now + hours * hourMs)
    mkdirSync(current, { recursive: true })
    writeFileSync(join(current, name), name)
    return readdirSync(old)
  }
  expect([build('one.js', 0), build('two.js', 100), build('three.js', 110)]).toEqual([
    [],
    ['one.js'],
    ['one.js', 'two.js'],
  ])
  expect(readFileSync(join(old, 'one.js'), 'utf8')).toBe('one.js')
  // The limit is now hour 101: `one.js`, set aside at 100, goes, and `two.js`, set aside at 110,
  // stays.
  expect(build('four.js', 125)).toEqual(['three.js', 'two.js'])
  rmSync(folder, { recursive: true })
})
