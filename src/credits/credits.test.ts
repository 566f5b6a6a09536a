/*
 * Exercises prices, balance checks, spending and the followed credit document against a fake
 * platform. Each test starts with a new platform and environment, three priced tools and an
 * anonymous person. Balances are written straight into that person's server document, and the code
 * under test reads them back through the wallet. What arrives by a watch comes later, so those
 * tests listen first and then wait for the value.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { InsufficientCreditsError } from '@/app/errors'
import { appRegistry } from '@/app/features'
import { logBook } from '@/app/logging/log'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { runWithCreditCheck } from '@/credits/creditCheck'
import { perSecondCreditCost, priceListOf } from '@/credits/priceList'
import { applyCreditPrices, creditPriceFor, priceList, priceOf, priceTextOf } from '@/credits/prices'
import { balanceOf, creditDocument, creditTotal, spendCredits, watchCreditBalance } from '@/credits/wallet'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const uid = () => platform.cloud.auth.user.value!.uid
/**
 * Sources that are not named become 0. The free photos are not among them, so a test that needs
 * them names them.
 */
const setBalance = (fields: Record<string, number>) => {
  const none = { pro_gift: 0, pro_referral: 0, pro_consumable: 0, pro_subscription: 0, pro_adReward: 0 }
  platform.cloud.server.documents.patch(`userCredit/${uid()}`, { ...none, ...fields })
}

// The tools go in before anything asks for priceList, which takes its prices from the registry
// when it is built.
beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({
    tools: [
      { kind: 'enhance', price: 10 },
      { kind: 'layout', price: 10, charged: 'onSave' },
      { kind: 'avatar', price: 20 },
    ],
  })
  await platform.cloud.auth.signInAnonymously()
})

// Fractions are cut for each source and text counts as 0: 5 + 2 + 0 = 7. Debts stay negative, and
// no document gives null instead of 0.
it.each([
  [{ pro_gift: 5, pro_referral: 2.9, pro_adReward: '3' }, 7],
  [{ pro_gift: -4 }, -4],
  [{}, 0],
  [null, null],
])('reads the balance of %o as %s', (data, expected) => {
  expect(balanceOf(data && { id: 'me', data })).toBe(expected)
})

it('spends the sources in their order, once for a step, and never what is not there', async () => {
  setBalance({ pro_gift: 3, pro_consumable: 4, pro_adReward: 1 })
  // With logging off, spending writes no log and the read below would have nothing to check.
  await debugSettings().writeStored('loggingEnabled', true)
  await spendCredits('cut', 'step-1')
  await spendCredits('cut', 'step-1')
  // The first step took 5 of 8 credits and its repetition none, so 3 are left, too few for another
  // 5.
  await expect(spendCredits('cut', 'step-2')).rejects.toThrow(InsufficientCreditsError)
  expect(platform.cloud.server.documents.read(`userCredit/${uid()}`)).toMatchObject({
    pro_gift: 0,
    pro_consumable: 2,
    pro_adReward: 1,
  })
  const log = new TextDecoder().decode(await platform.files.read('debug/credit_log.txt'))
  // Drops the time before the first comma. The repeated step changed no source, so it adds no
  // line.
  expect(log.replaceAll(/^[^,]*,/gm, '')).toBe('cut,gift,-3\ncut,consumable,-2\n')
})

it('lets nothing run that the balance does not cover', async () => {
  const run = vi.fn(async () => 'done')
  setBalance({ pro_gift: 9 })
  await expect(runWithCreditCheck('enhance', run)).rejects.toThrow(InsufficientCreditsError)
  expect(run).not.toHaveBeenCalled()
  // Layout is charged on saving, so it runs although 9 credits do not cover its price of 10.
  expect(await runWithCreditCheck('layout', run)).toBe('done')
  setBalance({ pro_gift: 10 })
  expect(await runWithCreditCheck('enhance', run)).toBe('done')
  // A balance that cannot be read must fail, not pass for 0.
  platform.cloud.server.offline = true
  await expect(creditTotal()).rejects.toThrow()
})

it('knows the last balance of the same person at a start without a connection', async () => {
  setBalance({ pro_gift: 7 })
  watchCreditBalance().listen(() => {})
  await vi.waitFor(() => expect(watchCreditBalance().value).toBe(7))
  // From here on no watch answers, so the 7 below can only come from the stored copy.
  vi.spyOn(platform.cloud.documents, 'watch').mockReturnValue(() => {})
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  watchCreditBalance().listen(() => {})
  expect(watchCreditBalance().value).toBe(7)
  await platform.cloud.auth.signOut()
  await platform.cloud.auth.signInAnonymously()
  // The stored balance carries the uid of its owner and is not shown to the next person.
  expect(watchCreditBalance().value).toBeNull()
})

it('shows the balance of whoever is signed in', async () => {
  setBalance({ pro_gift: 7 })
  const seen: (number | null)[] = []
  const stop = watchCreditBalance().listen((balance) => seen.push(balance))
  // The listener also gets null while a document is on its way, so only the latest entry counts.
  await vi.waitFor(() => expect(seen.at(-1)).toBe(7))
  await platform.cloud.auth.createAccount('eva@example.com', 'Secret-123')
  await vi.waitFor(() => expect(seen.at(-1)).toBe(0))
  stop()
})

it('takes over the remote prices that can be used', () => {
  const errors = logBook.errors.value
  const text = JSON.stringify({
    features: { enhance: 12, layout: 12.5, nothing: 3 },
    aiEditPerSec: { 'gemini-omni': 2.5, other: 1 },
    aiCreate: { image2k: 15, image4k: 30 },
    aiChat: { videoPerSec: 0 },
    more: {},
    list: [],
  })
  applyCreditPrices(text)
  expect(priceOf({ kind: 'enhance' })).toBe(12)
  expect(creditPriceFor('layout')).toEqual({ price: 10, moment: 'onSave' })
  expect(priceList().value).toMatchObject({ image2k: 15, videoPerSec: 20, perSecond: { 'gemini-omni': 2.5 } })
  // Refused are layout, nothing, other, image4k, videoPerSec, more and list. A rate such as 2.5
  // may have a fraction, a feature's price may not.
  expect(logBook.errors.value - errors).toBe(7)
  applyCreditPrices('{')
  expect(priceOf({ kind: 'enhance' })).toBe(12)
})

it('lets a remote price reach every item that names none of its own', () => {
  applyCreditPrices('{"features":{"avatar":25}}')
  // An item's own credit goes before the price of its kind.
  expect([{}, { credit: 60 }].map((item) => priceOf({ kind: 'avatar', item }))).toEqual([25, 60])
})

it('names no price for what one of the free photos pays, and the price again once they are used up', async () => {
  // The document is followed only while someone listens; priceTextOf alone just reads the last
  // value.
  const stop = creditDocument().listen(() => {})
  const text = () => priceTextOf({ kind: 'avatar' }, true)
  setBalance({ freePhotos: 1 })
  await vi.waitFor(() => expect(text()).toBe(''))
  expect(priceTextOf({ kind: 'avatar' })).toBe('20')
  setBalance({ freePhotos: 0 })
  await vi.waitFor(() => expect(text()).toBe('20'))
  stop()
})

// Costs round up and are at least 1: 0.01 s at 20 is 0.2, so 1. An unknown model has rate 0 unless
// one is given: 3 s at 0.5 is 1.5, so 2.
it.each([
  ['gemini-omni', 4.2, undefined, 84],
  ['gemini-omni', 0.01, undefined, 1],
  ['unknown', 3, undefined, 1],
  ['unknown', 3, 0.5, 2],
])('prices %s for %s s at %s: %i', (model, seconds, perSecond, cost) => {
  expect(perSecondCreditCost(model, seconds, perSecond, priceListOf([]))).toBe(cost)
})
