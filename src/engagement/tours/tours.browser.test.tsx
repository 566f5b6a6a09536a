/*
 * Runs tours in a real browser on a fake platform, with the navigator drawing the pages and
 * highlights. The tests cover a full run, a tour cut short by a new page and one replaced by
 * another. Each begins with a new environment and a home page that holds two anchors.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { rawFlags } from '@/app/storage/timedPrefsCache'
import { isTourRunning, startTour } from '@/engagement/tours/tours'
import type { Engine } from '@/engine/engine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  // The padding puts both anchors far below the visible part, so the first test can tell that the
  // highlight scrolled to its element.
  const content = (
    <div style={{ height: '100vh', overflow: 'auto' }}>
      <div style={{ height: 1000, paddingTop: 2000 }}>
        <i id="first">first</i>
        <i id="second">second</i>
      </div>
    </div>
  )
  navigator().replaceAll({ name: 'home', kind: 'page', content })
})

it('points at one place after the other and passes over what is not there', async () => {
  const { getByRole } = await render(<NavigatorView />)
  const done: string[] = []
  const step = (id: string) => ({
    anchors: [{ id, text: `About ${id}` }],
    delayMs: 0,
    // Also runs for the step whose anchor is missing, which is why 'gone' turns up in the list
    // although no highlight showed for it.
    onStepComplete: () => void done.push(id),
  })
  const tour = startTour({ name: 'test', version: 2, steps: ['first', 'gone', 'second'].map(step) })
  await expect.element(getByRole('button', { name: 'About first' })).toBeVisible()
  expect([isTourRunning(), done]).toEqual([true, []])
  const isInSight = () => {
    const { top, bottom } = document.getElementById('first')!.getBoundingClientRect()
    return top > 0 && bottom < innerHeight
  }
  await expect.poll(isInSight).toBe(true)
  await getByRole('button', { name: 'About first' }).click()
  await expect.element(getByRole('button', { name: 'About second' })).toBeVisible()
  expect(done).toEqual(['first', 'gone'])
  // Closes the last highlight without a tap; the tour waits for that before it completes the step
  // and ends.
  await userEvent.keyboard('{Escape}')
  await tour
  expect([isTourRunning(), done.at(-1)]).toEqual([false, 'second'])
  // The key is made of the flow's name and version, so a version 3 of the same tour would count as
  // not yet seen.
  expect(rawFlags().readCachedTyped('showcase_test_v2', 'flag')).toBe(true)
})

it('ends when the person goes elsewhere before it has begun', async () => {
  await render(<NavigatorView />)
  const next = vi.fn()
  const steps = [{ anchors: [{ id: 'first', text: 'About first' }], delayMs: 100, onStepComplete: next }]
  const tour = startTour({ name: 'test', version: 3, steps })
  // Opens during the 100 ms delay. When the tour then reaches its anchor, home is covered by a
  // page, so the tour stops and the step's callback does not run.
  void navigator().push({ name: 'editor', kind: 'page', content: <p>editor</p> })
  await tour
  expect([isTourRunning(), next.mock.calls.length]).toEqual([false, 0])
})

it('gives way to another tour', async () => {
  await render(<NavigatorView />)
  const finished = vi.fn()
  // Without anchors a step is only its delay. The second tour starts within the 30 ms of the
  // first, which finds itself replaced when it wakes.
  const steps = [{ anchors: [], delayMs: 30 }]
  const tours = [
    startTour({ name: 'old', version: 1, steps, onFinish: () => finished('old') }),
    startTour({ name: 'new', version: 1, steps, onFinish: () => finished('new') }),
  ]
  // The replaced tour resolves too instead of rejecting; it merely skips onFinish.
  await Promise.all(tours)
  expect(finished.mock.calls).toEqual([['new']])
})
