/** The product's identity. Addresses and store ids are build settings. */
const env = import.meta.env ?? {}

export const flavour = {
  productKey: 'tavimo',
  productName: 'Tavimo',
  packageId: env.VITE_PACKAGE_ID ?? 'app.tavimo',
  storeAppId: env.VITE_STORE_APP_ID ?? '',
  /** The address of the store page; empty while the app is in no store. */
  storeListing: env.VITE_STORE_LISTING ?? '',
  /** Store page of the sibling collage app. */
  siblingStoreListing: env.VITE_SIBLING_STORE_LISTING ?? '',
  webSite: env.VITE_WEB_SITE ?? '',
  /** Whole addresses; an empty one shows no link. */
  socialProfiles: {
    instagram: env.VITE_INSTAGRAM ?? '',
    x: env.VITE_X ?? '',
    linkedin: env.VITE_LINKEDIN ?? '',
  },
  /** Host of the links in sign-in mails; empty means the app's own address. */
  signInHost: env.VITE_SIGN_IN_HOST ?? '',
  adUnits: {
    rewarded: env.VITE_AD_REWARDED ?? 'house-rewarded',
    interstitial: env.VITE_AD_INTERSTITIAL ?? 'house-interstitial',
  },
} as const
