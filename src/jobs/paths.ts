import { platform } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { folderOf, nameOf, trimPath } from '@/platform/filePaths'

/** The lower-case extension of the last part of a path, with its dot. A name that begins or ends with its only dot has none. */
function fileExtensionOf(path: string): string {
  const name = nameOf(path)
  const dot = name.lastIndexOf('.')
  return dot > 0 && dot < name.length - 1 ? name.slice(dot).toLowerCase() : ''
}

/** The output path with the extension of the file that was really made. */
export function outputPathForUrl(outputPath: string, url: string): string {
  const path = URL.canParse(url, 'http://host') ? new URL(url, 'http://host').pathname : url.split('?')[0]!
  const extension = fileExtensionOf(path)
  const own = fileExtensionOf(outputPath)
  if (!extension || extension === own) return outputPath
  return (own ? outputPath.slice(0, -own.length) : outputPath) + extension
}

/** Whether two paths mean the same result: only the backend decides what kind of file it makes. */
export function isSameResult(one: string, other: string): boolean {
  const stemOf = (path: string) => trimPath(path).slice(0, trimPath(path).length - fileExtensionOf(path).length)
  return stemOf(one) === stemOf(other)
}

/** The file at a place that was planned before its real ending was known; null while there is none. */
export function findResultFile(outputPath: string): string | null {
  const { files } = platform()
  const path = trimPath(outputPath)
  if (files.has(path)) return path
  // What is noted about a result can lie beside it, under the same name.
  const isResult = (entry: { path: string; folder: boolean }) =>
    !entry.folder && !entry.path.endsWith('.json') && isSameResult(entry.path, path)
  return files.list(folderOf(path)).find(isResult)?.path ?? null
}

/** "image2.png" is the request's "path_in_image2". */
export const inputKeyOf = (fileName: string): string => `path_in_${fileName.split('.')[0]}`

/** The backend's handler for a job kind. */
export function routeFor(kind: JobKind, video = false): string | undefined {
  const tool = appRegistry().tools.get(kind)
  return video ? tool?.videoRoute : tool?.route
}
