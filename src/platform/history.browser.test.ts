/*
 * Runs `followHistory` against the real history of a browser, with a small stack in place of the
 * app's pages. Tests set the depth as the app would, or move through history as a person would,
 * and then wait until both agree. Moves in history end later than the call that starts them, hence
 * the waiting.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { followHistory } from '@/platform/history'
import { ValueNotifier } from '@/platform/notifier'

/** A stack of steps; `kept` of them refuse to go. */
const stack = { depth: new ValueNotifier(0), kept: 0 }
const leave = async () => {
  if (stack.depth.value <= stack.kept) return false
  stack.depth.value--
  return true
}
let stop = () => {}
const settled = (depth: number) =>
  vi.waitFor(() => expect([stack.depth.value, history.state.depth]).toEqual([depth, depth]))
const moved = () => new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))

beforeEach(() => {
  Object.assign(stack, { depth: new ValueNotifier(0), kept: 0 })
  // Marks the entry in front of the app: whoever steps out too far finds this text where a number
  // is expected.
  history.replaceState({ depth: 'before the app' }, '')
  history.pushState(null, '')
  stop = followHistory({ depth: stack.depth, leave })
})
afterEach(() => stop())

it('takes one step back for each press of the back button', async () => {
  stack.depth.value = 3
  history.back()
  await settled(2)
  // One move over two entries, for which `leave` has to be called twice.
  history.go(-2)
  await settled(0)
})

it('has as many entries as there are steps, also when the app goes back by itself', async () => {
  stack.depth.value = 3
  stack.depth.value = 0
  stack.depth.value = 1
  await settled(1)
  history.back()
  await settled(0)
})

it('stays in the app when somebody goes back in the very moment in which it does so by itself', async () => {
  // Only the timers are faked, so the wait before a step back can be cut short while history
  // itself stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const move = vi.spyOn(navigation, 'traverseTo')
  stack.depth.value = 1
  stack.depth.value = 0
  history.back()
  vi.runAllTimers()
  vi.useRealTimers()
  await Promise.allSettled(move.mock.results.map(({ value }) => value.finished))
  move.mockRestore()
  await new Promise((resolve) => setTimeout(resolve, 200))
  await settled(0)
})

it('gives the entry of what has closed to what opens next', async () => {
  const move = vi.fn()
  addEventListener('popstate', move)
  stack.depth.value = 1
  stack.depth.value = 0
  stack.depth.value = 1
  // Longer than the 300 ms after which a step back would have started.
  await new Promise((resolve) => setTimeout(resolve, 400))
  removeEventListener('popstate', move)
  expect([move.mock.calls.length, history.state.depth]).toEqual([0, 1])
})

it('lets somebody reload who has just closed something', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const move = vi.spyOn(navigation, 'traverseTo')
  stack.depth.value = 1
  stack.depth.value = 0
  dispatchEvent(new Event('beforeunload'))
  vi.runAllTimers()
  vi.useRealTimers()
  expect(move).not.toHaveBeenCalled()
  move.mockRestore()
})

it('stays where a page refuses to be left', async () => {
  stack.depth.value = 2
  stack.kept = 2
  history.back()
  // Before the move has happened both depths are still 2, and `settled` would pass too early.
  await moved()
  await settled(2)
  stack.kept = 0
  history.back()
  await settled(1)
  // Forward leads to nothing that the app still has.
  history.forward()
  await moved()
  await settled(1)
})
