/*
 * Checks which photo is chosen for the words of a wish, and what becomes of it when it is framed
 * or moved to another hour. The words go through readWish and planBehind; no pictures are
 * compared, but rows, single pixels and means of the finished planes are measured. The views are
 * made from the photos in the content folder, so another photo under the same name can move these
 * numbers.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { luminanceOf } from '@server/generator/pixels/values'
import { planBehind, viewBehind } from '@server/generator/scenes/behind'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

const photoOf = (words: string, variant = 0) => planBehind(readWish(words), variant).photo?.file

it.each([
  ['in Paris', 'paris'],
  ['in Paris at night', 'paris-evening'],
  ['on a beach', 'beach'],
  ['on a beach at sunset', 'red-sunset-sea'],
  ['on a beach at night', 'beach'],
  ['in New York', 'new-york-skyline'],
  ['in New York at night', 'night-city'],
  ['at a castle in the mountains', 'castle'],
  ['in a forest at night', 'forest-stream'],
  ['in space', undefined],
])('behind somebody "%s" lies %s', (words, file) => {
  expect(photoOf(words)).toBe(file)
  if (file) expect(existsSync(join(contentFolder(), `assets/places/${file}.webp`))).toBe(true)
})

it('shows another photo when it is asked again', () => {
  expect(photoOf('in the mountains', 1)).not.toBe(photoOf('in the mountains'))
})

it('has the horizon at the height of the eyes, and the sight on the side that is free', async () => {
  const [width, height] = [90, 120]
  const plan = planBehind(readWish('on a beach'))
  // Of the pale sky and the sand red is seen, but not of the sea.
  const horizonFor = async (eyes: number) => {
    const { red } = await viewBehind(plan, width, height, { eyes })
    const rows = Array.from({ length: height }, (_, row) =>
      red.subarray(row * width, (row + 1) * width).reduce((sum, value) => sum + value / width, 0),
    )
    // The horizon is taken to be where the mean red of a row drops most within two rows. The last
    // two rows have nothing to be compared with and count as 0.
    const steps = rows.map((value, row) => value - (rows[row + 2] ?? value))
    return steps.indexOf(Math.max(...steps)) / height
  }
  // One digit means a tolerance of 0.05, which is 6 of the 120 rows.
  expect(await horizonFor(0.42)).toBeCloseTo(0.42, 1)
  expect(await horizonFor(0.6)).toBeCloseTo(0.6, 1)

  const tower = planBehind(readWish('in Paris at night'))
  for (const sightAt of ['left', 'right'] as const) {
    const { red } = await viewBehind(tower, width, height, { eyes: 0.6, sightAt })
    // The reddest pixel of this row, well above the eyes at row 72, stands for the lit tower.
    const row = red.subarray(45 * width, 46 * width)
    expect(row.indexOf(Math.max(...row)) < width / 2).toBe(sightAt === 'left')
  }
})

it('makes night out of a day without losing the place in the dark', async () => {
  const mean = async (words: string) => {
    const view = await viewBehind(planBehind(readWish(words)), 60, 80)
    const light = luminanceOf(view)
    // Pixel 2400 is the first one of row 40, halfway down at the left edge of 60 by 80.
    return {
      light: light.reduce((sum, value) => sum + value, 0) / light.length,
      blue: view.blue[2400]! / view.red[2400]!,
    }
  }
  const [day, night] = [await mean('in a forest'), await mean('in a forest at night')]
  expect(night.light).toBeLessThan(day.light * 0.75)
  expect(night.light).toBeGreaterThan(0.08)
  expect(night.blue).toBeGreaterThan(day.blue)
})
