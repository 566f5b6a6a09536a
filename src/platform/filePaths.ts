import { PlatformError } from '@/platform/errors'

/** The form in which the index knows a path: no slash at either end, none doubled. */
export function trimPath(path: string): string {
  return /^\/|\/$|\/\//.test(path) ? path.split('/').filter(Boolean).join('/') : path
}

/** A path that may be written to. Steps up the tree are refused, so that no name from outside reaches another folder. */
export function storagePath(path: string): string {
  const trimmed = trimPath(path)
  if (!trimmed || /(^|\/)\.{1,2}(\/|$)|[\\\0]/.test(trimmed))
    throw new PlatformError('invalid-argument', `Not a path in the app's storage: "${path}"`)
  return trimmed
}

/** The folder that holds `path`; '' is the root. */
export const folderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** Whether `path` is `folder` or lies below it. */
export const isWithin = (path: string, folder: string): boolean =>
  path === folder || folder === '' || path.startsWith(`${folder}/`)
