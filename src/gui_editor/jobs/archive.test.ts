/*
 * Checks that unpacking keeps to its folder, and that a packed file is read while a cut-off
 * archive is turned down. The archives come from the server's own packer, and a fake platform
 * lists whatever was written.
 */
import { deflateRawSync } from 'node:zlib'
import { zipped } from '@server/generator/archive'
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { archiveEntries, plainPictures } from '@/gui_editor/jobs/archive'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const file = (name: string, text = name) => ({ name, data: new TextEncoder().encode(text) })

it('unpacks pictures into their folder only, in their order', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const names = ['10.png', '2.png', '../../config.png', '/etc/x.png', 'a/1.png', 'a\\1.png', '.hidden.png', 'notes.txt']
  await platform.files.write('projects/1/out.zip', zipped(names.map((name) => file(name))))
  expect(await plainPictures('projects/1/out.zip', 'projects/1/kept/')).toEqual([
    'projects/1/kept/2.png',
    'projects/1/kept/10.png',
  ])
  // Looks over the whole platform and not just the folder, as a name like ../../config.png would
  // land outside it.
  expect(platform.files.list('', true).filter(({ path }) => path.endsWith('.png'))).toHaveLength(2)
})

it('reads packed files, and says when an archive is damaged', async () => {
  const packed = deflateRawSync('a picture '.repeat(50))
  const archive = zipped([{ name: '1.png', data: packed }])
  const view = new DataView(archive.buffer, archive.byteOffset)
  // The end record is the last 22 bytes and holds the directory's offset 16 bytes in, hence length
  // - 6. Ten bytes into the first entry stands the method, and 8 means deflated.
  view.setUint16(view.getUint32(archive.length - 6, true) + 10, 8, true)
  expect(await (await archiveEntries(archive)[0]!.read()).text()).toBe('a picture '.repeat(50))
  expect(() => archiveEntries(archive.subarray(0, 40))).toThrow('damaged')
})
