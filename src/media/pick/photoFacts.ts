import { pngChunk } from '@/media/pick/png'

/**
 * What a photo tells of its making: its date and its camera, and nothing of where that was. All are texts as cameras
 * write them.
 */
export interface PhotoFacts {
  readonly maker?: string
  readonly camera?: string
  readonly takenAt?: string
  readonly timeZone?: string
}

type Fact = keyof PhotoFacts

/** The fields in the two lists of a photo's notes, in the order in which they have to stand. */
const mainFields: readonly (readonly [tag: number, fact: Fact])[] = [
  [0x010f, 'maker'],
  [0x0110, 'camera'],
]
const photoFields: typeof mainFields = [
  [0x9003, 'takenAt'],
  [0x9011, 'timeZone'],
]
const orientationTag = 0x0112
const photoListTag = 0x8769
const textKind = 2

/** Reads the notes of a JPEG, HEIC, WebP or PNG file; null when it has none that count. */
export function readPhotoFacts(bytes: Uint8Array): PhotoFacts | null {
  const start = notesIn(bytes)
  if (start === null) return null
  const view = new DataView(bytes.buffer, bytes.byteOffset + start, bytes.byteLength - start)
  try {
    const facts = readNotes(view)
    return Object.keys(facts).length ? facts : null
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
    return null // cut off or damaged
  }
}

/** Where the notes begin. */
function notesIn(bytes: Uint8Array): number | null {
  const isAt = (at: number, text: string) =>
    [...text].every((letter, index) => bytes[at + index] === letter.charCodeAt(0))
  const isPng = bytes[0] === 0x89
  const mark = isPng ? 'eXIf' : 'Exif\0\0'
  const first = mark.charCodeAt(0)
  for (let at = bytes.indexOf(first); at >= 0; at = bytes.indexOf(first, at + 1)) {
    const start = at + mark.length
    if (isAt(at, mark) && (isAt(start, 'II*\0') || isAt(start, 'MM\0*'))) return start
  }
  return null
}

function readNotes(view: DataView): PhotoFacts {
  const little = view.getUint16(0) === 0x4949
  const facts: { -readonly [fact in Fact]?: string } = {}
  const read = (list: number, fields: typeof mainFields): void => {
    for (let index = 0; index < view.getUint16(list, little); index++) {
      const field = list + 2 + index * 12
      const tag = view.getUint16(field, little)
      const count = view.getUint32(field + 4, little)
      if (tag === photoListTag && fields === mainFields) read(view.getUint32(field + 8, little), photoFields)
      const fact = fields.find(([one]) => one === tag)?.[1]
      if (!fact || view.getUint16(field + 2, little) !== textKind || count > 200) continue
      const from = count > 4 ? view.getUint32(field + 8, little) : field + 8
      const text = Array.from({ length: count }, (_, at) => String.fromCharCode(view.getUint8(from + at))).join('')
      const clean = text.split('\0')[0]!.trim()
      if (clean) facts[fact] = clean
    }
  }
  read(view.getUint32(4, little), mainFields)
  return facts
}

/** The notes of an upright picture. */
function writeNotes(facts: PhotoFacts): Uint8Array<ArrayBuffer> {
  const texts = (fields: typeof mainFields) =>
    fields.flatMap(([tag, fact]) => (facts[fact] ? [{ tag, text: `${facts[fact]}\0` }] : []))
  const [main, photo] = [texts(mainFields), texts(photoFields)]
  const lengthOf = (count: number) => 2 + count * 12 + 4
  const photoList = 8 + lengthOf(main.length + 2)
  let free = photoList + lengthOf(photo.length)
  const bytes = new Uint8Array(free + [...main, ...photo].reduce((sum, { text }) => sum + text.length, 0))
  const view = new DataView(bytes.buffer)
  view.setUint32(0, 0x4d4d002a)
  view.setUint32(4, 8)

  let field = 8
  const begin = (count: number) => {
    view.setUint16(field, count)
    field += 2
  }
  const add = (tag: number, kind: number, count: number) => {
    view.setUint16(field, tag)
    view.setUint16(field + 2, kind)
    view.setUint32(field + 4, count)
    field += 12
    return field - 4
  }
  const addText = ({ tag, text }: { tag: number; text: string }) => {
    const value = add(tag, textKind, text.length)
    const at = text.length > 4 ? free : value
    if (text.length > 4) {
      view.setUint32(value, free)
      free += text.length
    }
    for (let index = 0; index < text.length; index++) view.setUint8(at + index, text.charCodeAt(index))
  }
  begin(main.length + 2)
  main.forEach(addText)
  view.setUint16(add(orientationTag, 3, 1), 1)
  view.setUint32(add(photoListTag, 4, 1), photoList)
  field = photoList
  begin(photo.length)
  photo.forEach(addText)
  return bytes
}

const ascii = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

/** The same JPEG or PNG picture with these notes, which it must not have yet. */
export async function withPhotoFacts(picture: Blob, facts: PhotoFacts | null): Promise<Blob> {
  if (!facts) return picture
  const notes = writeNotes(facts)
  const { type } = picture
  if (type === 'image/png') {
    // After the signature and the size.
    const head = 33
    return new Blob([picture.slice(0, head), pngChunk('eXIf', notes), picture.slice(head)], { type })
  }
  const segment = new DataView(new ArrayBuffer(4))
  segment.setUint16(0, 0xffe1)
  segment.setUint16(2, notes.length + 8)
  return new Blob([picture.slice(0, 2), segment.buffer, ascii('Exif\0\0'), notes, picture.slice(2)], { type })
}
