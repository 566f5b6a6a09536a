import { platform, service } from '@/app/environment'
import { type FeatureKind, featureForConfigName } from '@/app/features'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { type MediaKind, mediaKindOf, pathExtension } from '@/app/storage/mediaKind'
import { projectStore } from '@/app/storage/timedPrefsCache'
import type { DataValue } from '@/platform/cloud/documents'
import { nameOf, trimPath } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { Notifier, type Value } from '@/platform/notifier'

export const projectsFolder = 'projects/'
const selectedKey = 'selectedProjectPath'

/** The camera keeps its captures beside the projects: no project may take their folder. */
export const galleryName = 'gallery'

/** What "config.json" of a project holds. Features add keys of their own. */
export interface ProjectConfig {
  /** The feature that made the project, by its configuration name. */
  feature?: string
  /** Faces of the input: one, two photos, or none. */
  imagetype?: 'face1' | 'face2' | 'none'
  name?: string
  status?: string
  templateApply?: boolean
  [key: string]: DataValue | undefined
}

export const withTrailingSlash = (path: string): string => (path.endsWith('/') ? path : `${path}/`)

/** Where the results of a project lie. */
export const procFolderOf = (project: string): string => `${withTrailingSlash(project)}proc/`

/** The names under which a project keeps what it was made from. */
export const sourcePhotoPath = (project: string): string => `${project}source.png`
export const secondPhotoPath = (project: string): string => `${project}source2.png`
export const sourceVideoPath = (project: string): string => `${project}source.mp4`

/** What a project was made from, whatever its format. */
export const sourceOf = (project: string): string | null =>
  platform()
    .files.list(project)
    .find((entry) => !entry.folder && nameOf(entry.path).startsWith('source.'))?.path ?? null

/** The project that a file lies in; null for a file outside of all projects. */
export function projectOf(path: string | null | undefined): string | null {
  const name = path && /^\/?projects\/([^/]+)\//.exec(path)?.[1]
  return name && name !== galleryName ? `${projectsFolder}${name}/` : null
}

/** The project that a page was asked to open. A link may name any folder: only a project's counts. */
export const projectNamed = (folder: unknown): string | undefined =>
  typeof folder === 'string' ? (projectOf(withTrailingSlash(folder)) ?? undefined) : undefined

/** The photo that a result was made from. */
export function photoOfResult(result: string | null): string | null {
  const project = projectOf(result)
  return project && sourceOf(project)
}

/**
 * Makes a new project: its folder "projects/<time>/" with the configuration, and what `fill` puts into it. Nothing is left
 * of one that could not be filled.
 */
export async function createProject(config: ProjectConfig, fill?: (folder: string) => Promise<void>): Promise<string> {
  const { files } = platform()
  let folder: string
  do folder = `${projectsFolder}${nextTimeMs()}/`
  while (files.has(folder))
  try {
    await writeProjectConfig(folder, config)
    await files.makeFolder(procFolderOf(folder))
    await fill?.(folder)
    return folder
  } catch (error) {
    await files.remove(folder)
    throw error
  }
}

const configPath = (project: string): string => `${withTrailingSlash(project)}config.json`

export const writeProjectConfig = (project: string, config: ProjectConfig): Promise<void> =>
  platform().files.write(configPath(project), JSON.stringify(config))

/** What a film or a collage draws of itself for its tile, whenever it changes. */
export const ownCoverOf = (project: string): string => `${procFolderOf(project)}0.png`

/** The configuration of a project; null when there is none or it cannot be read. */
export async function readProjectConfig(project: string): Promise<ProjectConfig | null> {
  const path = configPath(project)
  const { files } = platform()
  if (!files.has(path)) return null
  try {
    const config: unknown = JSON.parse(new TextDecoder().decode(await files.read(path)))
    return isJsonObject(config) ? (config as ProjectConfig) : null
  } catch (error) {
    logWarning(`ProjectManager: cannot read ${path}`, error)
    return null
  }
}

const numberOf = (folder: string): number => {
  const name = nameOf(trimPath(folder))
  return /^\d+$/.test(name) ? Number(name) : 0
}

/** Every project with a configuration, newest first. */
export function listConfiguredProjects(): string[] {
  const { files } = platform()
  return files
    .list(projectsFolder)
    .filter((entry) => entry.folder && files.has(configPath(entry.path)))
    .map((entry) => withTrailingSlash(entry.path))
    .sort((a, b) => numberOf(b) - numberOf(a))
}

export async function listProjectsByFeature(
  kinds: ReadonlySet<FeatureKind>,
  { withoutTemplates = false } = {},
): Promise<string[]> {
  const projects = listConfiguredProjects()
  const configs = await Promise.all(projects.map(readProjectConfig))
  return projects.filter((_project, index) => {
    const config = configs[index]
    // Nobody knows any more what a damaged one was, but its pictures must stay within reach.
    if (!config?.feature) return kinds.has('edit')
    const kind = featureForConfigName(config.feature)
    return kind && kinds.has(kind) && !(withoutTemplates && config.templateApply === true)
  })
}

export async function readProjectImageType(project: string): Promise<string> {
  const type = (await readProjectConfig(project))?.imagetype
  return typeof type === 'string' ? type : 'none'
}

/** The project that a feature opened or made last; result pages and notices read it. */
export const readSelectedProject = (): string | undefined => projectStore().readCachedTyped(selectedKey, 'text')
export const watchSelectedProject = (): Value<string> => projectStore().watch(selectedKey, 'text', '')
export const setSelectedProject = (project: string): Promise<void> =>
  projectStore().writeStored(selectedKey, withTrailingSlash(trimPath(project)))
export const clearSelectedProject = (): Promise<void> => projectStore().remove(selectedKey)

/** Tells where a renamed project lies now. */
export const projectMoves = service(() => new Notifier<{ from: string; to: string }>())

/** The project that each feature has open, by its folder. Features enter theirs here. */
export const openProjects = service(() => new Map<FeatureKind, string>())

function activeProjectIdForFeature(feature: FeatureKind): string | null {
  const folder = openProjects().get(feature)
  return folder === undefined ? null : nameOf(trimPath(folder))
}

/**
 * A free path for a copy of `source` in the project that the feature has open; null when it has none. `taken` are paths
 * that will be written before it.
 */
export function uniqueProjectMediaPath(
  feature: FeatureKind,
  source: string,
  taken: ReadonlySet<string> = new Set(),
): string | null {
  const id = activeProjectIdForFeature(feature)
  if (id === null) return null
  const [start, end] = [`${projectsFolder}${id}/${Date.now()}`, pathExtension(source)]
  let path = start + end
  for (let count = 1; taken.has(path) || platform().files.has(path); count++) path = `${start}_${count}${end}`
  return path
}

/** What a project's jobs have made, in the order of their numbers. */
export function projectResults(project: string, kinds: readonly MediaKind[] = ['image', 'video']): string[] {
  const numberIn = (path: string) => Number(/\d+/.exec(nameOf(path))?.[0] ?? 0)
  return platform()
    .files.list(procFolderOf(project))
    .filter((entry) => !entry.folder && kinds.includes(mediaKindOf(entry.path)))
    .map((entry) => entry.path)
    .sort((a, b) => numberIn(a) - numberIn(b))
}

/** The folder name that a typed name stands for; empty when nothing is left of it. */
export const folderNameFor = (typed: string): string => {
  const name = typed.trim().replace(/[\\/\0]/g, '_')
  return /^\.+$/.test(name) ? '_'.repeat(name.length) : name
}
