/*
 * Runs one portrait through `asDrawnFilm` and compares green values of film and photo at the same
 * landmarks, which works because the film comes back in the size of the studied picture.
 */
import { setContentFolder } from '@server/generator/contentFolder'
import { studied } from '@server/generator/faces/study'
import { asDrawnFilm } from '@server/generator/looks/drawnFilm'
import { openPicture, type Picture, within } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { expect, it } from 'vitest'

setContentFolder('public')

it('draws flat skin, and large eyes with a light in them', async () => {
  const photo = await within(await openPicture('tools/content/people/leyla/studio.jpg'), 900)
  const study = await studied(photo)
  const [face] = study.faces
  const film = await asDrawnFilm(study, 1)
  const around = ({ green, width }: Picture, { x, y }: Point, reach: number) =>
    Array.from(green.keys())
      .filter((at) => Math.hypot((at % width) - x, Math.floor(at / width) - y) < reach)
      .map((at) => green[at]!)
  const spread = (values: number[]) => Math.max(...values) - Math.min(...values)
  const forehead = face!.from(151, 0, 0.02)
  const reach = face!.size * 0.05
  // The drawn forehead must keep less than 60 percent of the photo's range: 0.2 there has to fall
  // below 0.12.
  expect(spread(around(film, forehead, reach))).toBeLessThan(spread(around(photo, forehead, reach)) * 0.6)
  for (const [upper, lower] of [
    [159, 145],
    [386, 374],
  ] as const) {
    const middle = { x: face!.at(upper).x, y: (face!.at(upper).y + face!.at(lower).y) / 2 }
    const eye = around(film, middle, face!.size * 0.1)
    // Comparing both bounds as one array lets a failure show which of them was missed, the light
    // or the dark.
    expect([Math.max(...eye) > 0.97, Math.min(...eye) < 0.15]).toEqual([true, true])
  }
})
