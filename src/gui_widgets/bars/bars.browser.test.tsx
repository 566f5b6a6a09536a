/*
 * Renders the bars and page frames in a real browser and checks what people can see, press and
 * hear from them. A fresh environment on a fake platform is set up before each test, and logged
 * events gather in a shared list that is emptied at the same time. Tests that need their own
 * services write them into the shared bar services before rendering. Scrolling, state and
 * handed-on files settle later than the action that starts them, so those checks wait or poll.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import type { Engine } from '@/engine/engine'
import { barServices } from '@/gui_widgets/bars/barServices'
import { ResultAppBar } from '@/gui_widgets/bars/ResultAppBar'
import type { ResultMedia, StepHistory } from '@/gui_widgets/bars/resultActions'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { registerIconLabels } from '@/gui_widgets/images/kitIconLabels'
import { showTheme } from '@/gui_widgets/theme/showTheme'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { Notifier, ValueNotifier } from '@/platform/notifier'

let events: string[]
beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  showTheme()
  registerIconLabels()
  events = []
  analytics().slotListener = (slot) => events.push(slot.replace('event:', ''))
})

it('hides the bar on the way down, not for a carousel, and shows it on the way up', async () => {
  const barRequest = new ValueNotifier<boolean | null>(null)
  await render(
    <div style={{ height: 600, display: 'flex' }}>
      <TopLevelPageScaffold title="Browse" barRequest={barRequest}>
        <div data-testid="carousel" style={{ overflowX: 'auto' }}>
          <div style={{ width: 2000, height: 200 }} />
        </div>
        <div style={{ height: 3000, flex: 'none' }}>end</div>
      </TopLevelPageScaffold>
    </div>,
  )
  const bar = page.getByText('Browse').element().closest('[class*=bar]')!
  const carousel = page.getByTestId('carousel').element()
  const scroller = carousel.parentElement!
  // Listening has to begin before the scroll, or its event could be missed and the wait would
  // never end.
  const scrolled = new Promise((resolve) => carousel.addEventListener('scroll', resolve))
  carousel.scrollLeft = 500
  await scrolled
  // A sideways scroll leaves `scrollTop` at 0, which is under the slack of 6, so the bar ignores
  // it.
  expect(bar).not.toHaveAttribute('inert')
  scroller.scrollTop = 400
  await expect.poll(() => bar.hasAttribute('inert')).toBe(true)
  // 300 is less than the last top of 400, so this counts as the way up although the page is far
  // from its start.
  scroller.scrollTop = 300
  await expect.poll(() => bar.hasAttribute('inert')).toBe(false)
  barRequest.value = false
  await expect.poll(() => bar.hasAttribute('inert')).toBe(true)
  // The scaffold puts null back once it has acted on the request.
  expect(barRequest.value).toBeNull()
})

const history = (back: boolean): StepHistory => ({
  canStepBack: () => back,
  canStepForward: () => false,
  stepBack: vi.fn(),
  stepForward: vi.fn(),
  changes: new Notifier(),
})

it('steps back in the first history that can, and follows their changes', async () => {
  const histories = [history(false), history(true), history(true)]
  await render(<ResultAppBar histories={histories} />)
  await expect.element(page.getByRole('button', { name: 'Redo' })).toBeDisabled()
  await page.getByRole('button', { name: 'Undo' }).click()
  expect(histories.map((one) => vi.mocked(one.stepBack).mock.calls.length)).toEqual([0, 1, 0])
  expect(events).toEqual(['appbar_prev_tap'])
  // New answers alone redraw nothing: the buttons ask again when a history tells of a change. The
  // one that tells here is not the one that stepped, so every history must be listened to, not
  // just the first usable one.
  for (const one of histories) one.canStepBack = () => false
  ;(histories[2]!.changes as Notifier).notify()
  await expect.element(page.getByRole('button', { name: 'Undo' })).toBeDisabled()
})

it('hands on what is prepared, and nothing when there is nothing', async () => {
  const shareMedia = vi.fn(async () => true)
  Object.assign(barServices(), { shareMedia })
  const media = (prepared: string | null): ResultMedia => ({
    feature: 'edit',
    path: 'old.png',
    // A `prepare` goes before `path`, so `old.png` is never shared, not even when null comes back.
    prepare: async () => prepared,
  })
  const { rerender } = await render(<ResultAppBar media={media(null)} />)
  await page.getByRole('button', { name: 'Share' }).click()
  await rerender(<ResultAppBar media={media('new.png')} />)
  await page.getByRole('button', { name: 'Share' }).click()
  await expect.poll(() => shareMedia.mock.calls).toEqual([['edit', 'new.png']])
  // The tap is logged before the file is prepared, hence two events but one share.
  expect(events).toEqual(['appbar_share_tap', 'appbar_share_tap'])
  // `canAct` overrules both the path and `prepare`.
  await rerender(<ResultAppBar media={{ ...media('new.png'), canAct: () => false }} />)
  await expect.element(page.getByRole('button', { name: 'Share' })).toBeDisabled()
})

it('shows the balance, and 0 rather than an endless ring when it cannot be read', async () => {
  const creditBalance = new ValueNotifier<number | null>(null)
  Object.assign(barServices(), { creditBalance, readCreditBalance: () => Promise.reject(new Error('offline')) })
  await render(
    <TopLevelPageScaffold showCredits menu>
      page
    </TopLevelPageScaffold>,
  )
  await expect.element(page.getByRole('img', { name: 'Balance: 0 credits' })).toBeVisible()
  creditBalance.value = 42
  await expect.element(page.getByRole('img', { name: 'Balance: 42 credits' })).toBeVisible()
  await userEvent.tab()
  await expect.element(page.getByRole('button', { name: 'Menu' })).toHaveFocus()
})
