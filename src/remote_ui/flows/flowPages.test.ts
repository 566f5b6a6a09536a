/*
 * Checks how chosen branch screens are put among a flow's pages, and what a page is then told
 * about its place. The cases share one flow of three screens that branches after page 1.
 */
import { describe, expect, test } from 'vitest'
import { chosenScreens, pagesOf, placeData } from '@/remote_ui/flows/flowPages'
import { singleLayoutPackage } from '@/remote_ui/packages/manifest'

const flow = {
  ...singleLayoutPackage('flow', '', null),
  screens: ['a', 'question', 'z'],
  branch: { after: 1, screens: ['x0', 'x1', 'x2'] },
  dots: { first: 1, count: 2 },
}

test('the chosen screens of a branch follow its question, in the order of the choice', () => {
  // 'one' is no number, and -1 and 3 lie outside the three branch screens, so these drop out. The
  // repeated 2 stays and gives two pages.
  const chosen = chosenScreens(flow.branch, [2, 'one', -1, 0, 2, 3])
  expect(chosen).toEqual([2, 0, 2])
  expect(pagesOf(flow, chosen!)).toEqual(['a', 'question', 'x2', 'x0', 'x2', 'z'])
  expect(pagesOf(flow, [])).toEqual(flow.screens)
  expect([chosenScreens(flow.branch, 'all'), chosenScreens(null, [0])]).toEqual([null, null])
})

describe('pages know', () => {
  // In the third row the branch covers pages 2 and 3: current page 3 gives the dot 3 - 1 = 2,
  // clamped to 1, and the branch index 3 - 1 - 1 = 1.
  test.each([
    ['the dots of the current page', [], 0, 2, { dotsIndex: 1, dotsTotal: 2 }],
    ['the first dot before the dots begin', [], 2, 0, { dotsIndex: 0, dotsTotal: 2 }],
    [
      'their neighbours in the branch',
      [0, 1],
      2,
      3,
      { dotsIndex: 1, dotsTotal: 2, branchHasPrev: false, branchHasNext: true, branchIndex: 1, branchTotal: 2 },
    ],
    [
      'that the branch ends before them',
      [0, 1],
      4,
      4,
      { dotsIndex: 1, dotsTotal: 2, branchHasPrev: true, branchHasNext: false },
    ],
  ])('%s', (_, chosen, page, current, data) => {
    expect(placeData(flow, chosen, page, current)).toEqual(data)
  })
})
