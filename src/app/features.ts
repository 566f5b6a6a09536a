import { service } from '@/app/environment'
import { type JobKind, jobKinds } from '@/app/jobKind'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import type { PageId } from '@/app/routing/pageId'
import type { PageBuilder } from '@/app/routing/pages'
import type { ConfigValues } from '@/app/storage/remoteConfig'
import type { StorageRoot } from '@/app/storage/storageRoot'

/** Features that own projects; each project's "config.json" names one of them. */
const featureKinds = [
  'edit',
  'videoEdit',
  'faceMotion',
  'imageMotion',
  'customMotion',
  'danceMotion',
  'aiVideoFilter',
  'aiFilters',
  'aiChatEdit',
  'avatar',
  'faceSwap',
  'logoMaker',
  'parallax',
  'stylmo',
  'textToImage',
  'textToVideo',
  'collage',
] as const
export type FeatureKind = (typeof featureKinds)[number]

/** What a notice about a finished job of a feature opens. */
export type NotificationType = 'editor' | 'aiCreate' | 'avatarCreate'

/** When credits are taken: with the first result, when it is saved, or when it is confirmed. */
export type ChargeMoment = 'onApply' | 'onSave' | 'onConfirm'
export interface CreditPrice {
  price: number
  moment: ChargeMoment
}

type TextGetter = () => string
type Of<K extends string, V> = { readonly [key in K]?: V }

/** What a feature module adds to the app. Lists are joined, of maps the later entry wins. */
export interface ModuleContributions {
  jobKinds?: readonly JobKind[]
  jobTitles?: Of<JobKind, TextGetter>
  features?: readonly FeatureKind[]
  featureTitles?: Of<FeatureKind, TextGetter>
  featureOfJob?: Of<JobKind, FeatureKind>
  notificationTypes?: Of<FeatureKind, NotificationType>
  /** Reopens a project: given its folder. */
  projectOpeners?: Of<FeatureKind, (folder: string) => Promise<void>>
  /** The backend's route for pictures, and the one for videos where it differs. */
  imageEndpoints?: Of<JobKind, string>
  videoEndpoints?: Of<JobKind, string>
  projectNames?: Of<FeatureKind, string>
  /** Names that older projects carry. */
  featureByProjectName?: Readonly<Record<string, FeatureKind>>
  /** Features that the projects list shows apart from the others. */
  setApart?: readonly FeatureKind[]
  /** Ways into a feature that are no page of their own. */
  entrances?: Of<EntranceName, () => unknown>
}

/** What can be started from outside its feature without being a page: one-photo tools, cameras, hubs. */
export type EntranceName =
  'autoEnhance' | 'restoreOld' | 'autoBackground' | 'motionHome' | 'vintageCamera' | 'walkthrough' | 'interstitialAd'

export interface FeatureModule {
  key: string
  contributions?: ModuleContributions
  pages?: { readonly [id in PageId]?: PageBuilder }
  /** Pages of other modules that are steps of this module's own flow. */
  claimedPages?: readonly PageId[]
  remoteConfigDefaults?: ConfigValues
  storageRoots?: readonly StorageRoot[]
  /** Answers whether the module has dealt with the link. */
  handleLaunchLink?(link: IncomingLink): Promise<boolean>
  /** Runs after a sign-in by a link from the web. */
  onWebSignInLink?(link: IncomingLink): Promise<void>
  /** Runs once, before the first page. */
  activate?(): Promise<void>
}

type Merged = { [part in keyof ModuleContributions]-?: NonNullable<ModuleContributions[part]> }

/** What all modules contribute, together. Filled at the start, read everywhere. */
export class AppRegistry {
  readonly contributions: Merged = {
    jobKinds: ['none', 'flow'],
    jobTitles: {},
    features: [],
    featureTitles: {},
    featureOfJob: {},
    notificationTypes: {},
    projectOpeners: {},
    imageEndpoints: { flow: '/flow/run' },
    videoEndpoints: {},
    projectNames: {},
    featureByProjectName: {},
    setApart: [],
    entrances: {},
  }
  /** The module whose pages are open; features read it to know which flow they serve. */
  activeFunnel: string | null = null
  readonly pageOwners = new Map<PageId, string>()
  readonly pageClaims = new Map<PageId, string>()
  creditPrices: { readonly [kind in JobKind]?: CreditPrice } = {}

  add(more: ModuleContributions): void {
    const all = this.contributions as Record<string, unknown>
    for (const [part, value] of Object.entries(more)) {
      const old = all[part]
      all[part] = Array.isArray(old)
        ? [...new Set([...old, ...(value as unknown[])])]
        : { ...(old as object), ...(value as object) }
    }
  }
}

export const appRegistry = service(() => new AppRegistry())

const isKind = (name: string): name is JobKind => (jobKinds as readonly string[]).includes(name)

/** The registered job kind of this name, else `none`. */
export function jobKindByName(name: string): JobKind {
  return isKind(name) && appRegistry().contributions.jobKinds.includes(name) ? name : 'none'
}

/** The feature that a project's configuration names, also by an older name. */
export function featureForConfigName(name: string | undefined): FeatureKind | null {
  if (!name) return null
  const { features, featureByProjectName } = appRegistry().contributions
  return features.find((feature) => feature === name) ?? featureByProjectName[name] ?? null
}

export const creditPriceOf = (kind: JobKind): number => appRegistry().creditPrices[kind]?.price ?? 0

/** The price as text; empty when the kind is free or unknown. */
export function creditPriceText(kind?: JobKind | null): string {
  const price = kind ? creditPriceOf(kind) : 0
  return price > 0 ? String(price) : ''
}
