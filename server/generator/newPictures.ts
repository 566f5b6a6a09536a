/*
 * Turns a prompt into a still picture, or a company's details into a logo. For a picture it first
 * settles whether words have to stand below the scene: if so, the scene is drawn at the size the
 * card hands over, otherwise at the full size. The scene itself comes from `newScene` when that
 * yields one, else from a planned stage that is finished, given its weather and then its look.
 * Films of scenes share `expectScene` and `lookOf`, so a change to either reaches them too.
 */
import { onCard } from '@server/generator/illustrated/card'
import { greetingIn } from '@server/generator/illustrated/greetings'
import { drawnPicture, newScene, wantsPhoto } from '@server/generator/illustrated/newScene'
import type { Size } from '@server/generator/illustrated/pen'
import { asked } from '@server/generator/illustrated/sentence'
import { writtenIn } from '@server/generator/illustrated/signs'
import { logoOf } from '@server/generator/logos/logo'
import { type Look, looked } from '@server/generator/looks/looks'
import { resized } from '@server/generator/pixels/picture'
import { attemptOf, type Order, sizeOf } from '@server/generator/request'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import { ideaInEnglish } from '@server/generator/words/languages'
import { looks, places, subjects, times, weathers } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import { unknownWish } from '@server/jobs/generator'
import { textOf } from '@server/values'

/** A picture of the scene that a sentence describes. */
export async function newPicture(order: Order): Promise<Edited> {
  const { prompt, output } = order.step
  const size = sizeOf(output, false)
  // "A sign that says I love you" carries the greeting itself.
  const said = writtenIn(prompt) ? undefined : greetingIn(prompt)
  const greeting = ideaInEnglish(prompt) ? undefined : (said ?? captionIn(prompt))
  if (!greeting) return pictured(order, size)
  // The callback hands `onCard` a picture alone, so the rest of the result, such as `missing` and
  // `drawing`, is kept here for the return below.
  let drawn: Edited | undefined
  const picture = await onCard(greeting, size, async (inner) => {
    drawn = await pictured(order, inner)
    return drawn.picture
  })
  // What the card spells out is not reported as missing, whatever its case: under "Happy Birthday"
  // a missing "birthday" is dropped.
  const isWritten = (words: string) => greeting.toLowerCase().includes(words.toLowerCase())
  return { ...drawn, picture, missing: drawn?.missing?.filter((words) => !isWritten(words)) }
}

/** Words that nothing in the picture could carry stand below it. */
function captionIn(prompt: string): string | undefined {
  const { said, nouns } = asked(prompt)
  return nouns.some(({ inscription }) => inscription?.name) ? undefined : said
}

async function pictured({ request, step: { prompt } }: Order, { width, height }: Size): Promise<Edited> {
  const attempt = attemptOf(request)
  const drawn = newScene(prompt, attempt)
  if (drawn) return drawnPicture(drawn, { width, height })
  const wish = readWish(writtenIn(prompt)?.rest ?? prompt)
  const plan = planScene(wish, attempt)
  // Throws for an unknown wish before the stage is rendered, which is the larger work.
  expectScene(wish)
  // Drawn larger than needed: leaves, windows and stars need the finer edges.
  const modelled = plan.place === 'room' || plan.place === 'studio'
  // A 1000 by 800 picture is rendered at 1600 by 1280 and then reduced, one of 2000 by 1000 at
  // 2500 by 1250. Rooms and studios are rendered at their final size.
  const scale = modelled ? 1 : Math.max(width, height) > 1500 ? 1.25 : 1.6
  const large = await stageOf(plan).frame(Math.round(width * scale), Math.round(height * scale), 0)
  const scene = finished(await resized(large, width, height), plan.seed, { grainy: modelled ? 0.004 : 0.009 })
  const look = lookOf(wish, plan.place)
  // Indoors the planned weather is overruled by clear. The look comes last, so that it covers the
  // weather as well.
  const outside = withWeather(scene, modelled ? 'clear' : plan.daylight.weather, plan.seed, 0)
  const picture = look ? looked(outside, look, plan.seed) : outside
  return { picture, missing: wish.missing(), drawing: wantsPhoto(prompt) }
}

/** A picture of something else would only disappoint: at least a place, a thing, a mood or a manner has to be known. */
export function expectScene(wish: Wish): void {
  const missing = wish.missing()
  const known = [places, subjects, times, weathers, looks].some((words) => wish.find<string>(words) !== undefined)
  // Both must hold: a sentence without missing words passes even if none of the five vocabularies
  // knows it.
  if (missing.length && !known) throw unknownWish(missing)
}

/** Looks that a scene already brings along would be put on twice. */
export const lookOf = (wish: Wish, place: string): Look | undefined => {
  const look = wish.find(looks)
  return (look === 'neon' && (place === 'city' || place === 'skyline')) || (look === 'toy' && place === 'studio')
    ? undefined
    : look
}

export async function newLogo({ request }: Order): Promise<Edited> {
  const { prompt, style_prompt: style, company_name: name, keywords, version } = request.parameters
  const text = (value: unknown) => textOf(value).trim()
  // A version that is no number counts as 0, and each further attempt moves on by one: version "3"
  // at attempt 1 asks for 4.
  const { picture, fits } = await logoOf({
    description: text(prompt),
    keywords: Array.isArray(keywords) ? keywords.map(text) : [],
    style: text(style),
    name: text(name),
    version: (Number(version) || 0) + attemptOf(request),
  })
  return { picture, standIn: !fits }
}
