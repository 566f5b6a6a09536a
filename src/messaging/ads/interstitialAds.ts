import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo } from '@/app/logging/log'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { AdSlot } from '@/messaging/ads/adSlot'

const usual = 3
/** A number below 0 is a mistake of the configuration. */
const setting = (key: string) => () => {
  const value = remoteConfigInt(key, usual)
  return value < 0 ? usual : value
}

export const interstitialAds = service(
  () => new AdSlot('interstitial', setting('interstitial_ad_max_per_day'), setting('interstitial_ad_cooldown_minutes')),
)

/** Shows an ad at a natural pause, when one may show. Answers whether it was seen. */
export async function tryShowInterstitial(): Promise<boolean> {
  const ads = interstitialAds()
  const refusal = ads.refusal()
  if (refusal) {
    logInfo(`InterstitialAd: ${refusal}`)
    void ads.load()
    return false
  }
  logAnalyticsEvent('ad_intst_show')
  const seen = await ads.show()
  if (seen) await ads.count()
  logAnalyticsEvent(seen ? 'ad_intst_done' : 'ad_intst_fail')
  return seen
}
