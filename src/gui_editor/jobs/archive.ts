/*
 * Reads a ZIP archive by the directory at its end, and writes the pictures with plain names into a
 * folder. Entries are listed first, but content is cut out and inflated only when read is called,
 * so a name can be turned down unread.
 */
import { platform } from '@/app/environment'
import { PlatformError } from '@/platform/errors'

interface ArchiveEntry {
  readonly name: string
  read(): Promise<Blob>
}

/** The files in a ZIP archive. */
export function archiveEntries(archive: Uint8Array): ArchiveEntry[] {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.byteLength)
  const damaged = () => new PlatformError('bad-media', 'The archive is damaged')
  let end = archive.length - 22
  // Searches backwards, since a comment may follow the fixed 22 bytes of the end record.
  while (end >= 0 && view.getUint32(end, true) !== 0x06054b50) end--
  if (end < 0) throw damaged()
  const entries: ArchiveEntry[] = []
  let at = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (view.getUint32(at, true) !== 0x02014b50) throw damaged()
    const [method, size, local] = [
      view.getUint16(at + 10, true),
      view.getUint32(at + 20, true),
      view.getUint32(at + 42, true),
    ]
    const nameEnd = at + 46 + view.getUint16(at + 28, true)
    const name = new TextDecoder().decode(archive.subarray(at + 46, nameEnd))
    entries.push({
      name,
      async read() {
        // The local header has name and extra lengths of its own, which can differ from those in
        // the directory, so the content's start is worked out from here.
        const start = local + 30 + view.getUint16(local + 26, true) + view.getUint16(local + 28, true)
        const content = new Blob([archive.slice(start, start + size)])
        if (method === 0) return content
        if (method !== 8) throw damaged()
        return new Response(content.stream().pipeThrough(new DecompressionStream('deflate-raw'))).blob()
      },
    })
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
  }
  return entries
}

/** Unpacks the PNG pictures of an archive into a folder. A name that leads anywhere else is left out. */
export async function plainPictures(archive: string, folder: string): Promise<string[]> {
  const { files } = platform()
  const paths: string[] = []
  for (const { name, read } of archiveEntries(await files.read(archive))) {
    // No slash, backslash or leading dot: a/1.png and .hidden.png are skipped.
    if (!/^[^./\\][^/\\]*\.png$/i.test(name)) continue
    await files.write(folder + name, await read())
    paths.push(folder + name)
  }
  // By number, as text would put 10.png before 2.png.
  return paths.sort(
    (one, other) => Number.parseInt(one.slice(folder.length), 10) - Number.parseInt(other.slice(folder.length), 10),
  )
}
