import { Line } from '@server/line'
import { expect, it } from 'vitest'

it('does what people ask for in turns, and nothing of those who gave up', async () => {
  const line = new Line(1)
  const done: string[] = []
  const leaving = new AbortController()
  const ask = (name: string, signal?: AbortSignal) => line.run(name, async () => void done.push(name), signal)
  const many = Array.from({ length: 3 }, () => ask('eve'))
  const left = expect(ask('dan', leaving.signal)).rejects.toThrow('left')
  const others = [ask('ana'), ask('ana')]
  leaving.abort(new Error('left'))
  await Promise.all([...many, ...others, left])
  expect([done, line.lengthOf('dan')]).toEqual([['eve', 'eve', 'ana', 'eve', 'ana'], 0])
  await ask('dan')
  expect(done.at(-1)).toBe('dan')
})
