import { service } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import type { PageId } from '@/app/routing/pageId'
import type { PageBuilder, RouteArguments } from '@/app/routing/pages'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import type { StorageRoot } from '@/app/storage/storageRoot'
import { type Tool, type ToolbarGroup, type ToolMenu, toolbarGroups } from '@/app/tools'
import type { TextName } from '@/l10n/textSet'
import { textNamed } from '@/l10n/useTexts'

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

/** What a feature says of its projects. */
export interface ProjectKind {
  /** What lists call them. */
  readonly name?: TextName
  /** What older projects call the feature. */
  readonly oldNames?: readonly string[]
  /** Whether the projects list shows them apart from the others. */
  readonly setApart?: boolean
  /** Opens the project of this folder. */
  readonly open?: (folder: string) => Promise<void>
  /** Asked before the finished file of the project in this folder is saved or shared. */
  readonly mayHandOn?: (folder: string) => Promise<boolean>
}

/** What can be started from outside its feature without being a page: one-photo tools, cameras, hubs. */
export type EntranceName =
  'autoEnhance' | 'restoreOld' | 'autoBackground' | 'motionHome' | 'vintageCamera' | 'walkthrough' | 'interstitialAd'

/** What the page "page_editor_init" can be asked to edit. */
export type EditorTarget = 'photo' | 'clip' | 'collage'

/** A collage is asked for by naming its photos, also when they are still to be picked. */
export const editorTargetOf = (args: RouteArguments): EditorTarget =>
  'imagePathsIn' in args ? 'collage' : args.isVideo === true ? 'clip' : 'photo'

export interface FeatureModule {
  key: string
  /** What it brings itself. Its menus may also name tools that another module brings. */
  tools?: readonly Tool[]
  projects?: { readonly [feature in FeatureKind]?: ProjectKind }
  entrances?: { readonly [name in EntranceName]?: () => unknown }
  /** The editors that "page_editor_init" opens. */
  editors?: { readonly [target in EditorTarget]?: PageBuilder }
  /** The tool bars of those editors. */
  menus?: { readonly [target in EditorTarget]?: ToolMenu }
  pages?: { readonly [id in PageId]?: PageBuilder }
  storageRoots?: readonly StorageRoot[]
  /** Answers whether the module has dealt with the link. */
  handleLaunchLink?(link: IncomingLink): Promise<boolean>
  /** Runs after a sign-in by a link from the web. */
  onWebSignInLink?(link: IncomingLink): Promise<void>
  /** Runs once, before the first page. */
  activate?(): Promise<void>
}

/** What all modules bring, together. Filled at the start, read everywhere. */
export class AppRegistry {
  readonly tools = new Map<JobKind, Tool>()
  readonly projects = new Map<FeatureKind, ProjectKind>()
  readonly entrances = new Map<EntranceName, () => unknown>()
  readonly editors = new Map<EditorTarget, PageBuilder>()
  readonly menus = new Map<EditorTarget, ToolMenu>()
  /** The module that builds each page. */
  readonly pageOwners = new Map<PageId, string>()

  add({ tools = [], projects = {}, entrances = {}, editors = {}, menus = {} }: Partial<FeatureModule>): void {
    for (const tool of tools) {
      if (this.tools.has(tool.kind)) throw new TypeError(`Two modules bring the tool ${tool.kind}`)
      this.tools.set(tool.kind, tool)
    }
    enter(this.projects, projects)
    enter(this.entrances, entrances)
    enter(this.editors, editors)
    enter(this.menus, menus)
  }
}

function enter<K extends string, V>(map: Map<K, V>, more: { readonly [key in K]?: V }): void {
  for (const [key, value] of Object.entries(more) as [K, V][]) map.set(key, value)
}

export const appRegistry = service(() => new AppRegistry())

const isToolKind = (name: string): name is JobKind => appRegistry().tools.has(name as JobKind)

/** The kind of this name that a module brings, else `none`. */
export const jobKindByName = (name: string): JobKind => (isToolKind(name) ? name : 'none')

/** Whether a tool is switched on. */
export function isOffered(kind: JobKind): boolean {
  const key = appRegistry().tools.get(kind)?.featureFlagKey
  return key === undefined || remoteConfigBool(key)
}

/** The feature that a project's configuration names, also by an older name. */
export function featureForConfigName(name: string | undefined): FeatureKind | null {
  const known = featureKinds.find((feature) => feature === name)
  if (known || !name) return known ?? null
  return [...appRegistry().projects].find(([, { oldNames }]) => oldNames?.includes(name))?.[0] ?? null
}

const lookOf = (kind: JobKind | ToolbarGroup): { icon?: string; name?: TextName } | undefined =>
  kind in toolbarGroups ? toolbarGroups[kind as ToolbarGroup] : appRegistry().tools.get(kind as JobKind)

/** The icon of a tool or of a group of tools. */
export const toolMenuIconFor = (kind: JobKind | ToolbarGroup) => ({
  path: `assets/icons/${lookOf(kind)?.icon ?? kind}.svg`,
  package: 'gui_editor',
})

/** What a tool or a group of tools is called; empty for one without a name. */
export function toolNameFor(kind: JobKind | ToolbarGroup): string {
  const name = lookOf(kind)?.name
  return name ? textNamed(name) : ''
}
