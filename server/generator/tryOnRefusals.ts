/*
 * Checks every entry of the try-on catalogues against one photo and keeps, under the entry's path,
 * the error code that stands in its way; entries that work are left out of the result. The person
 * is looked for once and handed to the checks of hair, face and clothes. Without a person, hair,
 * make-up and retouches all answer 'no_face', while clothes and nails are still looked for in the
 * photo itself.
 */
import { hiddenHair, takesColour } from '@server/generator/faces/hair'
import { type KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { measuredWith } from '@server/generator/faces/measured'
import { type HaircutName, noHaircut, whyNot } from '@server/generator/hair/haircuts'
import { nailLooks } from '@server/generator/nails/looks'
import { nailsOn } from '@server/generator/nails/nails'
import { type Picture, toPixels } from '@server/generator/pixels/picture'
import { garmentIn, whyNoBrightEyes } from '@server/generator/tryOn'
import { hairColours, haircuts, makeUps, outfits, pathOf, retouches } from '@server/generator/tryOnStyles'
import { showsHair } from '@server/generator/wornByWords'
import { GenerationError } from '@server/jobs/generator'
import { seenEyes } from '@/engine/vision/face/eyes'
import { showsTeeth } from '@/engine/vision/face/whitening'
import type { GenerationErrorCode } from '@/jobs/jobErrors'

type Code = GenerationErrorCode | null

/** In squares of the face's size. */
const leastClothes = 0.25

/** What the largest person of a photo cannot try on, and why, by the catalogue paths of the entries. */
export async function styleRefusals(photo: Picture): Promise<Record<string, GenerationErrorCode>> {
  const codes: [area: string, id: string, code: Code][] = []
  // codeOf cannot wait for anything, so whatever is asynchronous has to be worked out before tell
  // is called. Null codes are queued too and dropped at the end.
  const tell = (area: string, ids: object, codeOf: (id: string) => Code) => {
    for (const id of Object.keys(ids)) codes.push([area, id, codeOf(id)])
  }
  const person = await somebodyIn(photo)
  const cuts = person && (await cutRefusals(person))
  const hasHair = person && (await showsHair(person))
  const face = person && (await faceRefusals(person))
  tell('hair', haircuts, (id) => (cuts ? cuts.get(haircuts[id]!)! : 'no_face'))
  // One code for all hair colours at once; only when it is null does each colour get its own check
  // below.
  const hidden = !person ? 'no_face' : !hasHair ? 'no_hair' : ((await hiddenHair(person))?.errorCode ?? null)
  const pale = new Set<string>()
  if (person && !hidden)
    for (const [id, colour] of Object.entries(hairColours)) if (!(await takesColour(person, colour))) pale.add(id)
  tell('hair', hairColours, (id) => hidden ?? (pale.has(id) ? 'dark_hair' : null))
  const dress = await dressRefusal(photo, person)
  tell('clothes', outfits, () => dress)
  const hasNails = (await nailsOn(photo)).length > 0
  tell('nails', nailLooks, () => (hasNails ? null : 'no_nails'))
  // The id decides: 'cat-eye' and 'rose-eyes' need visible eyes, while 'smoky' or 'red-lips' need
  // only a face.
  tell('makeup', makeUps, (id) => (face ? (/eye/.test(id) ? face.eyes : null) : 'no_face'))
  tell('retouch', retouches, (id) => {
    const { teeth, eyes } = retouches[id]!
    return face ? (teeth ? face.teeth : eyes ? face.brightEyes : null) : 'no_face'
  })
  return Object.fromEntries(codes.flatMap(([area, id, code]) => (code ? [[pathOf(area, id), code]] : [])))
}

/**
 * Only 'no_face' turns into null; any other failure ends the whole check.
 */
async function somebodyIn(photo: Picture): Promise<KnownPerson | null> {
  try {
    return await personIn(photo, undefined, 'figure')
  } catch (error) {
    if (error instanceof GenerationError && error.errorCode === 'no_face') return null
    throw error
  }
}

/** Also somebody who is seen from the side can change clothes. */
async function dressRefusal(photo: Picture, person: KnownPerson | null): Promise<Code> {
  if (person) {
    // The limit grows with the face: at a size of 100 the clothes must add up to at least 100² *
    // 0.25 = 2500.
    const clothes = (await person.looseParts()).clothes.reduce((sum, value) => sum + value, 0)
    if (clothes < person.face.size ** 2 * leastClothes) return 'no_clothes'
  }
  try {
    return (await garmentIn(photo)) ? null : 'no_clothes'
  } catch (error) {
    if (error instanceof GenerationError) return error.errorCode
    throw error
  }
}

async function cutRefusals(person: KnownPerson): Promise<Map<HaircutName, Code>> {
  const refusals = new Map<HaircutName, Code>()
  for (const cut of Object.values(haircuts)) {
    const reason = await whyNot(person, cut)
    // The error is built for its code and not thrown, so one impossible cut does not stop the
    // others.
    refusals.set(cut, reason && noHaircut(reason).errorCode)
  }
  return refusals
}

async function faceRefusals(person: KnownPerson): Promise<{ teeth: Code; eyes: Code; brightEyes: Code }> {
  const { study, face: own } = person
  const { eyeWear } = await person.headWear()
  const [part, face] = [toPixels(study.picture), measuredWith(study, own)]
  // Glasses count as hiding the eyes only when they are dark.
  const eyes = seenEyes(part, face).length && !eyeWear?.isDark ? null : 'eyes_hidden'
  // Hidden eyes outrank the other reasons against brighter eyes, which are asked for only when the
  // eyes can be seen.
  return {
    teeth: showsTeeth(part, face) ? null : 'no_teeth',
    eyes,
    brightEyes: eyes ?? whyNoBrightEyes(part, face),
  }
}
