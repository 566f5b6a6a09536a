/*
 * Checks that handedNames puts the app's name and local time in place of purely numeric names,
 * keeps the others, and numbers repeats from 2.
 */
import { expect, test } from 'vitest'
import { handedNames } from '@/platform/browser/handover'

test('files of the app say where they are from, and no two that are handed out are called the same', () => {
  const paths = ['versions/1/739710476.jpg', 'versions/2/739710476.jpg', 'a/party.mp4', 'b/party.mp4', 'c/README']
  expect(handedNames(paths, 'Tavimo', new Date(2026, 4, 3, 21, 7, 5))).toEqual([
    'Tavimo 2026-05-03 21.07.05.jpg',
    'Tavimo 2026-05-03 21.07.05 2.jpg',
    'party.mp4',
    'party 2.mp4',
    'README',
  ])
})
