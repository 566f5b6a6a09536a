/*
 * Checks `bald` on real photos by comparing colours at places given relative to the face, so the
 * numbers do not depend on the size of a photo.
 */
import { setContentFolder } from '@server/generator/contentFolder'
import { personIn } from '@server/generator/faces/knownPerson'
import { bald } from '@server/generator/hair/bald'
import { planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

setContentFolder('public')
const photoOf = (name: string) => `tools/content/people/${name}/selfie.jpg`

it('shows skin where short hair was, and leaves the face as it is', async () => {
  const person = await personIn(photoOf('anjali'))
  const { picture } = person.study
  const shaven = (await bald(person, 1))!
  const colourAt = (one: typeof picture, right: number, down: number) => {
    const { x, y } = person.face.from(9, right, down)
    // The width of the photo serves both pictures, as `bald` paints on a copy of the same size.
    return planesOf(one).map((plane) => plane[Math.round(y) * picture.width + Math.round(x)]!)
  }
  const away = (one: number[], other: number[]) => Math.hypot(...one.map((value, index) => value - other[index]!))
  const forehead = colourAt(picture, 0, -0.15)
  expect(away(colourAt(picture, 0, -0.62), forehead)).toBeGreaterThan(0.3)
  expect(away(colourAt(shaven, 0, -0.62), forehead)).toBeLessThan(0.2)
  // Exactly equal, not just close: pixels with hardly any share of shaven hair are skipped and
  // keep their values.
  expect(colourAt(shaven, 0, 0.4)).toEqual(colourAt(picture, 0, 0.4))
})

it('does not guess at what long hair hides', async () => {
  expect(await bald(await personIn(photoOf('finn')), 1)).toBeNull()
})
