/*
 * Opens an SVG drawing that refers to a red picture in its own folder and checks that only the
 * drawing's blue shows.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openPicture } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { expect, it } from 'vitest'

it('shows nothing of the files that lie beside a drawing', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavimo-picture-'))
  const red = sharp({ create: { width: 8, height: 8, channels: 3, background: '#f00' } })
  await red.png().toFile(join(folder, 'neighbour'))
  // Both ways to name the neighbour are tried, relative and as a full file URL. Each image would
  // cover the whole blue ground if it were loaded.
  const images = ['neighbour', `file://${folder}/neighbour`].map(
    (href) => `<image href="${href}" width="8" height="8"/>`,
  )
  await writeFile(
    join(folder, 'drawing'),
    `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8" fill="#00f"/>${images.join('')}</svg>`,
  )
  const { red: reds, blue } = await openPicture(join(folder, 'drawing'))
  expect([reds[20], blue[20]]).toEqual([0, 1])
  await rm(folder, { recursive: true })
})
