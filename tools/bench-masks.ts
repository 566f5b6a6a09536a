// How well people are cut out: people from before a plain wall, whose outline is known, in places full of detail.
import { groupIn } from '@server/generator/models/people'
import { cutOutOf } from '@server/generator/models/photos'
import { fromPixels, planesOf } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import type { Place } from './content/grounds'
import { figureOf, type Model } from './content/people'
import { behind, type Setting } from './content/scene'

const scenes: [Model, Place][] = [
  ['zoe', 'city'],
  ['nora', 'forest'],
  ['marco', 'meadow'],
]

/**
 * Sums over all scenes: the mask's error is divided by every pixel at the end, the colours' error
 * only by those at an edge.
 */
let [maskError, pixels, colourError, edgePixels] = [0, 0, 0, 0]
for (const [name, place] of scenes) {
  const setting: Setting = { width: 900, height: 1200, colours: ['#d8e0e8', '#5a6a80'], view: { place }, soft: 2 }
  const ground = await behind(setting)
  const figure = await figureOf(name, 'studio', { ...setting, face: 0.36 })
  const { width, height } = setting
  // Laid on a fully transparent ground of the scene's size, the figure keeps its own alpha, which
  // is the known outline that the cut is held against.
  const truth = {
    ...{ width, height },
    data: await sharp({ create: { width, height, channels: 4, background: '#0000' } })
      .composite([figure])
      .raw()
      .toBuffer(),
  }
  // Filled with 255 because the loop writes only three channels: the alpha stays opaque.
  const data = new Uint8ClampedArray(truth.data.length).fill(255)
  for (let at = 0; at < data.length / 4; at++) {
    // The figure's alpha as a share from 0 to 1 mixes it with the ground, which has three channels
    // a pixel and not four. At a share of 0.25, a figure of 200 over a ground of 40 gives 50 + 30
    // = 80.
    const share = truth.data[at * 4 + 3]! / 255
    for (let channel = 0; channel < 3; channel++)
      data[at * 4 + channel] = truth.data[at * 4 + channel]! * share + ground.data[at * 3 + channel]! * (1 - share)
  }
  const picture = fromPixels({ width: truth.width, height: truth.height, data })
  const { people } = await groupIn(picture)
  // Takes the first person found; if there is none, this throws and the run stops.
  const { mask, head } = people[0]!
  const cut = await cutOutOf(picture, mask, head.height * 0.1)
  for (let at = 0; at < mask.length; at++) {
    const share = truth.data[at * 4 + 3]! / 255
    maskError += Math.abs(cut.alpha![at]! - share)
    pixels++
    // Colours are compared only where figure and ground truly mix, from 0.1 to 0.9, because there
    // the ground can tint what was cut out.
    if (share < 0.1 || share > 0.9) continue
    for (const [channel, plane] of planesOf(cut).entries())
      colourError += Math.abs(plane[at]! * 255 - truth.data[at * 4 + channel]!) / 3
    // The three channels added a third of their difference each, so a pixel counts once.
    edgePixels++
  }
}
console.log(
  `cutting out people: mask off by ${((100 * maskError) / pixels).toFixed(2)} %, colours at its edge by ${(colourError / edgePixels).toFixed(1)} of 255`,
)
