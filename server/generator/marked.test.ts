/*
 * Puts a drawn thing into flat grey photos and measures single pixels, so every change from the
 * grey must come from the drawing or its shadow.
 */
import { withThings } from '@server/generator/marked'
import { brightness } from '@server/generator/pixels/colour'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240

it('stands a thing alone into the marked place, with its shadow, in the light of the photo', async () => {
  const mask = new Float32Array(side * side)
  for (let y = 120; y < 200; y++) for (let x = 80; x < 160; x++) mask[y * side + x] = 1
  const put = async (light: number) => {
    const photo = emptyPicture(side, side, [light, light, light])
    const { picture } = (await withThings(photo, mask, 'a dog', 5))!
    // Change in steps of 255. Adding 0 turns a rounded -0 into 0, which toEqual would otherwise
    // tell apart.
    const change = (x: number, y: number) => Math.round((picture.green[y * side + x]! - light) * 255) + 0
    const body = Array.from({ length: 40 }, (_, index) => {
      const at = (140 + index) * side + 120
      return brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    })
    // Counts the clearly darker places in one row, just above the last marked row, 199.
    const ground = Array.from({ length: side }, (_, x) => change(x, 190)).filter((value) => value < -5).length
    return { corner: change(10, 10), ground, body: body.reduce((sum, value) => sum + value, 0) / body.length }
  }
  const [day, night] = [await put(0.5), await put(0.12)]
  expect([day.corner, night.corner]).toEqual([0, 0])
  expect(day.ground).toBeGreaterThan(10)
  expect(night.body).toBeLessThan(day.body * 0.6)
})

it('leaves wishes alone that name nothing it can draw', async () => {
  const mask = new Float32Array(side * side).fill(1)
  // Everything is marked here, so only the unknown word can be the reason for undefined.
  expect(await withThings(emptyPicture(side, side), mask, 'a plumbus', 5)).toBeUndefined()
})
