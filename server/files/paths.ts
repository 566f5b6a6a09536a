import { textOf } from '@server/values'
import { PlatformError } from '@/platform/errors'

/** Where the app may keep what it names itself; "results/" belongs to the jobs. */
const openRoots = ['remote/', 'tpl_jobs/', 'profiles/']

/**
 * One storage path has one form: single slashes and none at the start. Paths only name rows of a table, never files on
 * the disk; what looks like a trick is refused all the same, since other tools may read these names.
 */
export function cleanPath(path: unknown): string {
  const clean = typeof path === 'string' ? path.replace(/\/{2,}/g, '/').replace(/^\//, '') : ''
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get in
  if (!clean || clean.length > 1024 || /[\x00-\x1f\x7f\\]/.test(clean) || /(^|\/)\.{1,2}(\/|$)/.test(clean))
    throw new PlatformError('invalid-argument', 'This is not a storage path')
  return clean
}

/** The path of a file that the app itself may read and write. */
export function userPath(path: unknown): string {
  const clean = cleanPath(path)
  if (!openRoots.some((root) => clean.startsWith(root)))
    throw new PlatformError('permission-denied', 'Files lie below remote/, tpl_jobs/ or profiles/')
  return clean
}

export function userFolder(path: unknown): string {
  return userPath(`${textOf(path)}/`)
}
