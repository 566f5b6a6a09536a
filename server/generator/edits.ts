import { littleFigureOf } from '@server/generator/characters/littleFigure'
import { aged } from '@server/generator/faces/age'
import { withBeard } from '@server/generator/faces/beard'
import { expressed } from '@server/generator/faces/expressions'
import { withGlasses } from '@server/generator/faces/glasses'
import { withHair } from '@server/generator/faces/hair'
import { type FaceStudy, mainFace, partsOf, type Study, studied } from '@server/generator/faces/study'
import { faceAt, swapped } from '@server/generator/faces/swap'
import { looked } from '@server/generator/looks/looks'
import { newOutfit, recloaked } from '@server/generator/people/clothes'
import { usualColours } from '@server/generator/people/costumes'
import { headOf } from '@server/generator/people/head'
import { lightPlans, relighted } from '@server/generator/people/lighting'
import { bust } from '@server/generator/people/portrait'
import { blended, over } from '@server/generator/pixels/blend'
import { fromHsl, graded, greyOf, hex } from '@server/generator/pixels/colour'
import { mapPlanes, type Picture, resized } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { blurred, clamp, luminanceOf, smooth } from '@server/generator/pixels/values'
import { colourised, isGrey } from '@server/generator/repair/colourise'
import { enhanced, enlargedPortrait } from '@server/generator/repair/enhance'
import { restored } from '@server/generator/repair/restore'
import { withSky } from '@server/generator/repair/sky'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import {
  beards,
  costumes,
  expressions,
  frames,
  lights,
  looks,
  patterns,
  places,
  times,
  weathers,
} from '@server/generator/words/vocabulary'
import { ageIn, readWish, type Wish } from '@server/generator/words/wish'

export interface Edited {
  picture: Picture
  /** Something that was asked for could not be done, or only roughly. */
  standIn: boolean
}

/** What edits of one job share. */
export interface Workshop {
  contentFolder: string
  seed: number
  /** Further pictures that were sent along. */
  others: Picture[]
  /** The face that a person tapped, in shares of the picture; else the largest one. */
  point?: { x: number; y: number }
}

export function chosenFace(study: Study, point: Workshop['point']): FaceStudy | undefined {
  const { width, height } = study.picture
  return (point && faceAt(study, { x: point.x * width, y: point.y * height })) ?? mainFace(study)
}

/** Changes a photo as a sentence asks. Each part of the sentence that is understood is done, one after the other. */
export async function editedByWords(picture: Picture, prompt: string, shop: Workshop): Promise<Edited> {
  const wish = readWish(prompt)
  const seed = seedOf(wish.text, shop.seed)
  let study = await studied(picture, shop.contentFolder)
  let done = 0
  /** Landmarks and masks stay good for as long as nothing has moved. */
  const next = async (result: Picture | null | undefined, moved = false) => {
    if (!result) return
    done++
    study = moved
      ? await studied(result, shop.contentFolder)
      : { ...study, picture: result, light: luminanceOf(result) }
  }
  const face = () => chosenFace(study, shop.point)
  const withFace = async (work: (one: FaceStudy) => Picture | null | Promise<Picture | null>, moved = false) => {
    const one = face()
    if (one) await next(await work(one), moved)
  }

  if (shop.others.length && wish.has('swap', 'face')) {
    const other = await studied(shop.others[0]!, shop.contentFolder)
    const theirs = mainFace(other)
    if (theirs) await withFace((one) => swapped(other, theirs, study, one))
  } else if (shop.others.length && wish.has('together', 'add', 'join', 'beside', 'next', 'couple', 'friend')) {
    await next(await together(study, await studied(shop.others[0]!, shop.contentFolder), seed), true)
  }
  if (wish.has('figurine', 'figure', 'toy', 'funko', 'action-figure', 'bobblehead')) {
    const one = face()
    if (one)
      return {
        picture: await littleFigureOf({ study, face: one }, shop.contentFolder, seed, seed % 12),
        standIn: false,
      }
  }
  if (wish.has('remove-background', 'transparent', 'cutout', 'cut-out', 'background-removal', 'no-background')) {
    return { picture: { ...study.picture, alpha: study.person }, standIn: false }
  }
  if (wish.has('restore', 'repair', 'scratches', 'damaged')) await next(await restored(study.picture, seed))
  if (
    wish.has('colorize', 'colourise', 'colorise', 'colourize') ||
    (wish.has('color', 'colour') && isGrey(study.picture))
  )
    await next(colourised(study, seed))

  const years = ageIn(prompt)
  if (years !== undefined && face() && !wish.has('film', 'photo-from'))
    await withFace((one) => aged(study, one, partsOf(study, one), years, seed), true)
  const mood = wish.find(expressions)
  if (mood) await withFace((one) => expressed(study, one, mood), true)
  if (wish.has('hair', 'hairstyle', 'haircut', 'blonde', 'brunette', 'redhead'))
    await withFace((one) => hairByWords(study, one, wish, seed).picture)
  if (wish.has('beard', 'moustache', 'mustache', 'stubble', 'goatee'))
    await withFace((one) => withBeard(study, one, wish.find(beards) ?? 'full', seed))
  if (wish.has('glasses', 'sunglasses', 'spectacles', 'goggles'))
    await withFace((one) => glassesByWords(study, one, wish))
  const costume = wish.find(costumes)
  if (costume || wish.has('clothes', 'outfit', 'jacket', 'coat', 'wear', 'wearing', 'dressed'))
    await withFace(async (one) => (await clothesByWords(study, one, wish)).picture)

  const weather = wish.find(weathers)
  const named = wish.find(places)
  // "Make it snow" wants flakes in this photo, not another place.
  const place =
    named === 'snow' && weather === 'snow' && !wish.has('mountain', 'landscape', 'background', 'winter')
      ? undefined
      : named
  if (place && place !== 'clouds' && study.person.some((value) => value > 0.9))
    await next(await placedIn(study, wish, seed))
  else if (wish.has('background') && wish.colours[0]) await next(plainBehind(study, wish.colours[0]))
  else if (wish.has('blur', 'bokeh', 'blurred', 'blurry')) await next(softBehind(study))
  else if (wish.has('sky') || (!place && wish.find(times) && !wish.has('light', 'lighting'))) {
    const plan = planScene(wish)
    await next(withSky(study, plan.daylight, seed).picture)
  }
  if (wish.has('light', 'lighting', 'lit', 'spotlight')) {
    const light = wish.find(lights)
    if (light) await next(relighted(study, lightPlans[light], seed))
  }
  if (weather && weather !== 'clear' && weather !== 'cloudy') await next(withWeather(study.picture, weather, seed, 0))

  const tuned = tunedByWords(study.picture, wish)
  if (tuned) await next(tuned)
  if (wish.has('sharpen', 'sharper', 'enhance', 'quality', 'clearer', 'upscale', 'unblur'))
    await next(await enhanced(study.picture, 1))
  const look = wish.find(looks)
  if (look) await next(looked(study.picture, look, seed))

  if (done) return { picture: study.picture, standIn: !wish.understood() }
  // Nothing was understood: a careful improvement, which says that it is not what was asked for.
  return { picture: looked(study.picture, 'vivid', seed), standIn: true }
}

export function hairByWords(study: Study, face: FaceStudy, wish: Wish, seed: number): Edited {
  const [colour, ends] = wish.colours
  const asked = {
    colour,
    ends: wish.has('ombre', 'balayage', 'ends', 'tips', 'dip') ? (ends ?? hex('#e3c07a')) : undefined,
    long: wish.has('long', 'extensions', 'braids'),
    waves: wish.has('wavy', 'curly', 'waves', 'curls', 'afro'),
    volume: wish.has('volume', 'afro', 'big', 'voluminous', 'blowout'),
  }
  const cut = wish.has(
    'short',
    'bob',
    'pixie',
    'buzz',
    'bald',
    'bun',
    'ponytail',
    'fringe',
    'bangs',
    'mohawk',
    'straight',
    'undercut',
    'updo',
    'braid',
    'dreadlocks',
    'mullet',
    'slicked',
  )
  const known = asked.colour || asked.long || asked.waves || asked.volume
  return {
    picture: withHair(
      study,
      face,
      known ? asked : { volume: true, colour: fromHsl((seed % 12) / 160 + 0.05, 0.5, 0.34) },
      seed,
    ),
    standIn: cut || !known,
  }
}

export function glassesByWords(study: Study, face: FaceStudy, wish: Wish): Promise<Picture> {
  const frame = wish.find(frames) ?? 'square'
  const sun =
    wish.has('sunglasses', 'sun', 'dark', 'shades', 'mirrored', 'tinted') || frame === 'aviator' || frame === 'sport'
  const [colour, lens] = wish.colours
  const usual = {
    round: '#b58f3c',
    aviator: '#c9a24a',
    square: '#1d1d20',
    cat: '#7c2636',
    heart: '#d8305c',
    sport: '#22262c',
  }[frame]
  return withGlasses(study, face, {
    frame,
    colour: colour ?? hex(usual),
    lens: sun ? (lens ?? hex(frame === 'heart' ? '#7a1238' : '#1b1d22')) : null,
  })
}

export async function clothesByWords(study: Study, face: FaceStudy, wish: Wish): Promise<Edited> {
  const costume = wish.find(costumes)
  const usual = costume && usualColours[costume]
  const colour = wish.colours[0] ?? usual ?? fromHsl((seedOf(wish.text) % 24) / 24, 0.5, 0.4)
  if (costume && costume !== 'shirt') {
    const outfit = await newOutfit(study, face, costume, colour)
    if (outfit) return { picture: outfit, standIn: false }
  }
  return {
    picture: recloaked(study, face, colour, wish.find(patterns) ?? 'plain'),
    standIn: costume !== undefined && costume !== 'shirt',
  }
}

/** The people of the photo in another place, in its light. */
async function placedIn(study: Study, wish: Wish, seed: number): Promise<Picture> {
  const { picture, person } = study
  const { width, height } = picture
  const plan = planScene(wish, seed % 3)
  const scene = await stageOf({ ...plan, subjects: plan.subjects.filter((subject) => subject !== 'person') }).frame(
    width,
    height,
    0,
  )
  const spread = Math.max(width, height) / 500
  const behind = finished(
    mapPlanes(scene, (plane) => blurred(plane, width, height, spread)),
    seed,
    { grainy: 0.006 },
  )
  const { ambient, sun, time } = plan.daylight
  const dark = { day: 0, dawn: -0.05, sunset: -0.1, dusk: -0.4, night: -0.6 }[time]
  const tone = (colour: readonly number[]) =>
    colour.map((value) => 0.5 + (value - (colour[0]! + colour[1]! + colour[2]!) / 3) * 0.5) as unknown as [
      number,
      number,
      number,
    ]
  const people = graded(picture, { exposure: dark, tint: 0.28, shadows: tone(ambient), lights: tone(sun) })
  return blended(behind, people, person)
}

function plainBehind({ picture, person }: Study, colour: readonly [number, number, number]): Picture {
  const { width, height } = picture
  let index = 0
  return mapPlanes(picture, (plane) => {
    const tone = colour[index++]!
    return plane.map((value, at) => {
      const [x, y] = [(at % width) / width, Math.floor(at / width) / height]
      const light = 1.12 - Math.sqrt((x - 0.3) ** 2 + (y - 0.25) ** 2) * 0.42
      return clamp(value * person[at]! + tone * light * (1 - person[at]!))
    })
  })
}

/** A shallow depth of field; people stay sharp, and their colours do not bleed into the background. */
export function softBehind({ picture, person }: Study): Picture {
  const { width, height } = picture
  const spread = Math.max(width, height) / 70
  const free = person.map((value) => 1 - smooth(0.02, 0.5, value))
  const weight = blurred(free, width, height, spread)
  const soft = mapPlanes(picture, (plane) => {
    // Bright points spread more, as through a real lens.
    const lights = blurred(
      plane.map((value, at) => Math.max(0, value) ** 2.2 * free[at]!),
      width,
      height,
      spread,
    )
    return lights.map((value, at) => (Math.max(0, value) / Math.max(0.01, weight[at]!)) ** (1 / 2.2))
  })
  return blended(soft, picture, person)
}

/** The person of another photo, set behind the shoulder of the one in this photo, at the same scale. */
async function together(study: Study, other: Study, seed: number): Promise<Picture | null> {
  const [face, theirs] = [mainFace(study), mainFace(other)]
  if (!face || !theirs) return null
  const { width, height } = study.picture
  const side = face.centre.x > width / 2 ? -1 : 1
  const chin = face.at(152)
  // Photos mostly end below the chin; the guest gets shoulders and clothes that go on to the lower edge.
  const head = headOf(other, theirs, Math.round(face.size * 0.97))
  const beside = { x: chin.x + side * face.size * 1.95, y: chin.y + face.size * 0.12 }
  const light = { key: [1.08, 1.02, 0.95], fill: [0.5, 0.54, 0.6] } as const
  const skin = partsOf(other, theirs).skinColour
  const guest = await bust(head, 'shirt', fromHsl((seed % 12) / 12, 0.45, 0.4), skin, light, width, height, beside)
  const near = study.person.map(
    (value, at) => value * smooth(1.7, 1.3, Math.abs((at % width) - face.centre.x) / face.size),
  )
  return blended(over(study.picture, guest), study.picture, near)
}

function tunedByWords(picture: Picture, wish: Wish): Picture | null {
  const grade = {
    exposure: wish.has('brighter', 'brighten', 'lighter', 'lighten') ? 0.45 : wish.has('darker', 'darken') ? -0.5 : 0,
    contrast: wish.has('contrast', 'punchy') ? 1.3 : 1,
    saturation: wish.has('saturated', 'saturation', 'colorful', 'colourful')
      ? 1.4
      : wish.has('muted', 'desaturated', 'pale')
        ? 0.6
        : 1,
    warmth: wish.has('warmer') ? 0.5 : wish.has('colder', 'cooler', 'cool') ? -0.5 : 0,
    vignette: wish.has('vignette') ? 0.6 : 0,
  }
  if (wish.has('monochrome', 'greyscale', 'grayscale', 'black-and-white'))
    return graded(greyOf(picture), { ...grade, contrast: 1.15 })
  const changed = grade.exposure || grade.contrast !== 1 || grade.saturation !== 1 || grade.warmth || grade.vignette
  return changed ? graded(picture, grade) : null
}

/** Portraits that come as small crops leave in a size worth looking at. */
export async function portraitSize(picture: Picture): Promise<Picture> {
  const longer = Math.max(picture.width, picture.height)
  if (longer > 1600) {
    return resized(picture, Math.round((picture.width * 1600) / longer), Math.round((picture.height * 1600) / longer))
  }
  return longer >= 1000 ? picture : enlargedPortrait(picture, 1024 / longer)
}
