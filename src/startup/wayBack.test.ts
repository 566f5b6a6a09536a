/*
 * Checks that going back first ends a running wait, and leaves a page only when nobody waits.
 */
import { beforeEach, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { wayBack } from '@/startup/wayBack'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

it('gives up what somebody waits for before it leaves a page, also at home', async () => {
  const { routes } = navigator()
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  const { depth, leave } = wayBack()
  const told: number[] = []
  depth.listen((steps) => told.push(steps))
  // The inner promise never settles, so nothing but giving up can end this wait.
  const waiting = runWithBusyIndicator(() => unlessGivenUp(() => new Promise(() => {}), 'Opening'), { showAfter: 0 })
  // Home alone has depth 0, and the wait adds 1.
  await expect.poll(() => told).toEqual([1])
  // No page was left, the wait ended with false, and home still stands.
  expect([await leave(), await waiting, routes.value.length]).toEqual([false, false, 1])
  expect(told).toEqual([1, 0])

  void navigator().push({ name: 'page', kind: 'page', content: null })
  // With nothing to wait for, the navigator takes the page away: two routes become one.
  expect([await leave(), routes.value.length, depth.value]).toEqual([true, 1, 0])
})
