import type { FeatureModule } from '@/app/features'
import type { ConfigValues } from '@/app/storage/remoteConfig'
import type { FirebaseSettings } from '@/platform/cloud/cloud'

/** The real cloud project, when the build names one; else the embedded backend serves. */
export function firebaseSettings(env: Record<string, string | undefined> = import.meta.env): FirebaseSettings | null {
  const settings = {
    apiKey: env.VITE_FIREBASE_API_KEY ?? '',
    appId: env.VITE_FIREBASE_APP_ID ?? '',
    messagingSenderId: env.VITE_FIREBASE_SENDER_ID ?? '',
    projectId: env.VITE_FIREBASE_PROJECT_ID ?? '',
    storageBucket: env.VITE_FIREBASE_STORAGE_BUCKET ?? '',
  }
  const given = Object.values(settings).filter(Boolean).length
  if (given === 0) return null
  if (given < Object.keys(settings).length)
    throw new Error('The cloud project is named in part: set all five VITE_FIREBASE_ settings, or none')
  return settings
}

/** The switch of a tool stands here only when it is off: `registerConfigDefaults`. */
export const appConfigDefaults: ConfigValues = {
  server_ip_0: '/',
  auth_facebook_enabled: true,
  max_face_limit: 4,
  appMaintenanceMode: false,
  is_variations: false,
  is_signin_active: true,
  signup_free_credits: 50,
  is_flask_inpaint: false,
  is_motion: false,
  is_captions: true,
  is_fps_increase: true,
  is_rewarded_ads: false,
  is_interstitial_ads: false,
  interstitial_ad_max_per_day: 3,
  interstitial_ad_cooldown_minutes: 3,
  rewarded_ad_max_per_day: 10000,
  onb_avatar_gift_credits: 300,
  onb_free_ai_photo: 3,
  /** The flow of the first start; without one, that of what brought the person here. */
  plc_onboarding: '',
}

/** The modules' pages are theirs; these belong to no module. */
export type AppPages = NonNullable<FeatureModule['pages']>
