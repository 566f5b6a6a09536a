/*
 * Builds small films box by box, writes them to a temporary folder and checks which of them
 * hasEndlessHeader reports. The headers differ in what they claim to unpack to, what they really
 * unpack to, and whether another packed header lies within.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { hasEndlessHeader } from '@server/generator/video/packedHeader'
import { afterAll, beforeAll, expect, test } from 'vitest'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavimo-headers-'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

const number = (value: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
/**
 * The size counts its own four bytes and the four of the kind, hence the 8.
 */
const box = (kind: string, ...parts: Buffer[]) => {
  const content = Buffer.concat(parts)
  return Buffer.concat([number(content.length + 8), Buffer.from(kind), content])
}
/**
 * The claimed length is separate from the deflated bytes, so a test can let the two disagree.
 */
const packed = (header: Buffer, says = header.length) =>
  box('moov', box('cmov', box('dcom', Buffer.from('zlib')), box('cmvd', number(says), deflateSync(header))))

const header = box('moov', Buffer.alloc(5000, 7))
/**
 * One megabyte above the limit of 64, yet zeros deflate to very little: only unpacking shows its
 * size.
 */
const endless = Buffer.alloc(65 * 2 ** 20)

test.each<[string, Buffer[], boolean]>([
  ['a usual film', [box('ftyp'), header, box('mdat', Buffer.alloc(99))], false],
  ['an old film with a packed header', [box('mdat', Buffer.alloc(99)), packed(header)], false],
  ['one that says how much it unpacks', [box('ftyp'), packed(header, 2 ** 31 - 1)], true],
  ['one that says less than it unpacks', [box('ftyp'), packed(endless, 5000)], true],
  ['one that is packed twice', [box('ftyp'), packed(packed(header))], true],
  ['a film of another kind', [Buffer.from([0x1a, 0x45, 0xdf, 0xa3]), packed(header, 2 ** 31 - 1)], false],
])('a header that would fill the memory is seen before it is unpacked: %s', async (name, boxes, isEndless) => {
  const file = join(folder, name)
  await writeFile(file, Buffer.concat(boxes))
  expect(await hasEndlessHeader(file)).toBe(isEndless)
})
