import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { buildBesideOldCode } from './oldCode.mjs'

it('keeps the code of a replaced version for a day', () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'))
  const code = join(folder, 'app/code')
  const update = (name: string, hour: number): string[] => {
    const build = () => {
      rmSync(join(folder, 'app'), { recursive: true, force: true })
      mkdirSync(code, { recursive: true })
      for (const file of [name, 'same.js']) writeFileSync(join(code, file), '')
    }
    buildBesideOldCode(folder, build, hour * 3_600_000)
    return readdirSync(code).sort()
  }
  expect(update('one.js', 0)).toEqual(['one.js', 'same.js'])
  expect(update('two.js', 100)).toEqual(['one.js', 'same.js', 'two.js'])
  expect(update('three.js', 130)).toEqual(['same.js', 'three.js', 'two.js'])
  rmSync(folder, { recursive: true })
})
