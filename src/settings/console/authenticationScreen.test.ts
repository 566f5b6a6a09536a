/*
 * Pins down how an age is rounded down into words, from a time slightly ahead of the clock to one
 * over a year old.
 */
import { expect, it } from 'vitest'
import { formatTimeWithAge } from '@/settings/console/AuthenticationScreen'

it.each([
  [-5_000, 'just now'],
  [59_000, 'just now'],
  [60_000, '1 minute ago'],
  [7_200_000, '2 hours ago'],
  [30 * 86_400_000, '30 days ago'],
  [45 * 86_400_000, '1 month ago'],
  [365 * 86_400_000, '12 months ago'],
  [400 * 86_400_000, '1 year ago'],
])('tells an age of %i ms as %s', (age, text) => {
  const time = new Date('2026-03-04T05:06:07.890Z')
  // The time is expected in UTC and without its milliseconds.
  expect(formatTimeWithAge(time, time.getTime() + age)).toBe(`2026-03-04 05:06:07 (${text})`)
})
