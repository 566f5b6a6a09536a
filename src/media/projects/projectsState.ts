import { appRegistry, type FeatureKind, featureForConfigName } from '@/app/features'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { textNamed } from '@/l10n/useTexts'
import type { ProjectListEntry } from '@/media/projects/projectList'
import { ownCoverOf } from '@/projects/projectFolder'

/** How a project is looked at: which feature it belongs to, and whether opening it is what the person came for. */
export interface ProjectRules {
  featureKind: FeatureKind
  resolveKindPerEntry?: boolean
  /** The screen hands a project to its caller. */
  hasUse?: boolean
}

export interface ProjectsState {
  /** Everything that the last scan found; null before the first one. */
  entries: readonly ProjectListEntry[] | null
  /** The image type that is shown; null shows all. */
  filter: string | null
  /** The chosen entry, by its folder. */
  selected: string | null
  /** The version of the chosen project that is looked at. */
  version: { path: string; leaving: boolean } | null
  /** The entry whose versions or picture stand below the grid, and whether they are on their way out. */
  area: { folder: string; open: boolean } | null
}

export const startState = (filter: string | null = null): ProjectsState => ({
  entries: null,
  filter,
  selected: null,
  version: null,
  area: null,
})

const nothingChosen = { selected: null, version: null, area: null }

export type ProjectsAction =
  | { type: 'scanned'; entries: readonly ProjectListEntry[]; initialPath?: string }
  | { type: 'filter'; filter: string | null }
  | { type: 'tap'; entry: ProjectListEntry; rules: ProjectRules }
  | { type: 'tapVersion'; path: string }
  | { type: 'versionLeft' }
  | { type: 'areaClosed' }
  | { type: 'removed' }

export function projectsReducer(state: ProjectsState, action: ProjectsAction): ProjectsState {
  switch (action.type) {
    case 'scanned':
      return scanned(state, action.entries, action.initialPath)
    case 'filter':
      return { ...state, ...nothingChosen, filter: action.filter ?? onlyType(state.entries ?? []) }
    case 'tap':
      return tapped(state, action.entry, action.rules)
    case 'tapVersion': {
      const chosen = state.version?.path === action.path && !state.version.leaving
      return { ...state, version: { path: action.path, leaving: chosen } }
    }
    case 'versionLeft':
      return state.version?.leaving ? { ...state, version: null } : state
    case 'areaClosed':
      return state.area?.open ? state : { ...state, area: null }
    case 'removed':
      return { ...state, ...nothingChosen }
  }
}

/** The image type of all entries, when there is only one. */
function onlyType(entries: readonly ProjectListEntry[]): string | null {
  const types = new Set(entries.map(({ imageType }) => imageType))
  return types.size === 1 ? [...types][0]! : null
}

function scanned(state: ProjectsState, entries: readonly ProjectListEntry[], initialPath?: string): ProjectsState {
  const first = state.entries === null
  const next = { ...state, entries, filter: state.filter ?? onlyType(entries) }
  if (first) {
    const initial = initialPath && entries.find(({ media }) => media.includes(initialPath))
    if (!initial) return next
    const { folder } = initial
    return { ...next, selected: folder, version: { path: initialPath, leaving: false }, area: { folder, open: true } }
  }
  // What somebody looks at stays, unless it is gone.
  const there = (folder?: string) => entries.find((entry) => entry.folder === folder)
  const selected = there(state.selected ?? undefined)
  return {
    ...next,
    selected: selected?.folder ?? null,
    version: state.version && selected?.media.includes(state.version.path) ? state.version : null,
    area: there(state.area?.folder) ? state.area : null,
  }
}

function tapped(state: ProjectsState, entry: ProjectListEntry, rules: ProjectRules): ProjectsState {
  const { folder } = entry
  const opens = !entry.isProject || hasVersions(entry, rules)
  if (state.selected === folder)
    return { ...state, ...nothingChosen, area: opens ? { folder, open: false } : state.area }
  const only = entry.isProject && opens && entry.media.length === 1 && !rules.hasUse ? entry.media[0]! : null
  return {
    ...state,
    selected: folder,
    version: only === null ? null : { path: only, leaving: false },
    area: opens ? { folder, open: true } : state.area && { ...state.area, open: false },
  }
}

export const kindOfEntry = (
  entry: ProjectListEntry | undefined,
  { featureKind, resolveKindPerEntry }: ProjectRules,
): FeatureKind => (resolveKindPerEntry && featureForConfigName(entry?.feature)) || featureKind

/** The file that stands for an entry. */
export const coverOf = (entry: ProjectListEntry): string =>
  entry.isProject ? (entry.preview ?? entry.media[0]!) : entry.folder

/** Whether it has drawn how it was left. That is no picture to be saved. */
const drawsItself = ({ folder, preview }: ProjectListEntry): boolean => preview === ownCoverOf(folder)

/** What a tile shows. Where projects of all features stand together, their photos are alike and their results are not. */
export const tilePictureOf = (entry: ProjectListEntry, rules: ProjectRules): string =>
  rules.resolveKindPerEntry && entry.isProject && kindOfEntry(entry, rules) !== 'videoEdit' && !drawsItself(entry)
    ? entry.media[0]!
    : coverOf(entry)

/** What lies below a tile: the name that a person gave, or among projects of all features that of its own. */
export function tileTitleOf(entry: ProjectListEntry, rules: ProjectRules, showNames: boolean): string | null {
  if (showNames && entry.name) return entry.name
  const name = rules.resolveKindPerEntry && appRegistry().projects.get(kindOfEntry(entry, rules))?.name
  return name ? textNamed(name) : null
}

/** Whether a project has more to look at than its cover. */
export function hasVersions(entry: ProjectListEntry, rules: ProjectRules): boolean {
  if (!entry.isProject || kindOfEntry(entry, rules) === 'videoEdit') return false
  return entry.media.length > 1 || (entry.media.length === 1 && entry.preview !== entry.media[0])
}

export const isVideo = (path: string): boolean => mediaKindOf(path) === 'video'

const mainMediaOf = (entry: ProjectListEntry): string =>
  (entry.isProject && entry.media.find(isVideo)) || coverOf(entry)

export interface Selection {
  entry: ProjectListEntry | undefined
  kind: FeatureKind
  /** The version that is looked at. */
  version: string | null
  /** What the selection shows; null without one. */
  media: string | null
  /** What can be saved and shared: for a video edit its finished video. */
  exportable: string | null
}

export function selectionOf({ entries, selected, version }: ProjectsState, rules: ProjectRules): Selection {
  const entry = entries?.find(({ folder }) => folder === selected)
  const kind = kindOfEntry(entry, rules)
  const chosen = version && !version.leaving ? version.path : null
  const media = chosen ?? (entry ? mainMediaOf(entry) : null)
  const finished = chosen && isVideo(chosen) ? chosen : (entry?.processedVideo ?? null)
  const isDraft = kind === 'videoEdit' || (entry !== undefined && media === entry.preview && drawsItself(entry))
  return { entry, kind, version: chosen, media, exportable: isDraft ? finished : media }
}

/** Kinds whose results no editor opens. */
export const isEditable = (kind: FeatureKind): boolean => !appRegistry().projects.get(kind)?.setApart

export const shownEntries = ({ entries, filter }: ProjectsState): readonly ProjectListEntry[] =>
  (entries ?? []).filter((entry) => filter === null || entry.imageType === filter)

/** The image types that can be chosen between, in their order; none when all entries have the same one. */
export function imageTypesOf(entries: readonly ProjectListEntry[]): string[] {
  const types = new Set(entries.map(({ imageType }) => imageType))
  return types.size < 2 ? [] : ['face1', 'face2', 'none'].filter((type) => types.has(type))
}

/** The name below a project's picture: the day of its making, read from its folder. */
export function dateLabelOf(folder: string): string {
  const name = folder.split('/').findLast(Boolean) ?? ''
  const date = /^\d+$/.test(name) ? new Date(Number(name)) : null
  return date && !Number.isNaN(date.getTime()) ? `${date.getMonth() + 1}/${date.getDate()}` : name
}
