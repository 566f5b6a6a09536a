import { platform } from '@/app/environment'
import { type FeatureKind, featureForConfigName } from '@/app/features'
import { type MediaKind, mediaKindOf } from '@/app/storage/mediaKind'
import { nameOf } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'
import { ownCoverOf, procFolderOf, readProjectConfig, sourceOf, withTrailingSlash } from '@/projects/projectFolder'

/** One row of a list of earlier work: a project, or a file that stands alone. */
export interface ProjectListEntry {
  /** The project's folder with its slash, or the file's path: what tells rows apart. */
  folder: string
  /** When its newest medium was made. */
  modifiedMs: number
  isProject: boolean
  /** A project's results, newest first, or its source alone. */
  media: string[]
  /** The file that stands for the row. */
  preview?: string
  /** The other photo of a project with two. */
  secondSource?: string
  feature?: string
  templateApply: boolean
  status?: string
  imageType: string
  /** The finished video of a video edit. */
  processedVideo?: string
  name?: string
}

export interface ProjectSource {
  /** The project folders to show. Without it those in `rootFolder`, with the files that lie there. */
  listProjects?: () => Promise<string[]>
  rootFolder?: string
  featureKind: FeatureKind
  /** Whether each project belongs to the feature that its configuration names. */
  resolveKindPerEntry?: boolean
}

/** The rows of a list of earlier work, newest first. */
export async function scanProjects(source: ProjectSource): Promise<ProjectListEntry[]> {
  const rows = source.listProjects
    ? await Promise.all((await source.listProjects()).map((folder) => readProject(withTrailingSlash(folder), source)))
    : rowsOfFolder(source.rootFolder ?? '')
  return rows.filter((row) => row !== null).sort((a, b) => b.modifiedMs - a.modifiedMs)
}

const filesOf = (folder: string): Entry[] =>
  platform()
    .files.list(folder)
    .filter((entry) => !entry.folder)

const isOf =
  (...kinds: MediaKind[]) =>
  (entry: Entry) =>
    kinds.includes(mediaKindOf(entry.path))
const startsWith = (start: string) => (entry: Entry) => nameOf(entry.path).startsWith(start)
const newestFirst = (entries: Entry[]): Entry[] => entries.toSorted((a, b) => b.modifiedMs - a.modifiedMs)

const plainRow = { media: [], templateApply: false, imageType: 'none' }

function rowsOfFolder(folder: string): (ProjectListEntry | null)[] {
  const files = filesOf(folder)
  const loose = files.filter(isOf('image', 'video')).map(({ path, modifiedMs }) => ({
    ...plainRow,
    folder: path,
    modifiedMs,
    isProject: false,
  }))
  const projects = platform()
    .files.list(folder)
    .filter((entry) => entry.folder)
    .map((entry): ProjectListEntry | null => {
      const results = newestFirst(filesOf(procFolderOf(entry.path)).filter(isOf('image', 'video')))
      if (!results.length) return null
      return {
        ...plainRow,
        folder: withTrailingSlash(entry.path),
        modifiedMs: results[0]!.modifiedMs,
        isProject: true,
        media: results.map(({ path }) => path),
        preview: sourceOf(entry.path) ?? undefined,
      }
    })
  return [...loose, ...projects]
}

/** A project's row; null when it holds nothing to show. A damaged configuration costs only what it says. */
async function readProject(folder: string, options: ProjectSource): Promise<ProjectListEntry | null> {
  const { feature, imagetype, templateApply, status, name } = (await readProjectConfig(folder)) ?? {}
  const text = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined)
  const kind = (options.resolveKindPerEntry && featureForConfigName(text(feature))) || options.featureKind

  const isFilm = kind === 'videoEdit'
  const isCollage = feature === 'collage'
  const files = filesOf(folder)
  const source = files.findLast(startsWith('source.')) ?? files.find(isOf('image', 'video'))
  const made = filesOf(procFolderOf(folder))
  const [pictures, videos] = [made.filter(isOf('image')), made.filter(isOf('video'))]
  // The pictures of a video edit are frames of it, not versions beside it.
  const all = isFilm ? (pictures.length ? pictures : videos) : [...pictures, ...videos]
  const results = newestFirst(isCollage ? all.filter(startsWith('collage_')) : all)
  const own = isFilm || isCollage ? pictures.find(({ path }) => path === ownCoverOf(folder)) : undefined
  const newest = results[0] ?? own ?? source ?? (isFilm ? firstClipOf(folder) : undefined)
  if (!newest) return null

  const row = {
    folder,
    // A film is as new as its last edit, which leaves its first frame as it was.
    modifiedMs: Math.max(newest.modifiedMs, ...(isFilm || own ? made.map(({ modifiedMs }) => modifiedMs) : [])),
    isProject: true,
    media: (results.length ? results : [newest]).map(({ path }) => path),
    feature: text(feature),
    templateApply: templateApply === true,
    status: text(status),
    imageType: text(imagetype) ?? 'none',
    name: text(name),
  }
  if (isFilm || own) return { ...row, preview: (own ?? newest).path, processedVideo: videos[0]?.path }
  if (!source) return row
  return { ...row, preview: source.path, secondSource: files.findLast(startsWith('source2.'))?.path }
}

/** Stands for a film whose first frame was not drawn yet. */
const firstClipOf = (folder: string): Entry | undefined =>
  platform()
    .files.list(`${procFolderOf(folder)}clips`, true)
    .find((entry) => !entry.folder && isOf('image', 'video')(entry))
