import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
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
  stop = followHistory({ depth: stack.depth, leave })
})
afterEach(() => stop())

it('takes one step back for each press of the back button', async () => {
  stack.depth.value = 3
  history.back()
  await settled(2)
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

describe('while what was left settles', () => {
  const go = vi.spyOn(history, 'go')
  beforeEach(() => {
    go.mockClear()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  })
  afterEach(() => vi.useRealTimers())

  it('stays in the app when somebody goes back just when something has closed by itself', async () => {
    stack.depth.value = 1
    stack.depth.value = 0
    history.back()
    await moved()
    stack.depth.value = 1
    stack.depth.value = 0
    stack.depth.value = 1
    vi.runAllTimers()
    expect([go.mock.calls.length, history.state.depth]).toEqual([0, 1])
  })

  it('lets somebody reload who has just closed something', () => {
    stack.depth.value = 1
    stack.depth.value = 0
    dispatchEvent(new Event('beforeunload'))
    vi.runAllTimers()
    expect(go).not.toHaveBeenCalled()
  })
})

it('stays where a page refuses to be left', async () => {
  stack.depth.value = 2
  stack.kept = 2
  history.back()
  await moved()
  await settled(2)
  stack.kept = 0
  history.back()
  await settled(1)
  // Forward leads to nothing that the app still has.
  history.forward()
  await settled(1)
})
