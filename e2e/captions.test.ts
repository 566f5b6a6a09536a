/*
 * Makes a short film of a blank wall with recorded speech, has the app write captions for it, and
 * then cuts a part out. The caption is read before and after the cut by one helper, so the two
 * texts can be compared. The film lies in a temporary folder, which goes as soon as the app has
 * opened it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type FilmFrame, soundIn, writeFilm } from '@server/generator/video/film'
import { expect } from 'vitest'
import { pick, road } from './road'

/** A wall for as long as "Good morning everybody. Today I want to show you how I bake bread at home …" takes. */
async function* wall(): AsyncGenerator<FilmFrame> {
  const pixels = { width: 180, height: 320, data: new Uint8ClampedArray(180 * 320 * 4).fill(240) }
  // 75 frames of 0.1 seconds make 7.5 seconds; the last one begins at 7.4.
  for (let frame = 0; frame < 75; frame++) yield { seconds: frame / 10, duration: 0.1, pixels }
}

road('what somebody says stands under their film, and a cut leaves the words that are still heard', async (page) => {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-spoken-'))
  const film = join(folder, 'spoken.mp4')
  try {
    await writeFilm(film, wall(), soundIn('server/test/spoken.ogg'))
    await pick(page.getByRole('button', { name: 'Cut Video' }), film)
    await page.getByRole('button', { name: 'Text', exact: true }).click()
  } finally {
    rmSync(folder, { recursive: true })
  }
  await page.getByRole('button', { name: 'Captions', exact: true }).click()
  await page.getByRole('button', { name: 'Write captions' }).click()
  const timeline = page.getByRole('region', { name: 'Timeline' })
  const captions = timeline.getByRole('button', { name: 'Captions', exact: true })
  await captions.waitFor()
  // Moves on into the second sentence, which the caption read next has to begin with.
  for (let frame = 0; frame < 32; frame++) await page.keyboard.press('ArrowRight')
  // Leaves by Cancel, so that reading changes nothing.
  const line = async () => {
    await page.getByRole('navigation').getByRole('button', { name: 'Edit', exact: true }).click()
    const words = await page.getByRole('textbox').inputValue()
    await page.getByRole('button', { name: 'Cancel' }).click()
    return words
  }
  const whole = await line()
  expect(whole).toMatch(/^Today I want to show you how/)

  await timeline.getByRole('button', { name: /^Clip 1/ }).click()
  await page.getByRole('button', { name: 'Split' }).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  await page.locator('#editorTools').getByRole('button', { name: 'Back', exact: true }).click()
  await captions.click()
  const left = await line()
  expect(left).toMatch(/^Today I want/)
  // Asks for a real beginning of the old line: equal texts would mean that the cut took no words
  // away.
  expect(whole.startsWith(left) && left.length < whole.length).toBe(true)
})
