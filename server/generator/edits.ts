import { changedFaces, colouredPart } from '@server/generator/byWords/appearance'
import { bared } from '@server/generator/byWords/bared'
import { Bench } from '@server/generator/byWords/bench'
import { captioned, captionIn } from '@server/generator/byWords/caption'
import { extrasIn, onAnimal } from '@server/generator/byWords/extras'
import { changedPlace } from '@server/generator/byWords/place'
import { exchanged, notSeen, removed } from '@server/generator/byWords/removed'
import { retouched } from '@server/generator/byWords/retouched'
import { moved } from '@server/generator/byWords/whoIsMeant'
import { noFace } from '@server/generator/faces/chosen'
import { personOf } from '@server/generator/faces/knownPerson'
import { type FaceStudy, headsIn, mainFace, type Study, studied } from '@server/generator/faces/study'
import { swapped } from '@server/generator/faces/swap/swap'
import { littleFigureOf } from '@server/generator/figures/littleFigure'
import { subjectOf } from '@server/generator/found'
import { asDrawnFilm } from '@server/generator/looks/drawnFilm'
import { inOwnColours } from '@server/generator/looks/inOwnColours'
import { type Look, looked } from '@server/generator/looks/looks'
import { inColourOfNature, natureIn } from '@server/generator/looks/nature'
import { lightened } from '@server/generator/models/photos'
import { changedThings } from '@server/generator/named'
import { joined } from '@server/generator/people/arranged'
import { beforeWall } from '@server/generator/people/setting'
import { blended } from '@server/generator/pixels/blend'
import { graded, greyOf } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { colourised, isGrey } from '@server/generator/repair/colourise'
import { clearer } from '@server/generator/repair/enhance'
import { inMoreLight } from '@server/generator/repair/levels'
import { restored } from '@server/generator/repair/restore'
import { inEnglish } from '@server/generator/words/languages'
import { type Asked, askedFor } from '@server/generator/words/meaning/asked'
import { isFamiliar } from '@server/generator/words/meaning/meant'
import { thingAsked } from '@server/generator/words/meaning/things'
import { expressions, looks, orders, type Part, parts, removing } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import type { Edited, Workshop } from '@server/generator/workshop'
import { unknownWish } from '@server/jobs/generator'
import { mix, smoothStep } from '@/platform/numbers'

/** "It is my birthday today" asks for nothing. */
const smallTalk =
  /^\W*(?:(?:and|but|because|since|as) )?(?:it|this|that|today|tomorrow|i|we|he|she|they|my \w+)(?:['’](?:s|m|re)| is| am| are| was| were| have| has| love| likes?| turns?)\b/i

/** Cool sunglasses are no cool light. */
const praise =
  /\bcool (?=(?:[\w-]+ )?(?:(?:sun)?glasses|shades|hat|cap|beanie|headphones|crown|jacket|shirt|outfit|clothes|haircut|beard|moustache)\b)/gi

/** Changes a photo as a sentence asks. Whatever it does not name stays as it is. */
export async function editedByWords(picture: Picture, written: string, shop: Workshop): Promise<Edited> {
  const caption = captionIn(written)
  if (!caption) return changedByWords(picture, written, shop)
  const isAlone = !readWish(caption.rest).meant().length
  const before = isAlone ? { picture } : await changedByWords(picture, caption.rest, shop)
  return { ...before, picture: await captioned(before.picture, caption) }
}

async function changedByWords(picture: Picture, written: string, shop: Workshop): Promise<Edited> {
  const prompt = written.replace(praise, '')
  const bench = new Bench(await studied(picture), shop, seedOf(readWish(prompt).text, shop.seed))
  let done = false
  const nature = natureIn(prompt)
  if (nature) {
    done = await bench.put(await inColourOfNature(bench.study, nature))
    if (!done) throw unknownWish([nature.written])
  }
  const extras = extrasIn(prompt)
  const undone: string[] = []
  for (const extra of extras) {
    if (await extra.put(bench)) done = true
    else undone.push(extra.written.trim())
  }
  if (!done && undone.length && !bench.study.faces.length) throw noFace()
  const others = extras.reduce((left, { written }) => left.replace(written, ''), prompt)
  const rest = nature ? inEnglish(others).replace(nature.written, '') : others
  if ((done || extras.length) && !readWish(rest).meant().length) {
    if (!done) throw unknownWish(undone)
    return { picture: bench.study.picture, missing: undone }
  }
  const asked = askedFor(rest)
  const missing: string[] = [...undone, ...asked.missing]
  for (const { english, written } of asked.parts.flatMap(withException)) {
    await bench.settled()
    const wish = readWish(english, prompt)
    if (wish.has('keep')) {
      if (bench.coloured && !(await keptColours(bench, bench.coloured, wish))) missing.push(...wish.meant())
      continue
    }
    const isDone = await changed(bench, wish)
    if (!isDone && done && smallTalk.test(english)) continue
    done ||= isDone
    // "A photo of my grandma" has her in it already.
    const isStrange = (words: string) => words.split(' ').some((word) => !isFamiliar(word))
    const undone = [...(isDone ? wish.missing().filter(isStrange) : thingsOf(wish)), ...bench.unmet.splice(0)]
    // Told in the person's own words, and not in those that they were put into.
    const isOwn = undone.every((words) => prompt.toLowerCase().includes(words.toLowerCase()))
    missing.push(...(isOwn ? undone : [written]))
  }
  const isAboutSomebody = asked.parts
    .map(({ english }) => readWish(english))
    .some(
      (wish) =>
        wish.has(...orders.teeth) ||
        wish.find(expressions) !== undefined ||
        wish.all(parts).some((part) => ['hair', 'beard', 'glasses', 'lips', 'clothes'].includes(part)),
    )
  if (!done && isAboutSomebody && !bench.study.faces.length) throw noFace()
  if (!done && bench.refusal) throw bench.refusal
  if (!done && missing.length) throw unknownWish(eachOnce(missing))
  // "Make it nicer" names nothing: then it is the light that makes a photo nicer.
  if (!done) await bench.put(await lightened(bench.study.picture))
  return {
    picture: bench.study.picture,
    missing: eachOnce(missing),
    drawing: bench.drawing || undefined,
    cropped: bench.cropped || undefined,
  }
}

/** "Remove" is known well enough: what a refusal tells is the thing that was to go. */
function thingsOf(wish: Wish): string[] {
  const words = wish.meant()
  const things = words.filter((word) => !removing.includes(word))
  return things.length ? things : words
}

/** "Black and white except the red car" is two wishes: what comes last keeps its colours. */
function withException({ english, written }: Asked['parts'][number]): Asked['parts'] {
  const [, all, kept] = /^(.*?)\b(?:except|apart|but|(?:with )?only)\b(.+)$/i.exec(english) ?? []
  return all && kept && readWish(all).has(...orders.grey)
    ? [
        { english: all, written },
        { english: `keep ${kept}`, written },
      ]
    : [{ english, written }]
}

const keptColours = async (bench: Bench, before: Study, wish: Wish): Promise<boolean> =>
  bench.put(await inOwnColours(bench.study.picture, before, await bench.faces(wish), wish))

/** "Bob" is told with "bob haircut" already. */
const eachOnce = (words: string[]): string[] =>
  [...new Set(words)].filter((one, _, all) => !all.some((other) => other !== one && ` ${other} `.includes(` ${one} `)))

const handing =
  /\b(?:make|let|have) (?:me|us|him|her|them|the \w+) hold\b|\b(?:put|place|add) .*\b(?:in|into) (?:my|our|his|her|their) (?:\w+ )?(?:hands?|arms?)\b/

/** Does what one part of a wish asks for; false when it is nothing that can be done with this photo. */
async function changed(bench: Bench, wish: Wish): Promise<boolean> {
  // "Add the text happy birthday" is about letters, not about a mood.
  if (wish.has(...orders.text)) return false
  // Nothing comes into hands that were busy before.
  if (handing.test(wish.text)) return false
  // Glasses and beards fit people alone.
  if (onAnimal.test(wish.text) && wish.all(parts).some((part) => /^(beard|glasses|hair|lips|clothes)$/.test(part)))
    return false
  if (await bared(bench, wish)) return true
  // Teeth are no things that could be painted.
  if (await retouched(bench, wish)) return true
  const thing = thingAsked(wish.text)
  if (thing) {
    const done = await bench.put(await changedThings(bench.study.picture, thing, wish.colours.at(-1)))
    if (done) wish.has(...wish.text.split(' '))
    else bench.refusal = notSeen()
    return done
  }
  if (wish.has(...removing)) return removed(bench, wish)
  if (await exchanged(bench, wish)) return true
  const isMoved = wish.has(...orders.move) && (await moved(bench, wish))
  const words = wish.all(parts)
  const { picture } = bench.study
  // "Remove the background and make it yellow": what was taken away is meant.
  if (picture.alpha && wish.colours.length && !words.length)
    return bench.put({ ...beforeWall(picture, picture.alpha, wish.colours[0]!), alpha: undefined })
  // "Make her a redhead" is about the hair, too.
  const isHair = !words.includes('hair') && wish.has('blonde', 'brunette', 'redhead')
  const named: Part[] = isHair ? [...words, 'hair'] : words
  const dyedPart = !isMoved && wish.colours.length ? await colouredPart(bench, wish, named) : undefined
  const withOther = bench.shop.others.length > 0 && (await joinedPhotos(bench, wish))
  const faces = await changedFaces(
    bench,
    wish,
    named.filter((part) => part !== dyedPart),
  )
  // An open mouth asks for no lipstick.
  const isMadeUp = dyedPart !== 'lips' && wish.has(...orders.makeup) && (await bench.makeUp(wish))
  const place = await changedPlace(bench, wish, dyedPart === 'background')
  const whole = await changedWhole(bench, wish, named)
  return [isMoved, dyedPart !== undefined, withOther, faces, isMadeUp, place, whole].includes(true)
}

/** Whether a sentence wants something of two photos in one. */
export const joinsPhotos = (prompt: string): boolean => readWish(prompt).has(...orders.swap, ...orders.together)

async function joinedPhotos(bench: Bench, wish: Wish): Promise<boolean> {
  const other = bench.shop.others[0]!
  if (wish.has(...orders.swap) && (await headsIn(other)).faces.length) {
    // The photos are told apart by their places. A face only goes from the second to the first.
    wish.has('second', 'other')
    if (!/\b(?:put|place|paste|copy|take|use)\b.*?\bfaces? \w+ (?:the |my )?first\b/.test(wish.text)) wish.has('first')
    const points = (await bench.faces(wish)).map((face) => bench.shareOf(face))
    if (!points.length) throw noFace()
    return bench.put(await swapped(other, bench.study.picture, points), true)
  }
  if (!wish.has(...orders.together)) return false
  wish.has('first', 'second', 'other', 'both')
  return bench.put(await joined(bench.study, await studied(other)), true)
}

async function changedWhole(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { shop, seed } = bench
  let done = false
  const put = async (picture: Picture | null) => {
    done = (await bench.put(picture)) || done
  }
  if (wish.has(...orders.restore) || named.includes('damage'))
    await put(await restored(bench.study.picture, shop.watch))
  // A grey photo has no colours that could get stronger.
  const wantsColour = wish.has('color', 'colour', ...orders.vivid) && isGrey(bench.study.picture)
  if (wish.has(...orders.colourise) || wantsColour) await put(await colourised(bench.study.picture, seed))
  if (wish.has(...orders.grey)) bench.coloured = bench.study
  // Darker hair asks for no darker photo.
  const isOfPart = named.includes('hair') || named.includes('clothes') || /\bskin\b/.test(wish.text)
  const tuned = isOfPart ? null : tunedByWords(bench.study.picture, wish)
  // "Make the background darker" leaves whoever stands before it alone.
  const isBehind = tuned !== null && named.includes('background') && !wish.has(...orders.blur)
  const front = isBehind ? await subjectOf(bench.study.picture) : null
  const faces = /\bfaces?\b/.test(wish.text) ? await bench.faces(wish) : []
  if (tuned && faces.length) await put(blended(bench.study.picture, tuned, aroundFaces(bench.study, faces)))
  else await put(tuned && front ? blended(tuned, bench.study.picture, front) : tuned)
  if (wish.has(...orders.clearer)) await put(await clearer(bench.study.picture, shop.watch))
  const look = wish.find(looks) ?? (/\b(?:make|turn|as)\b.*\btoys?$/.test(wish.text) ? 'toy' : undefined)
  if (look && !done) done = await bench.put(await inLook(bench, look), look === 'toy')
  return done
}

/** As a lamp beside the camera lights them: little of it reaches what is behind. */
function aroundFaces({ picture: { width }, person }: Study, faces: readonly FaceStudy[]): Values {
  return person.map((own, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const near = faces.map(({ centre, size }) => smoothStep(Math.hypot(x - centre.x, y - centre.y) / size, 1.7, 0.5))
    return Math.max(...near) * mix(0.3, 1, own)
  })
}

/** From such a share of the photo's longer side on a face is somebody that the photo is of. */
const leastSitter = 0.04

async function inLook({ study, seed }: Bench, look: Look): Promise<Picture> {
  const { picture } = study
  if (look === 'anime') return asDrawnFilm(study, seed)
  // A street from above turns into a toy town; somebody who stands before us turns into a toy.
  const face = look === 'toy' ? mainFace(study) : undefined
  return face && face.size > leastSitter * Math.max(picture.width, picture.height)
    ? littleFigureOf(personOf(study, face), seed, seed % 12)
    : looked(picture, look, seed, study)
}

function tunedByWords(picture: Picture, wish: Wish): Picture | null {
  const isBrighter = wish.has(...orders.brighter)
  const light = isBrighter ? 'brighter' : wish.has(...orders.darker) ? 'darker' : undefined
  const grade = {
    contrast: wish.has(...orders.contrast) ? 1.3 : 1,
    saturation: wish.has(...orders.vivid) ? 1.4 : wish.has(...orders.muted) ? 0.6 : 1,
    warmth: wish.has(...orders.warmer) ? 0.9 : wish.has(...orders.colder) ? -0.9 : 0,
    vignette: wish.has(...orders.vignette) ? 0.6 : 0,
  }
  const seen = light ? inMoreLight(picture, light) : picture
  if (wish.has(...orders.grey)) return graded(greyOf(seen), { ...grade, contrast: 1.15 })
  const changed = grade.contrast !== 1 || grade.saturation !== 1 || grade.warmth || grade.vignette
  return changed ? graded(seen, grade) : light ? seen : null
}
