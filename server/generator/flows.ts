/*
 * Each flow id leads to a function that takes the photo with the person's wishes and resolves to
 * an `Edited`. The entries find a person or study the photo, hand that to an edit from another
 * module, and wrap a bare picture with `exact`; some edits return their own `Edited`, with words
 * they could not serve. `editpaint` alone goes through `paintedInto`, which tries one reading of
 * the words after another and returns at the first that fits. Missing inputs and missing faces are
 * thrown as errors.
 */
import { childhoodOf, childOf } from '@server/generator/childhood/childPortrait'
import { grownUp } from '@server/generator/childhood/parent'
import { editedByWords } from '@server/generator/edits'
import { aged } from '@server/generator/faces/ages/ages'
import { chosenFace, chosenWearer, noFace } from '@server/generator/faces/chosen'
import { moodSheet } from '@server/generator/faces/expressions'
import { closeUp, personIn } from '@server/generator/faces/knownPerson'
import { retaken } from '@server/generator/faces/retake'
import { type FaceStudy, type Study, studied } from '@server/generator/faces/study'
import { littleFigureOf } from '@server/generator/figures/littleFigure'
import { markedThing, middleOf } from '@server/generator/found'
import { seedFor } from '@server/generator/heads/looks'
import { withThings, withWater } from '@server/generator/marked'
import { repainted } from '@server/generator/people/cloth'
import { colouredLamps, lightPlans, relighted } from '@server/generator/people/lighting'
import { blended } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { standingBeside } from '@server/generator/repair/beside'
import { inBetterLight } from '@server/generator/repair/betterLight'
import { withoutMarked } from '@server/generator/repair/brushed'
import { colourised, isGrey } from '@server/generator/repair/colourise'
import { outpainted } from '@server/generator/repair/outpaint'
import { restored } from '@server/generator/repair/restore'
import { noSky, withSky } from '@server/generator/repair/sky'
import { finished } from '@server/generator/scenes/finish'
import { planScene, skyFor, stageOf } from '@server/generator/scenes/scene'
import { beards, lights, parts, places, removing, subjects } from '@server/generator/words/vocabulary'
import { ageIn, readWish } from '@server/generator/words/wish'
import type { Edited, Workshop } from '@server/generator/workshop'
import { beardByWords, clothesByWords, glassesByWords, hairByWords } from '@server/generator/wornByWords'
import { GenerationError } from '@server/jobs/generator'
import type { FlowId } from '@/jobs/flowKinds'

/** What a flow works on. */
export interface FlowMaterial extends Workshop {
  picture: Picture
  /**
   * One value per pixel, row by row, in the size of `picture`: `paintedInto` reads it with the
   * picture's own width and height.
   */
  mask?: Values
  /** The person's own words, without the template around them. */
  words: string
  /**
   * The wanted age and a daughter or son are read from here; the other flows that need text read
   * `words`.
   */
  prompt: string
  /** Counts how often somebody asked for the same again. */
  attempt?: number
}

type Flow = (material: FlowMaterial) => Promise<Edited>

/**
 * Leaves `missing` unset, so it suits edits that have no unserved words to report.
 */
const exact = (picture: Picture): Edited => ({ picture })

/**
 * Throws instead of returning nothing, so callers can use the face without a check.
 */
function faceOf(study: Study, point?: Workshop['point']): FaceStudy {
  const face = chosenFace(study, point)
  if (!face) throw noFace()
  return face
}

/** The backend's own flows, which the bundled templates name by these ids. */
export const flows: Record<FlowId, Flow> = {
  agechanger: async ({ picture, prompt, seed, point }) => {
    // A prompt without an age means 70. An age of 0 would stay 0, since `??` replaces only null
    // and undefined.
    const years = ageIn(prompt) ?? 70
    // An age equal to `grownUp` already takes the ageing path below; only smaller ones become a
    // childhood portrait.
    if (years < grownUp) {
      const sitter = await personIn(picture, point)
      return exact(await childhoodOf(sitter, seedFor(seed, sitter)))
    }
    return closeUp(picture, point, 'mane', async (sitter) => exact(await aged(sitter, years)))
  },
  couplechild: async ({ picture, others, prompt, seed }) => {
    // `picture` is one parent and `others[0]` the second; this is checked before any search for
    // faces.
    if (!others[0])
      throw new GenerationError(404, 'missing_input', 'A child needs the photos of two parents; "image2" was not sent')
    const parents = [await personIn(picture), await personIn(others[0])] as const
    // The pattern has no word limits, so "girls" counts as well; a prompt that matches nothing
    // passes false. The seed is drawn with the first parent.
    return exact(await childOf(parents, /daughter|girl|female/i.test(prompt), seedFor(seed, parents[0])))
  },
  littlefigure: async ({ picture, seed, attempt }) => {
    const sitter = await personIn(picture)
    return exact(await littleFigureOf(sitter, seedFor(seed, sitter), attempt, picture))
  },
  emotions: async ({ picture }) => {
    const { study, face } = await personIn(picture)
    return exact(await moodSheet(study, face))
  },
  // A grey photo gets colours; one that has them already gets better light and 12 percent more
  // saturation instead.
  colorize: async ({ picture, seed }) =>
    exact(
      isGrey(picture) ? await colourised(picture, seed) : graded(await inBetterLight(picture), { saturation: 1.12 }),
    ),
  restoreold: async ({ picture, watch }) => exact(await restored(picture, watch)),
  retake: ({ picture, point }) =>
    closeUp(picture, point, 'bust', async ({ study, face }) => exact(await retaken(study, face))),
  ailighting: async ({ picture, words, seed }) => {
    const wish = readWish(words)
    const light = wish.find(lights)
    const study = await studied(picture)
    const plan = light ? lightPlans[light] : lightPlans.studio
    const { colours } = wish
    const isStudio = !light || light === 'studio'
    // A lamp takes the colour at its own index, then the first colour, then its own: red and blue
    // over three lamps give red, blue, red.
    const coloured = {
      ...plan,
      lamps: plan.lamps.map((lamp, index) => ({ ...lamp, colour: colours[index] ?? colours[0] ?? lamp.colour })),
    }
    // Neon keeps its plan even when colours are named, and so does a wish without colours. With
    // colours, studio light or no named light gets lamps made from them, and other lights keep
    // their lamps in new colours.
    return {
      picture: relighted(
        study,
        light === 'neon' || !colours.length ? plan : isStudio ? colouredLamps(colours) : coloured,
        seed,
      ),
      missing: light || colours.length ? wish.missing() : wish.meant(),
    }
  },
  beard: ({ picture, words, point, seed }) => {
    const wish = readWish(words)
    const beard = wish.find(beards) ?? 'full'
    // Without a named colour `undefined` is passed on.
    return closeUp(picture, point, 'bust', async (person) =>
      exact(await beardByWords(person, beard, seed, wish.colours[0])),
    )
  },
  glasses: ({ picture, words, point }) =>
    closeUp(picture, point, 'bust', async (person) => exact(await glassesByWords(person, readWish(words)))),
  hair: ({ picture, words, point }) =>
    closeUp(picture, point, 'figure', (person) => hairByWords(person, readWish(words))),
  dress: async ({ picture, words, point }) => {
    const study = await studied(picture)
    // `faceOf` runs only when no wearer was found, so the missing face is an error only then.
    return clothesByWords(study, chosenWearer(study, point) ?? faceOf(study, point), readWish(words))
  },
  skypaint: async ({ picture, words, seed }) => {
    // The added word makes a bare "sunset" read as "sunset sky".
    const result = await withSky(await studied(picture), skyFor(readWish(`${words} sky`)), seed)
    if (!result) throw noSky()
    return exact(result)
  },
  editpaint: async ({ picture, mask, words, seed }) => {
    if (!mask) throw new GenerationError(404, 'missing_input', 'Nothing was marked: the input "mask" was not sent')
    return paintedInto(picture, mask, words, seed)
  },
  outpaint: async ({ picture }) => exact(await outpainted(picture)),
}

/** Puts what was asked for into the marked part: nothing, another colour, a thing, a place, or another look. */
async function paintedInto(picture: Picture, mask: Values, words: string, seed: number): Promise<Edited> {
  const { width, height } = picture
  const wish = readWish(words)
  // The blur is 1 pixel up to a width of 600 and grows from there: 4 pixels at 2400. Blending
  // through it leaves no hard line around the brush.
  const soft = blurred(mask, width, height, Math.max(1, width / 600))
  // This comes first, so that a wish to remove a lake does not paint water.
  if (wish.has(...removing, 'nothing', 'empty', 'clean')) return exact(await withoutMarked(picture, mask))
  // A wish that also names a subject goes on to the steps below, so that the subject is not lost
  // to plain water.
  if (wish.has('lake', 'pond', 'river', 'water', 'pool', 'sea', 'ocean') && !wish.find(subjects))
    return { picture: await withWater(picture, soft), missing: wish.missing() }
  const avoid = await standingBeside(picture, mask)
  // "The car blue" is about what is there, "a blue car" is not.
  const isThere = wish.colours.length > 0 && /\b(the|this|that|my|it)\b/.test(wish.text)
  const isWorn = wish.all(parts).some((part) => /^(hair|lips|beard|glasses|clothes)$/.test(part))
  // Recolouring what is there, or changing hair or clothes, must not add a new thing. When
  // `withThings` returns nothing, the next readings are tried.
  const things = isThere || isWorn ? undefined : await withThings(picture, mask, words, seed, avoid)
  if (things) return things
  // The scene is painted in the size of the whole photo, so it fits pixel by pixel, and only its
  // part under the brush is kept.
  if (!isThere && (wish.find(subjects) || wish.find(places))) {
    const scene = finished(await stageOf(planScene(wish)).frame(width, height, 0), seed, { grainy: 0.004 })
    return { picture: blended(picture, scene, soft), missing: wish.missing() }
  }
  // Of several colours the last one counts.
  const colour = wish.colours.at(-1)
  // Whatever the words call it, the brush shows what is meant; but hair, lips and clothes end where they end.
  if (colour && !isWorn) return exact(repainted(picture, await markedThing(picture, soft), colour))
  // Beside a brush "a red shirt" says enough.
  const wanted = words.replace(/^(?:an? )?([a-z-]+) ([a-z-]+)$/i, 'make the $2 $1')
  // "a red shirt" has become "make the shirt red" here. The edit takes a tap on a face, not a
  // mask, so the middle of the mask is turned into one.
  const shop = { seed, others: [], point: await faceAbove(picture, middleOf(mask, width)) }
  // The edit may change more than was marked; blending it back keeps the rest of the photo. Its
  // other fields, such as `missing`, pass through.
  const { picture: edited, ...rest } = await editedByWords(picture, wanted, shop)
  return { picture: blended(picture, edited, soft), ...rest }
}

/** Whose hair or shirt lies at a place, as a tap on their face. */
async function faceAbove(picture: Picture, { x, y }: Point): Promise<Workshop['point']> {
  const { faces } = await studied(picture)
  // Height counts a third, since clothes hang below their face: one 300 pixels above is 100 away
  // and wins over one 150 to the side.
  const away = ({ centre }: FaceStudy) => Math.hypot(centre.x - x, (centre.y - y) / 3)
  // `toSorted` works on a copy, so the study keeps its own order of faces.
  const [nearest] = faces.toSorted((one, other) => away(one) - away(other))
  // Without faces this is undefined. Otherwise pixels become shares of the picture: 300 of a width
  // of 1200 gives 0.25.
  return nearest && { x: nearest.centre.x / picture.width, y: nearest.centre.y / picture.height }
}
