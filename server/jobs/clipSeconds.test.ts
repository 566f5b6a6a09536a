/*
 * Checks that makings sharing one memory have each distinct file measured once, and that a sixth
 * distinct file is refused.
 */
import { longestSeconds, lookOnce } from '@server/jobs/clipSeconds'
import { type Making, makingsOf } from '@server/jobs/making'
import { expect, it, vi } from 'vitest'

it('looks at each film of a request once, and at a handful of them', async () => {
  const secondsOf = vi.fn(async (file: string) => Number(file))
  const inputs = Object.fromEntries(Array.from({ length: 900 }, (_, index) => [`video${index}`, String(index % 3)]))
  const clips = Object.keys(inputs).map((name) => ({ source: `user:${name}`, role: 'video' }))
  const request = {
    route: '/flow/run',
    parameters: { steps: [{ inputs: clips }, { inputs: clips }] },
    extension: 'mp4',
  }
  const look = lookOnce(secondsOf)
  const longest = (making: Making, files = inputs) => longestSeconds([making], files, look)
  const makings = makingsOf({ ...request, inputs })
  expect([await longest(makings[0]!), await longest(makings[1]!), secondsOf.mock.calls.length]).toEqual([2, 2, 3])

  // Now 900 different files. The memory still holds 0, 1 and 2, so 3 and 4 are measured and 5 is
  // refused before it is looked at: five calls in total.
  const many = Object.fromEntries(Object.keys(inputs).map((name, index) => [name, String(index)]))
  await expect(longest(makings[0]!, many)).rejects.toMatchObject({ errorCode: 'bad_request' })
  expect(secondsOf).toHaveBeenCalledTimes(5)
})
