/*
 * Connects ads to the app under two independent switches of the configuration: rewarded videos to
 * the credits dialog and to waiting for jobs, interstitials to an entrance and to the steps before
 * an export. With both off, nothing is connected or loaded.
 */
import { appRegistry } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { rewardedVideo } from '@/engagement/NeedCreditsDialog'
import { exportSteps } from '@/media/pick/saveMedia'
import { interstitialAds, tryShowInterstitial } from '@/messaging/ads/interstitialAds'
import { canOfferVideo, earnCreditsByVideo, offerVideosWhileWaiting, rewardedAds } from '@/messaging/ads/rewardedAds'

/** Lets ads show where the configuration wants them. */
export function setUpAds(): void {
  if (remoteConfigBool('is_rewarded_ads')) {
    // Fills in the shared object instead of replacing it, so whoever already holds it gets these
    // functions too.
    Object.assign(rewardedVideo(), { isOffered: canOfferVideo, watch: earnCreditsByVideo })
    offerVideosWhileWaiting()
    void rewardedAds().load()
  }
  if (!remoteConfigBool('is_interstitial_ads')) return
  // What the person was doing goes on, whatever becomes of the ad.
  const tryShow = async () => {
    await tryShowInterstitial().catch((error) => logWarning('InterstitialAdHelper.tryShow failed', error))
  }
  appRegistry().add({ entrances: { interstitialAd: tryShow } })
  exportSteps().before.push(tryShow)
  void interstitialAds().load()
}
