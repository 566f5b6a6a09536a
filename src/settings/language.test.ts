/*
 * Checks that of two overlapping choices the later one is stored, even when the earlier one
 * finishes last.
 */
import { expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import { navigator } from '@/app/routing/navigator'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { activeLanguage, changeLanguage, type LanguageCode } from '@/l10n/languages'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { chooseAppLanguage } from '@/settings/language'

// Only changeLanguage is replaced; activeLanguage stays the real one, which the code under test
// compares with.
vi.mock('@/l10n/languages', async (load) => ({ ...(await load<object>()), changeLanguage: vi.fn() }))

it('keeps the language that was chosen last, also when the texts of an earlier one come later', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const arabic = new Deferred()
  // Of overlapping changes the last one holds.
  vi.mocked(changeLanguage).mockImplementation(async (code) => {
    if (code === 'ar') return arabic.promise
    activeLanguage.value = code
  })
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  const choose = (code: LanguageCode) => {
    // The sheet has to be open before the pop answers it, and the promise is returned unawaited so
    // that a second choice can overlap.
    const choosing = chooseAppLanguage()
    navigator().pop(code)
    return choosing
  }
  const first = choose('ar')
  await choose('de')
  // The first choice goes on only now, finds German active and returns without storing anything.
  arabic.complete()
  await first
  expect(userPreferences().readCachedTyped('selectedLocale', 'text')).toBe('de')
})
