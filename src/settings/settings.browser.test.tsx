/*
 * Runs settings, feedback and rating in a real browser against a fake platform. Each test starts
 * with a fresh environment, English texts, a signed-in user and a home page in the rendered
 * navigator. The tests then push pages, click as a person would, and check both what is visible
 * and what was stored or sent. The rating test moves stored times into the past instead of
 * waiting.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { authService } from '@/accounts/authService'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { wait } from '@/app/logging/waits'
import { navigator } from '@/app/routing/navigator'
import { runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { showTheme } from '@/gui_widgets/theme/showTheme'
import { changeLanguage } from '@/l10n/languages'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { askForRatingAtHome, maybeShowRatingDialog } from '@/settings/rating/rating'
import { SettingsPage } from '@/settings/SettingsPage'

/**
 * Replaced before each test and kept here so that a test can spy on the very cloud object the app
 * is using.
 */
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const button = (name: string | RegExp) => page.getByRole('button', { name })

beforeEach(async () => {
  platform = fakePlatform()
  // Every path counts as bundled, so a check like the one in loadFeaturedComment goes on to read
  // the file.
  platform.files.bundled = () => true
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  showTheme()
  await changeLanguage('en')
  navigator().replaceAll({ name: 'home', kind: 'page', content: <p>home</p> })
  await authService().ensureSignedIn()
  await render(<NavigatorView />)
})

it('changes the language of every text at once, and keeps it', async () => {
  void navigator().push({ name: '/page_settings', kind: 'page', content: <SettingsPage /> })
  // A function, because the text has to be read again after the language has changed.
  const shown = () => document.querySelector('[data-route="/page_settings"]')!.textContent
  await button(/Language/).click()
  await button('Deutsch').click()
  await expect.element(button(/Sprache.*Deutsch/)).toBeVisible()
  expect(shown()).not.toMatch(/Settings|Appearance|Invite|Rate Us|Terms/)
  expect(userPreferences().readCachedTyped('selectedLocale', 'text')).toBe('de')
})

it('keeps feedback that did not arrive', async () => {
  void navigator().push({ name: '/page_settings', kind: 'page', content: <SettingsPage /> })
  await button('Give Feedback').click()
  await page.getByLabelText('Your message').fill('Lovely')
  // Only the first call is rejected. The spy passes the second on to the fake, so the same form
  // can succeed without being filled in again.
  const add = vi.spyOn(platform.cloud.documents, 'add').mockRejectedValueOnce(new Error('offline'))
  await button('Send').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(page.getByLabelText('Your message')).toHaveValue('Lovely')
  await button('Send').click()
  await expect.element(page.getByText('Feedback received!')).toBeVisible()
  expect(add).toHaveBeenLastCalledWith('feedback', expect.objectContaining({ message: 'Lovely' }))
})

it('asks for a rating at home only, again a day after a no, and a month after a yes', async () => {
  // An hour is 3,600,000 ms, so hoursAgo(24) lies 86,400,000 ms back.
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000)
  const stars = page.getByRole('button', { name: '2 stars' })
  await runtimeStore().writeStored('saveCount', 3)
  // Each limit is tried just short of its end. First 23.9 of 24 hours have passed since the last
  // question; then that wait is over, but only 717.6 of 720 hours have passed since the last yes.
  // Both calls must resolve without a dialog.
  await runtimeStore().writeStored('lastRatedTime', hoursAgo(23.9))
  await maybeShowRatingDialog()
  await runtimeStore().writeStored('lastRatedTime', hoursAgo(24))
  await userPreferences().writeStored('lastStoreRatedTime', hoursAgo(29.9 * 24))
  await maybeShowRatingDialog()
  expect(stars.query()).toBeNull()

  // Now both waits are over, so only the editor page on top of home can hold the question back.
  await userPreferences().writeStored('lastStoreRatedTime', hoursAgo(30 * 24))
  const add = vi.spyOn(platform.cloud.documents, 'add')
  void navigator().push({ name: 'editor', kind: 'page', content: <p>a picture</p> })
  // Not awaited yet: it ends only after the question has been answered, and that needs the pop and
  // the click below.
  const done = askForRatingAtHome()
  // Gives a dialog that ignores the editor page time to appear before its absence is checked.
  await wait(1200)
  expect(stars.query()).toBeNull()
  navigator().pop()
  await stars.click()
  await done
  expect(add).toHaveBeenCalledWith('feedback', expect.objectContaining({ message: '2 of 5 stars' }))
  // Two stars count as a yes too, so the time that was 30 days old must have been replaced by a
  // recent one.
  expect(userPreferences().readCachedTyped('lastStoreRatedTime', 'time')! > hoursAgo(1)).toBe(true)
})
