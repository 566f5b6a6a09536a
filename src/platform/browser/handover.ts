import { nameOf } from '@/platform/filePaths'
import type { Files } from '@/platform/files'
import type { Handover } from '@/platform/handover'
import { localTime } from '@/platform/localTime'

/** Browsers drop downloads that follow each other at once. */
const betweenDownloadsMs = 300

export function openHandover(files: Pick<Files, 'blob'>): Handover {
  // Later the title names the page that is open.
  const app = document.title
  const download = async (paths: string[]) => {
    const names = handedNames(paths, app)
    for (const [index, path] of paths.entries()) {
      const url = URL.createObjectURL(await files.blob(path))
      if (index) await new Promise((resolve) => setTimeout(resolve, betweenDownloadsMs))
      click({ href: url, download: names[index]! })
      // The browser reads the file after the click.
      setTimeout(() => URL.revokeObjectURL(url), 60_000)
    }
  }
  const copyText = async (text: string) => {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      copyBySelection(text)
    }
  }
  return {
    get needsTap() {
      return 'canShare' in navigator && navigator.userActivation?.isActive === false
    },
    async share({ files: paths = [], text, title, url }) {
      const names = handedNames(paths, app)
      const blobs = await Promise.all(paths.map((path) => files.blob(path)))
      const own = blobs.map((blob, index) => new File([blob], names[index]!, { type: blob.type }))
      const data: ShareData = { text, title, url, ...(own.length && { files: own }) }
      if (navigator.canShare?.(data)) {
        try {
          await navigator.share(data)
          return 'completed'
        } catch (error) {
          if ((error as Error).name === 'AbortError') return 'dismissed'
          // Refused, for instance because the last tap is too long ago: hand it over in the other way.
        }
      }
      if (paths.length) {
        await download(paths)
        return 'downloaded'
      }
      await copyText([text, url].filter(Boolean).join('\n'))
      return 'copied'
    },
    saveToGallery: download,
    copyText,
    async pasteText() {
      // Refused or without a way to read: the person can still paste into a field.
      return navigator.clipboard?.readText?.().catch(() => null) ?? null
    },
    openUrl(address) {
      const url = URL.canParse(address) ? new URL(address) : null
      if (!url || !['http:', 'https:', 'mailto:', 'tel:'].includes(url.protocol)) return false
      click({
        href: url.href,
        rel: 'noopener noreferrer',
        ...(url.protocol.startsWith('http') && { target: '_blank' }),
      })
      return true
    },
    webFrame(address) {
      const url = URL.canParse(address) ? new URL(address) : null
      if (!url || !['http:', 'https:'].includes(url.protocol)) return null
      // Without an origin of its own, even one of our addresses reaches neither the app's files nor its account.
      return { src: url.href, sandbox: 'allow-scripts allow-forms' }
    },
  }
}

/** Names that say something only within the app. */
const ownName = /^(\d+|export_final)\./

/** Among a person's own files those of the app say where they are from, and when. No two are called the same. */
export function handedNames(paths: readonly string[], app: string, now = new Date()): string[] {
  const stamp = localTime(now).slice(0, 19).replace('T', ' ').replaceAll(':', '.')
  const names: string[] = []
  for (const path of paths) {
    const own = nameOf(path)
    const end = own.includes('.') ? own.lastIndexOf('.') : own.length
    const stem = ownName.test(own) ? `${app} ${stamp}` : own.slice(0, end)
    const numbered = (count: number) => `${stem}${count > 1 ? ` ${count}` : ''}${own.slice(end)}`
    let count = 1
    while (names.includes(numbered(count))) count++
    names.push(numbered(count))
  }
  return names
}

function click(attributes: Partial<HTMLAnchorElement>): void {
  const link = Object.assign(document.createElement('a'), attributes)
  document.body.append(link)
  link.click()
  link.remove()
}

/** The old way to copy, for pages that the clipboard refuses. */
function copyBySelection(text: string): void {
  const field = Object.assign(document.createElement('textarea'), { value: text })
  field.style.cssText = 'position:fixed;opacity:0'
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  if (!copied) throw new Error('The browser does not let the app copy a text')
}
