import { keepStorage } from '@/platform/browser/files'
import { PlatformError } from '@/platform/errors'
import { type Files, nextTimeMs } from '@/platform/files'
import { endingOf, mediaTypeOf } from '@/platform/mediaType'
import type { Picker } from '@/platform/picker'

const folder = 'picked'
const dayMs = 24 * 60 * 60 * 1000
/** File systems count bytes, and a letter can take four. */
const longestName = 60

// Where it is asked for by name, an iPhone hands out HEIC; else it makes a JPEG, which every browser opens.
const heic = /iPhone|iPad|Macintosh/.test(globalThis.navigator?.userAgent ?? '') ? '' : ',.heic,.heif'
const accepted = {
  photo: `image/*${heic}`,
  video: 'video/*',
  media: `image/*,video/*${heic}`,
  audio: 'audio/*,.m4b,.f4a,.opus,.wma',
}

/** File inputs. What is picked is copied, since the browser may take the original away at any time. */
export function openPicker(files: Files): Picker {
  let open = false
  const dates = new Map<string, Date>()
  for (const entry of files.list(folder))
    if (Date.now() - Number(entry.path.slice(folder.length + 1)) > dayMs) void files.remove(entry.path).catch(() => {})

  const choose = async <T>(
    accept: string,
    limit: number,
    fromCamera: boolean,
    take: (chosen: File[]) => Promise<T> | T,
  ): Promise<T> => {
    if (open) throw new PlatformError('busy', 'A file is being picked already')
    open = true
    try {
      const chosen = (await ask(accept, limit > 1, fromCamera)).slice(0, limit)
      if (chosen.length) void keepStorage()
      return await take(chosen)
    } finally {
      open = false
    }
  }
  const pick = (accept: string, limit: number, fromCamera = false) =>
    choose(accept, limit, fromCamera, async (chosen) => {
      const paths = chosen.map((file) => `${folder}/${nextTimeMs()}/${storedName(file)}`)
      await Promise.all(chosen.map((file, index) => files.write(paths[index]!, file)))
      for (const [index, { lastModified }] of chosen.entries()) dates.set(paths[index]!, new Date(lastModified))
      return paths
    })
  const one = async (accept: string, from: 'gallery' | 'camera' = 'gallery') =>
    (await pick(accept, 1, from === 'camera'))[0] ?? null
  return {
    dateOf: (path) => dates.get(path) ?? null,
    photo: (from) => one(accepted.photo, from),
    photos: (limit) => pick(accepted.photo, limit),
    video: (from) => one(accepted.video, from),
    media: (limit) => pick(accepted.media, limit),
    audio: () => one(accepted.audio),
    originals: (limit) => choose(accepted.media, limit, false, (chosen) => chosen),
  }
}

function ask(accept: string, several: boolean, fromCamera: boolean): Promise<File[]> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept, multiple: several, hidden: true })
  if (fromCamera) input.capture = 'environment'
  // Safari forgets an input that stands in no page.
  document.body.append(input)
  return new Promise<File[]>((resolve, reject) => {
    // A browser ignores the click without a word when the last tap is too long ago.
    if (navigator.userActivation?.isActive === false)
      reject(new PlatformError('tap-needed', 'The file chooser opens only right after a tap'))
    input.onchange = () => resolve([...(input.files ?? [])])
    input.oncancel = () => resolve([])
    input.click()
  }).finally(() => input.remove())
}

/** The file's own name, with an ending that tells what it is. */
function storedName({ name, type }: { name: string; type: string }): string {
  const dot = name.lastIndexOf('.')
  const known = mediaTypeOf(name) ? name.slice(dot) : ''
  const ending = known || (endingOf(type) && `.${endingOf(type)}`)
  const stem = (known ? name.slice(0, dot) : name).replace(/[\\/\0]/g, '_').replace(/^\.+/, '')
  return [...stem].slice(0, longestName).join('') + ending || 'file'
}
