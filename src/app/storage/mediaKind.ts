/** What a file shows, judged by its extension alone. A file that does not exist has a kind too. */
export type MediaKind = 'image' | 'video' | 'gif' | 'unknown'

const kinds: Readonly<Record<string, MediaKind>> = {
  '.mp4': 'video',
  '.mov': 'video',
  '.avi': 'video',
  '.webm': 'video',
  '.gif': 'gif',
  '.png': 'image',
  '.jpg': 'image',
  '.jpeg': 'image',
  '.webp': 'image',
  '.bmp': 'image',
}

/** The extension of the last part of a path, with its dot and in its own case; empty when there is none. */
export function pathExtension(path: string): string {
  const name = path.split('/').findLast((part) => part !== '') ?? ''
  const dot = name.lastIndexOf('.')
  return name === '..' || dot < 1 ? '' : name.slice(dot)
}

export const mediaKindOf = (path: string): MediaKind => kinds[pathExtension(path).toLowerCase()] ?? 'unknown'

/** Whether a path names something that ships with the app. */
export const isAssetPath = (path: string): boolean => path.startsWith('assets/') || path.startsWith('packages/')
