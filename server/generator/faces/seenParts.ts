import { type FaceParts, type FaceStudy, medianOf, outlinesOf, type Study } from '@server/generator/faces/study'
import { personWith } from '@server/generator/found'
import { type BodyParts, bodyPartsIn } from '@server/generator/models/bodyParts'
import { personMasks, softened } from '@server/generator/models/photos'
import { type Colour, cropped, cutValues, type Picture, type Values } from '@server/generator/pixels/picture'
import { combine, guided, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/models'

/** The parts of one person as the trained model sees them, hair with every loose end. */
export interface SeenParts extends FaceParts {
  /** Glasses, a hat, headphones. */
  things: Values
  /** Skin and beard of the face, but neither the neck nor a hand before it. */
  facial: Values
}

/** Finding every loose hair takes longer than all the rest: whoever only looks at people does without. */
type HairEnds = 'loose' | 'plain'

/** Several steps of one job ask for the same face. */
const known = {
  loose: new WeakMap<FaceStudy, Promise<SeenParts>>(),
  plain: new WeakMap<FaceStudy, Promise<SeenParts>>(),
}

export function partsSeen(
  study: Study,
  face: FaceStudy,
  contentFolder: string,
  ends: HairEnds = 'loose',
): Promise<SeenParts> {
  let parts = known.loose.get(face) ?? known[ends].get(face)
  if (!parts) {
    parts = seen(study, face, contentFolder, ends)
    known[ends].set(face, parts)
  }
  return parts
}

/** The two looks are laid together at this many pixels for a face. */
const seenSize = 160

async function seen(study: Study, face: FaceStudy, contentFolder: string, ends: HairEnds): Promise<SeenParts> {
  const { picture } = study
  const { width, height } = picture
  const { size } = face
  const area = around(face, picture, 2.2, 1.5, 3.6)
  const looks = await twoLooks(picture, face, area, contentFolder)
  const own = await ownShare(study, face, contentFolder)
  const part = cropped(picture, area.x, area.y, area.width, area.height)
  const light = cutValues(study.light, width, height, area.x, area.y, area.width, area.height)
  const fine = (values: Values, reach = 0.02) =>
    guided(values, light, area.width, area.height, Math.max(2, size * reach), 0.03).map((value) =>
      smooth(0.15, 0.85, value),
    )
  const spread = (values: Values) => {
    const whole = new Float32Array(width * height)
    for (let row = 0; row < area.height; row++)
      whole.set(values.subarray(row * area.width, (row + 1) * area.width), (area.y + row) * width + area.x)
    return own ? combine(whole, own, (value, share) => value * share) : whole
  }
  // What is left of a haze around the hair would show as a rim in its new colour.
  const hair = spread(
    ends === 'plain'
      ? fine(looks.hair)
      : (await softened(part, looks.hair, size * 0.085)).map((value) => smooth(0.08, 0.97, value)),
  )
  const [flesh, clothes, things] = [
    spread(fine(combine(looks.face, looks.body, (one, other) => one + other))),
    spread(fine(looks.clothes)),
    spread(fine(looks.things, 0.01)),
  ]
  // A hand before the face is flesh, but not the face's.
  const facial = spread(fine(looks.face))
  const outlines = outlinesOf(face, width, height)
  const { eyes, brows, lips } = outlines
  const free = hair.map(
    (value, at) => (1 - value) * (1 - eyes[at]!) * (1 - brows[at]! * 0.9) * (1 - lips[at]!) * (1 - things[at]!),
  )
  const skin = facial.map((value, at) => value * free[at]! * outlines.face[at]!)
  const skinColour = colourOf(picture, skin) ?? [0.6, 0.45, 0.38]
  return {
    ...outlines,
    skin,
    allSkin: combine(flesh, free, (value, share) => value * share),
    hair,
    clothes,
    things,
    facial,
    skinColour,
    // The brows of a bald head tell what would grow there.
    hairColour: colourOf(picture, hair, size * size * 0.02) ?? darkOf(picture, brows),
  }
}

/** A box around a face, in shares of its size, as far as the picture goes. */
function around(face: FaceStudy, picture: Picture, beside: number, above: number, below: number): Box {
  const { centre, size } = face
  const [x, y] = [Math.max(0, Math.floor(centre.x - beside * size)), Math.max(0, Math.floor(centre.y - above * size))]
  return {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(centre.x + beside * size)) - x,
    height: Math.min(picture.height, Math.ceil(centre.y + below * size)) - y,
  }
}

/** One look at the person tells what is what, a second one at the head sees locks and ears. */
async function twoLooks(picture: Picture, face: FaceStudy, area: Box, contentFolder: string): Promise<BodyParts> {
  const scale = Math.min(1, seenSize / face.size)
  const [width, height] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)]
  const person = await bodyPartsIn(picture, area, width, height, contentFolder)
  const close = around(face, picture, 1.15, 1.2, 1.2)
  const [w, h] = [Math.ceil(close.width * scale), Math.ceil(close.height * scale)]
  const head = await bodyPartsIn(picture, close, w, h, contentFolder)
  const [left, top] = [Math.floor((close.x - area.x) * scale), Math.floor((close.y - area.y) * scale)]
  const fade = face.size * scale * 0.25
  for (const kind of Object.keys(person) as (keyof BodyParts)[]) {
    for (let y = 0; y < h && top + y < height; y++) {
      for (let x = 0; x < w && left + x < width; x++) {
        const rim = Math.min(
          close.x > area.x ? x : fade,
          close.y > area.y ? y : fade,
          close.x + close.width < area.x + area.width ? w - x : fade,
          close.y + close.height < area.y + area.height ? h - y : fade,
        )
        const at = (top + y) * width + left + x
        person[kind][at]! += (head[kind][y * w + x]! - person[kind][at]!) * 0.65 * smooth(0, fade, rim)
      }
    }
    person[kind] = stretchedValues(person[kind], width, height, area.width, area.height)
  }
  return person
}

/** Where others stand near, only what belongs to this person counts. */
async function ownShare(study: Study, face: FaceStudy, contentFolder: string): Promise<Values | null> {
  const { faces, profiles = [], picture } = study
  const heads = [
    ...faces.filter((other) => other !== face).map(({ centre }) => centre),
    ...profiles.map(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 })),
  ]
  const isNear = ({ x, y }: { x: number; y: number }) =>
    Math.abs(x - face.centre.x) < face.size * 3.2 && Math.abs(y - face.centre.y) < face.size * 4.5
  if (!heads.some(isNear)) return null
  const { people } = await personMasks(picture, contentFolder)
  return personWith(people, face)?.mask ?? null
}

function colourOf(picture: Picture, mask: Values, least = 30): Colour | null {
  const sure: number[] = []
  for (let at = 0; at < mask.length; at++) if (mask[at]! > 0.9) sure.push(at)
  if (sure.length < least) return null
  const step = Math.max(1, Math.floor(sure.length / 4000))
  return medianOf(
    sure
      .filter((_, index) => index % step === 0)
      .map((at): Colour => [picture.red[at]!, picture.green[at]!, picture.blue[at]!]),
  )
}

/** The darker half of what the mask holds: hairs, without the skin between them. */
function darkOf(picture: Picture, mask: Values): Colour {
  const found: Colour[] = []
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 0.8) found.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
  found.sort((one, other) => one[0] + one[1] + one[2] - other[0] - other[1] - other[2])
  return found.length > 8 ? medianOf(found.slice(0, found.length >> 1)) : [0.25, 0.18, 0.13]
}
