/*
 * Draws remote layouts in a real browser and checks what appears and which events come back.
 * Before each test a small made-up platform becomes the app's environment, and afterwards real
 * timers return. Most single-widget tests go through `show`, which renders a layout text and
 * records its events in order. Tests about exact durations fake the clock, while the others wait
 * in real time.
 */
import type { ReactElement } from 'react'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { FlowPageScope } from '@/gui_widgets/animated/flowPageScope'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import type { Platform } from '@/platform/platform'
import { RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'
import { layoutOf, widgetSamples } from '@/remote_ui/widgets/gallery'
import { WidgetSampleView } from '@/remote_ui/widgets/WidgetGallery'

const safe = { top: 0, right: 0, bottom: 0, left: 0 }
/**
 * Shared by all tests, so it is set back before each one; a test that wants reduced motion must
 * set it before it renders.
 */
const reducedMotion = new ValueNotifier(false)

beforeEach(() => {
  reducedMotion.value = false
  // Holds just a few parts of a platform, hence the cast. Opening a player is rejected, so no test
  // depends on a video playing.
  const platform = {
    files: {
      ...{ has: () => false, bundled: () => true, entry: () => null, changes: new Notifier() },
      url: async (path: string) => `/${path}`,
    },
    device: {
      metrics: new ValueNotifier({ width: 390, height: 844, pixelRatio: 1, keyboard: 0, safe }),
      ...{ lifecycle: new ValueNotifier('resumed'), online: new ValueNotifier(true), reducedMotion },
    },
    players: { open: () => Promise.reject(new Error('no player in this test')) },
  } as unknown as Platform
  setEnvironment(new AppEnvironment(platform, {} as never))
})

/** How long something takes must not depend on the machine. */
const timers = ['Date', 'setTimeout', 'clearTimeout'] as const
// Runs after a failed test too, so a faked clock cannot stall the next test.
afterEach(() => void vi.useRealTimers())

/**
 * Needs the real `setTimeout`: with the faked one it would wait until somebody moves the clock.
 */
const soon = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * `around` can wrap the layout in a page or a sized box. The unwrapped `layout` is returned as
 * well, so that a test can render it again in another wrapper. The `alert` role makes a fallback
 * easy to find.
 */
async function show(text: string, around = (layout: ReactElement) => layout) {
  const events: unknown[] = []
  const layout = (
    <RemoteLayoutView
      layouts={[layoutOf(text)]}
      data={{}}
      onEvent={(name, args) => events.push([name, args])}
      fallback={<i role="alert">nothing</i>}
    />
  )
  const screen = await render(around(layout))
  return { ...screen, events, layout }
}

test('every widget draws, and none pushes the page wider than its screen', async () => {
  const { container } = await render(
    <div style={{ width: 390 }}>
      {widgetSamples.map((sample) => (
        <div key={sample.name} data-sample={sample.name} style={{ overflow: 'auto clip' }}>
          <WidgetSampleView sample={sample} />
        </div>
      ))}
    </div>,
  )
  const samples = [...container.querySelectorAll<HTMLElement>('[data-sample]')]
  // Samples may get their content late, so this repeats until none has a height of 0, and a
  // failure names those that do.
  await vi.waitFor(() =>
    expect(samples.filter((one) => one.offsetHeight === 0).map((one) => one.dataset.sample)).toEqual([]),
  )
  // Gives late failures time to bring up an alert before the check for none.
  await soon(300)
  expect([...container.querySelectorAll('[role=alert]')].map((one) => one.textContent)).toEqual([])
  // One pixel is allowed for rounding: at a width of 390, a content width of 391 passes and 392
  // does not.
  const wide = () => samples.filter((one) => one.scrollWidth > one.clientWidth + 1).map((one) => one.dataset.sample)
  // Its side cards stand beside the screen on purpose. Letters may still be on their way.
  await expect.poll(() => wide().filter((name) => name !== 'AppCoverflow')).toEqual([])
})

test('a number below zero spoils no layout', async () => {
  const { container } = await render(
    widgetSamples.map((sample) => {
      // Replaces numbers that follow a colon: `size: 12,` becomes `size: -5,` and `ratio: 1.5)`
      // becomes `ratio: -5.0)`. Whole numbers stay whole and decimals stay decimals, so an
      // argument keeps its kind of number.
      const text = sample.text.replace(/(?<=: )\d+(\.\d+)?(?=[,)\s}])/g, (number) =>
        number.includes('.') ? '-5.0' : '-5',
      )
      return <WidgetSampleView key={sample.name} sample={{ ...sample, text }} />
    }),
  )
  await soon(300)
  expect([...container.querySelectorAll('[role=alert]')].map((one) => one.textContent)).toEqual([])
})

describe('an entrance', () => {
  const text = `AppReveal(loop: false, durationMs: 200, child: AppText(text: "Hello"))`
  // Reads the parent of the first span, which is the element whose opacity the entrance changes.
  const opacity = (container: Element) =>
    Number(getComputedStyle(container.querySelector('span')!.parentElement!).opacity)

  it('waits until its page is the current one, and does not play again', async () => {
    const { container, rerender, layout } = await show(text, (one) => (
      <FlowPageScope current={false}>{one}</FlowPageScope>
    ))
    // Longer than the 200 ms of the entrance, so an opacity of 0 means that it has not begun.
    await soon(300)
    expect(opacity(container)).toBe(0)
    await rerender(<FlowPageScope current>{layout}</FlowPageScope>)
    await vi.waitFor(() => expect(opacity(container)).toBe(1))
    // Leaves the page and returns. The opacity is then read without waiting, because a replay
    // would start again below 1.
    await rerender(<FlowPageScope current={false}>{layout}</FlowPageScope>)
    await rerender(<FlowPageScope current>{layout}</FlowPageScope>)
    expect(opacity(container)).toBe(1)
  })

  it('stands at its end at once for people who want no motion', async () => {
    reducedMotion.value = true
    const { container } = await show(text)
    expect(opacity(container)).toBe(1)
  })
})

describe('questions', () => {
  it('takes the first of two quick choices, after a beat', async () => {
    const { getByText, events } = await show(
      `AppSelectList(items: [{ label: "One" }, { label: "Two" }], onSelect: event "select" { index: 9, page: "ask" })`,
    )
    // Both clicks happen in one go, without an await between them, so the second lands before the
    // list has had its beat. "Two" comes first and must win.
    for (const name of ['Two', 'One']) (getByText(name).element() as HTMLElement).click()
    await soon(400)
    // The chosen index replaces the 9 written in the layout, while `page` passes through
    // unchanged. The wait before this leaves room for a wrong second event.
    await vi.waitFor(() => expect(events).toEqual([['select', { index: 1, page: 'ask' }]]))
  })

  it('reports what is chosen at the start and after every tap, in order', async () => {
    // Of `[2, 2, 9, "x"]` only one 2 may remain: the repeat, the index beyond the three items and
    // the text are dropped.
    const { getByText, events } = await show(
      `AppMultiSelect(initialSelected: [2, 2, 9, "x"], onToggle: event "toggle", onSelection: event "selection",
        items: [{ title: "A" }, { title: "B" }, { title: "C" }])`,
    )
    await getByText('A').click()
    // The toggle is reported before the new selection, and the selection is in item order, not in
    // the order of the taps.
    expect(events).toEqual([
      ['selection', { selected: [2] }],
      ['toggle', { index: 0, selected: true }],
      ['selection', { selected: [0, 2] }],
    ])
  })

  it('keeps what a person ticked while the layout says the same', async () => {
    const { getByRole, events } = await show(`AppCheckbox(label: "Yes", onChanged: event "changed")`)
    const box = getByRole('checkbox')
    await box.click()
    await expect.element(box).toBeChecked()
    // The click left the focus on the box, so the space key unticks it.
    await userEvent.keyboard(' ')
    expect(events).toEqual([
      ['changed', { value: true }],
      ['changed', { value: false }],
    ])
  })
})

it('shows what the layout says as soon as that changes, also back to what it was', async () => {
  const layout = layoutOf(`Column(children: [
    AppCheckbox(value: data.agreed, label: "Yes"), AppStarRating(value: data.stars),
  ])`)
  // Copies the data each time, so the view gets a new object on every render.
  const view = (data: object) => (
    <RemoteLayoutView layouts={[layout]} data={{ ...data }} onEvent={() => {}} fallback="nothing" />
  )
  const { getByRole, rerender } = await render(view({ agreed: false, stars: 0 }))
  const lit = () => getByRole('button', { pressed: true }).elements().length
  // The person's own changes come first, a tick and the third star, as `nth` counts from 0. The
  // layout then says the same, and after that goes back to its first values, which must win over
  // what the person did.
  await getByRole('checkbox').click()
  await getByRole('button').nth(2).click()
  await rerender(view({ agreed: true, stars: 3 }))
  expect(lit()).toBe(3)
  await rerender(view({ agreed: false, stars: 0 }))
  await expect.element(getByRole('checkbox')).not.toBeChecked()
  expect(lit()).toBe(0)
})

test('a preparation ticks its steps off and says once that it is done', async () => {
  // Fakes only the functions in `timers`; animation frames, for one, stay real.
  vi.useFakeTimers({ toFake: [...timers] })
  const { events } = await show(
    `AppPreparing(stepMs: 30, firstMs: 50, steps: [{ label: "A" }, { label: "B" }], onDone: event "done")`,
  )
  expect(events).toEqual([])
  // With faked timers `vi.waitFor` moves the clock forward between its tries, which is what
  // carries the steps along.
  await vi.waitFor(() => expect(events).toHaveLength(1))
  // Another second in which a repeated `done` would show up.
  await vi.advanceTimersByTimeAsync(1000)
  expect(events).toEqual([['done', {}]])
})

test('a long list draws its later items when a person comes near them', async () => {
  // Sixty items of 100 pixels in a box of 400, so most of them lie far below what shows.
  const numbers = Array.from({ length: 60 }, (_, index) => index).join(', ')
  const list = `AppList(children: [for one in [${numbers}]: SizedBox(height: 100, child: AppSurface())])`
  const { container } = await show(list, (layout) => <div style={{ height: 400 }}>{layout}</div>)
  const scroller = container.querySelector('[data-scrolls]')!
  // Counts the items alone: the mark at the end of the list is a span.
  const drawn = () => scroller.querySelectorAll(':scope > div').length
  await soon(200)
  // The first 12 items fill 1200 pixels, well beyond the 400 that show and the 250 ahead, so the
  // list has no reason to grow yet.
  expect(drawn()).toBeLessThan(30)
  // Each batch makes the list longer, so every try scrolls to the new bottom until the last batch
  // is in.
  await vi.waitFor(() => {
    scroller.scrollTop = scroller.scrollHeight
    expect(drawn()).toBe(60)
  })
})

test('a countdown tells once that its moment has come', async () => {
  vi.useFakeTimers({ toFake: [...timers] })
  // `Date.now()` is already faked here, so the target lies exactly 1900 ms ahead and the first
  // text, rounded up, is 2 seconds.
  const { container, events } = await show(
    `AppCountdown(target: ${Date.now() + 1900}, expiredText: "Over", onExpired: event "expired")`,
  )
  expect(container.textContent).toBe('00:00:02')
  // 400 ms remain after this; `vi.waitFor` moves the clock over them.
  await vi.advanceTimersByTimeAsync(1500)
  await vi.waitFor(() => expect(container.textContent).toBe('Over'))
  await vi.waitFor(() => expect(events).toHaveLength(1))
  // The timer ends at the target, so more time must not bring a second event.
  await vi.advanceTimersByTimeAsync(2000)
  expect(events).toEqual([['expired', {}]])
})
