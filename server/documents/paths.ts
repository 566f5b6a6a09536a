import { PlatformError } from '@/platform/errors'

/** The segments of a document's path (an even count) or a collection's (an odd one). */
export function splitPath(path: unknown, kind: 'document' | 'collection'): string[] {
  const segments = typeof path === 'string' && path.length <= 1500 ? path.split('/') : []
  const complete = segments.length > 0 && segments.length % 2 === (kind === 'document' ? 0 : 1)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get in
  if (!complete || segments.some((one) => !one || one === '.' || one === '..' || /[\x00-\x1f\x7f]/.test(one)))
    throw new PlatformError('invalid-argument', `This is not the path of a ${kind}`)
  return segments
}
