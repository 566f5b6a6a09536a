import { personOf } from '@server/generator/faces/knownPerson'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { needSubject, vehicleIn } from '@server/generator/found'
import { garmentOf } from '@server/generator/people/garment'
import { blended } from '@server/generator/pixels/blend'
import { tones } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, merged } from '@server/generator/pixels/values'
import { orders, parts } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import { layerIn } from '@server/generator/wornByWords'
import { smoothStep, sumOf } from '@/platform/numbers'

/** Less than this share of a photo is hardly seen. */
const least = 0.001

/** "…but keep the dress red": a grey photo in which what the wish names has its own colours; `null` when it isn't there. */
export async function inOwnColours(
  grey: Picture,
  study: Study,
  faces: readonly FaceStudy[],
  wish: Wish,
): Promise<Picture | null> {
  const mask = await meantBy(study, faces, wish)
  return mask && sumOf(mask) > mask.length * least ? blended(grey, study.picture, mask) : null
}

async function meantBy(study: Study, faces: readonly FaceStudy[], wish: Wish): Promise<Values | null> {
  const { picture, person } = study
  const { width, height } = picture
  const named = wish.all(parts)
  const [colour] = wish.colours
  if (named.includes('clothes')) {
    const worn = new Float32Array(person.length)
    for (const face of faces) {
      const garment = await garmentOf(study, face, { colour, layer: layerIn(wish) })
      if (!garment) continue
      const { area, mask } = garment
      for (let at = 0; at < mask.length; at++) {
        const to = (Math.floor(at / area.width) + area.y) * width + (at % area.width) + area.x
        worn[to] = Math.max(worn[to]!, mask[at]!)
      }
    }
    if (sumOf(worn)) return worn
  }
  if (named.includes('hair')) {
    const hair = await Promise.all(faces.map(async (face) => (await personOf(study, face).looseParts()).hair))
    return hair.length ? merged(...hair) : null
  }
  if (named.includes('people') || wish.has(...orders.everybody, 'me', 'him', 'her')) return person
  if (named.includes('background')) return person.map((value) => 1 - value)
  // What a photo is of is seldom its flowers, and nobody else knows where they are.
  if (named.includes('thing') && !faces.length && !wish.has('flower')) {
    const subject = await needSubject(picture)
    return wish.has(...orders.vehicle) ? vehicleIn(picture, subject) : subject
  }
  return colour ? blurred(likeColour(picture, colour), width, height, Math.max(width, height) / 900) : null
}

/** Where a photo has a colour, be it in the sun or in the shade. */
function likeColour(picture: Picture, colour: Colour): Values {
  const [, warm, rose] = tones(picture)
  const [, ownWarm, ownRose] = tones(emptyPicture(1, 1, colour))
  const hue = Math.atan2(ownRose[0]!, ownWarm[0]!)
  return warm.map((value, at) => {
    const away = Math.abs(((Math.atan2(rose[at]!, value) - hue + 3 * Math.PI) % (2 * Math.PI)) - Math.PI)
    return smoothStep(away, 0.4, 0.26) * smoothStep(Math.hypot(value, rose[at]!), 0.04, 0.1)
  })
}
