/*
 * Checks popups, the busy cover and spoken news through the state they publish, without drawing
 * anything. Popups are closed through the navigator, whose pop hands its value to whoever awaits
 * the popup. The busy tests start tasks of known length, move the fake clock and compare what
 * busyState and busyStep hold at that moment. The environment and the page stack are set up anew
 * before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { say, spoken } from '@/gui_widgets/popups/notices'
import {
  busyState,
  busyStep,
  errorPresenter,
  runWithBusyIndicator,
  unlessGivenUp,
} from '@/gui_widgets/popups/runWithBusyIndicator'
import { isDialogOpen, showAppDialog, showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => {
  vi.useFakeTimers()
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  navigator().replaceAll({ name: '/', kind: 'page', content: null })
})
afterEach(() => {
  vi.useRealTimers()
})

describe('showAppPopup', () => {
  it('records what was done with a named popup, and holds back others while it is open', async () => {
    const events: unknown[] = []
    analytics().slotListener = (slot, parameters) => events.push([slot, parameters])
    const outer = showAppPopup('x', { popupName: 'rate', extraParams: { source: 'home' } })
    const inner = showAppPopup('y')
    // Closes only the upper popup, which answers 7. The outer one is still open, so isDialogOpen
    // stays true.
    navigator().pop(7)
    expect([await inner, isDialogOpen()]).toEqual([7, true])
    navigator().pop()
    expect([await outer, isDialogOpen()]).toEqual([undefined, false])
    // Just the named popup leaves events. Closed without a value, it is recorded as dismissed, and
    // its extra parameters come with both events.
    expect(events).toEqual([
      ['event:ui_popup_show', { popup: 'rate', source: 'home' }],
      ['event:ui_popup_done', { popup: 'rate', action: 'dismiss', source: 'home' }],
    ])
  })

  it('leaves other popups free while a plain dialog is open', () => {
    void showAppDialog('x')
    expect(isDialogOpen()).toBe(false)
  })
})

describe('runWithBusyIndicator', () => {
  // Work that ends after so many milliseconds of the fake clock: an Error as its value makes it
  // fail, anything else is its result.
  const later = <T>(ms: number, value: T | Error) =>
    new Promise<T>((resolve, reject) =>
      setTimeout(() => (value instanceof Error ? reject(value) : resolve(value as T)), ms),
    )
  const isBusy = () => busyState().value.busy

  it('never shows for quick work, and covers slow work to its end', async () => {
    const changes: boolean[] = []
    busyState().listen(({ busy }) => changes.push(busy))
    const quick = runWithBusyIndicator(() => later(50, 'a'))
    // The async variant also lets promises go on between timers; with the plain one the awaited
    // work could not continue while the clock moves.
    await vi.advanceTimersByTimeAsync(60)
    expect([await quick, changes]).toEqual(['a', []])
    const slow = runWithBusyIndicator(() => later(2000, 'b'))
    // Nothing was published for the 50 ms of quick work. The slow task adds exactly one true and
    // one false.
    await vi.advanceTimersByTimeAsync(2000)
    expect([await slow, changes]).toEqual(['b', [true, false]])
  })

  it('uncovers the screen before it shows a failure, and answers nothing', async () => {
    const seen: unknown[] = []
    errorPresenter().present = async (error) => {
      seen.push(error, isBusy())
      // Solved the first time, with two entries in the list, and not the second time, with five.
      // The second run has no onError, and there a solved failure would start the task again,
      // which fails each time.
      return seen.length < 3
    }
    const failure = new Error('no')
    const run = runWithBusyIndicator(() => later(500, failure), { onError: (solved) => void seen.push(solved) })
    await vi.advanceTimersByTimeAsync(500)
    expect([await run, seen]).toEqual([undefined, [failure, false, true]])
    await runWithBusyIndicator(() => Promise.reject(failure))
    expect(seen.slice(3)).toEqual([failure, false]) // shown also when the caller does not ask
  })

  it('goes on with the task after its failure was solved', async () => {
    errorPresenter().present = async () => true
    // Fails once and then works, so two calls show that the task was run again after the failure
    // was solved.
    const task = vi.fn().mockRejectedValueOnce(new Error('no credits')).mockResolvedValue('done')
    expect([await runWithBusyIndicator(task), task.mock.calls.length]).toEqual(['done', 2])
  })

  it('hands failures on when asked, also those thrown at once', async () => {
    const run = runWithBusyIndicator(
      () => {
        // Thrown before there is a promise at all; the caller must still get it as a rejection.
        throw new Error('at once')
      },
      { rethrow: true },
    )
    await expect(run).rejects.toThrow('at once')
    // Leaves time for a cover that is still due to appear: the failed task must not bring one up
    // afterwards.
    await vi.advanceTimersByTimeAsync(500)
    expect(isBusy()).toBe(false)
  })

  it('shows the whole again once a part of it has ended, unless it was given up', async () => {
    const told = () => busyStep().value?.label
    const whole = unlessGivenUp(async () => {
      // At 100 ms this part ends and the whole is told again; at 200 ms the last part begins. The
      // checks fall in between, at 150 and 250 ms.
      await unlessGivenUp(() => later(100, 1), 'part')
      await later(100, 2)
      await unlessGivenUp(() => later(100, 3), 'last part')
    }, 'whole')
    expect(told()).toBe('part')
    await vi.advanceTimersByTimeAsync(150)
    expect(told()).toBe('whole')
    // This belongs to the whole, as that is what is told at 150 ms. It is called only while the
    // last part is told, and must still give up the whole.
    const { cancel } = busyStep().value!
    await vi.advanceTimersByTimeAsync(100)
    expect(told()).toBe('last part')
    cancel()
    // The answer comes without the clock moving, though the last part works on until 300 ms. When
    // that ends, it must not bring the label of the whole back.
    expect(await whole).toBe(false)
    await vi.advanceTimersByTimeAsync(100)
    expect(busyStep().value).toBeNull()
  })

  it('covers the screen until the last of several tasks has ended, in whichever order they end', async () => {
    const changes: boolean[] = []
    busyState().listen(({ busy }) => changes.push(busy))
    void runWithBusyIndicator(() => later(300, 1))
    void runWithBusyIndicator(() => later(900, 2))
    await vi.advanceTimersByTimeAsync(600)
    // At 600 ms the first task is over and the second has 300 ms to go. One true and one false in
    // the end show that the cover did not flicker in between.
    expect(isBusy()).toBe(true)
    await vi.advanceTimersByTimeAsync(600)
    expect(changes).toEqual([true, false])
  })

  it('tells of nothing that has ended, in whichever order that was', async () => {
    const first = unlessGivenUp(() => later(100, 1), 'first')
    const second = unlessGivenUp(() => later(300, 2), 'second')
    await vi.advanceTimersByTimeAsync(200)
    // Here the earlier step ends first, at 100 ms, and the later one stays told. When that ends at
    // 300 ms, the first must not come back, as it is long over.
    expect([await first, busyStep().value?.label]).toEqual([true, 'second'])
    await vi.advanceTimersByTimeAsync(200)
    expect([await second, busyStep().value]).toEqual([true, null])
  })

  it('puts back the element that an outer task covers', async () => {
    const [outer, inner] = [{}, {}] as HTMLElement[]
    void runWithBusyIndicator(() => later(1000, 1), { anchor: outer })
    await vi.advanceTimersByTimeAsync(200)
    // Runs from 200 to 500 ms within the outer task, which lasts until 1000. So the checks see the
    // inner element at 400 ms, the outer one again at 600 and none at 1100.
    void runWithBusyIndicator(() => later(300, 2), { anchor: inner })
    await vi.advanceTimersByTimeAsync(200)
    expect(busyState().value.anchor).toBe(inner)
    await vi.advanceTimersByTimeAsync(200)
    expect(busyState().value).toEqual({ busy: true, anchor: outer })
    await vi.advanceTimersByTimeAsync(500)
    expect(busyState().value).toEqual({ busy: false, anchor: null })
  })
})

it('says news once, and leaves no old ones on the page', () => {
  say('Working')
  vi.advanceTimersByTime(3000)
  say('Done')
  vi.advanceTimersByTime(2000)
  // It is 5000 ms now. The timer of "Working" ran out at 4000 and found newer news, which it has
  // to leave alone; "Done" has its own 4000 ms and is emptied at 7000.
  expect(spoken().value.text).toBe('Done')
  vi.advanceTimersByTime(60_000)
  expect(spoken().value.text).toBe('')
})
