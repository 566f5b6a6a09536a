/*
 * Checks which starts show the walkthrough. Each row names a run count, the path of a link, a
 * forced value and the expected answer. Together the rows fix the rank of the reasons: a sign-in
 * link, then the forced value, then the first run or an onboarding link with a feature.
 */
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { launchContext } from '@/app/routing/links/launchContext'
import { debugSettings, runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { shouldRunWalkthrough } from '@/startup/walkthrough'

const site = 'https://tavimo.test'

it.each([
  ['the first start', 1, '', undefined, true],
  ['a later start', 2, '', undefined, false],
  ['a later start by an onboarding link', 2, '/onboarding?feature=beauty', undefined, true],
  ['an onboarding link without a feature', 2, '/onboarding', undefined, false],
  ['a feature elsewhere', 2, '/more/onboarding?feature=beauty', undefined, false],
  ['a first start with a sign-in code, whatever is forced', 1, '/?code=abc', 'true', false],
  ['a first start by a mailed sign-in link', 1, '/?mode=signIn&oobCode=abc', undefined, false],
  ['a first start where it is switched off', 1, '', 'false', false],
  ['a later start where it is forced', 2, '', 'true', true],
  ['a word that is neither', 2, '', 'TRUE', false],
])('%s', async (_, run, path, override, expected) => {
  // A new device for each row, so that no stored override reaches the next one.
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  await runtimeStore().writeStored('runCount', run)
  // An undefined override leaves the setting unwritten. "TRUE" is written but matches neither
  // word, so run 2 without a link decides: false.
  if (override) await debugSettings().writeStored('walkthroughOverride', override)
  if (path) launchContext().setIncomingLink('direct', site + path)
  expect(shouldRunWalkthrough()).toBe(expected)
})
