/*
 * Checks that `newestOnly` still runs the newest value when it arrives at varying points of an
 * earlier run, or when that run fails.
 */
import { expect, it } from 'vitest'
import { newestOnly } from '@/app/logging/serialQueue'

it('runs the newest value at whatever moment it comes', async () => {
  for (let ticks = 0; ticks < 10; ticks++) {
    const seen: string[] = []
    const run = newestOnly(async (value: string) => void seen.push(value))
    void run('first')
    for (let tick = 0; tick < ticks; tick++) await null
    await run('second')
    expect(seen, `after ${ticks} ticks`).toEqual(['first', 'second'])
  }
})

it('runs the newest value also when the one before it fails', async () => {
  const seen: string[] = []
  const run = newestOnly(async (value: string) => {
    await null
    if (value === 'broken') throw new Error('It does not work')
    seen.push(value)
  })
  const broken = run('broken')
  // 'whole' already waits when 'broken' rejects, so the shared promise resolves and the failure is
  // only logged.
  await Promise.all([broken, run('whole')])
  expect(seen).toEqual(['whole'])
  await expect(run('broken')).rejects.toThrow('does not work')
})
