import { service } from '@/app/environment'
import { launchExternalUrl } from '@/app/externalLinks'
import type { FeatureKind } from '@/app/features'
import { flavour } from '@/app/flavour'
import { pushPage } from '@/app/routing/pages'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { type Value, ValueNotifier } from '@/platform/notifier'

/** What the bars show and start, but services above the kit own. Each service puts its own in place at the start. */
export interface BarServices {
  /** The live balance; null while none is known. */
  creditBalance: Value<number | null>
  /** The balance, read once. */
  readCreditBalance(): Promise<number>
  signIn(): void
  openAccount(): void
  openMoreApps(): void
  toggleLogging(): void
  /** Each tells the person how it went, and answers whether it worked. */
  saveMedia(feature: FeatureKind, path: string): Promise<boolean>
  shareMedia(feature: FeatureKind, path: string): Promise<boolean>
  /** Asks first; a reported result is deleted. */
  reportMedia(path: string, onReported?: () => void): Promise<void>
}

export const barServices = service(
  (): BarServices => ({
    creditBalance: new ValueNotifier(null),
    readCreditBalance: async () => 0,
    signIn: () => void pushPage('page_login'),
    openAccount: () => void pushPage('page_profile'),
    openMoreApps: () => launchExternalUrl(flavour.webSite),
    toggleLogging: () => {},
    saveMedia: async () => false,
    shareMedia: async () => false,
    reportMedia: async () => {},
  }),
)

/** A feature that the wide bar leads to directly. */
export interface FeatureShortcut {
  kind: FeatureKind
  label: string
  icon: SvgAssetRef
  /** Fills the button; plain without one. */
  background?: SvgAssetRef
  open: () => void
}

/** Empty until home has entered its features. */
export const featureShortcuts = service(() => new ValueNotifier<readonly FeatureShortcut[]>([]))
