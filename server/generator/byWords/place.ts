import type { Bench } from '@server/generator/byWords/bench'
import { comingAlong } from '@server/generator/byWords/comingAlong'
import { peopleMeant } from '@server/generator/byWords/whoIsMeant'
import type { Study } from '@server/generator/faces/study'
import { needSubject } from '@server/generator/found'
import { lightened } from '@server/generator/models/photos'
import { softBehind } from '@server/generator/people/depthOfField'
import { lightPlans, relighted } from '@server/generator/people/lighting'
import { beforeWall, placedIn } from '@server/generator/people/setting'
import { blended } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { merged, statisticsOf } from '@server/generator/pixels/values'
import { inAutumn } from '@server/generator/repair/autumn'
import { inLightOf, noSky, withSky } from '@server/generator/repair/sky'
import { inWinter } from '@server/generator/repair/winter'
import { planBehind } from '@server/generator/scenes/behind'
import type { Weather } from '@server/generator/scenes/daylight'
import { skyFor } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import {
  lights,
  orders,
  type Place,
  parts,
  places,
  subjects,
  times,
  weathers,
} from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import { GenerationError } from '@server/jobs/generator'

/** What a photo is of; "blur the people behind me" is also about others who are in it. */
async function keptSharp(bench: Bench, wish: Wish): Promise<Values> {
  if (wish.all(parts).includes('people')) {
    const people = await bench.people()
    const behind = peopleMeant(people, wish)
    const staying = people.filter((one) => !behind.includes(one))
    if (behind.length && staying.length) return merged(...staying.map(({ mask }) => mask))
  }
  const subject = await needSubject(bench.study.picture)
  if (!bench.study.faces.length) return subject
  // Passers-by who turn their backs belong to the background.
  const people = await bench.people()
  const largest = Math.max(...people.map(({ head }) => head.height))
  const passing = people.filter(({ faceless, head }) => faceless || head.height < largest * 0.55)
  return passing.length
    ? subject.map((value, at) => value * (1 - Math.max(...passing.map(({ mask }) => mask[at]!))))
    : subject
}

/** The wall of a portrait studio, where nobody asks for a colour. */
const studioGrey: Colour = [0.72, 0.73, 0.75]

const takenAway = /\b(?:put|place|take|bring|send) (?:me|us|him|her|it|them|my|the|this|our)\b.* (?:in|into|to)\b/
const changedItself =
  /\b(?:make|turn|paint|lighten|brighten|darken|colou?r|clean)(?: up)? (?:the|my|this|that|our) (\w+)/

/** Where somebody wants to be instead. Many a place is named for what is there already, or for something else. */
function otherPlaceIn(wish: Wish, weather?: Weather, season?: 'winter' | 'autumn'): Place | undefined {
  const named = wish.find(places)
  // "Make the room brighter" is about the room that is there.
  const own = changedItself.exec(wish.text)?.[1]
  if (named && own && readWish(own).find(places) === named) return undefined
  if (wish.has('mountain', 'landscape', 'background')) return named
  // "A night with stars" is seen from here.
  if (named === 'space' && wish.has('stars', 'starry') && (wish.find(times) || wish.has('sky'))) return undefined
  // So is the moon, for whoever doesn't want to be on it.
  if (named === 'moon' && !/\b(?:on|onto|to|at|over)(?: the)? moon\b/.test(wish.text)) return undefined
  // "Make it snow" wants flakes in this photo, not another place.
  const isWeather = named === 'snow' && (weather === 'snow' || season === 'winter') && !takenAway.test(wish.text)
  // A silk dress is no wish for a wall of silk.
  const isCloth = named === 'abstract' && wish.all(parts).includes('clothes')
  // Who wants Christmas wants to stay at home.
  const isFeast = named === 'snow' && wish.has('christmas') && !takenAway.test(wish.text)
  // Studio light comes without a studio, and so does a figurine.
  const isLight = named === 'studio' && wish.has(...orders.light, ...orders.figure)
  // Whoever wants to be a toy wants no wall behind it.
  const isToy = named === 'studio' && wish.has('toy')
  return isWeather || isFeast || isCloth || isLight || isToy ? undefined : named
}

/** Whether whoever is in the photo would come along as a whole: of some only the hair stands out. */
function holdsFaces(subject: Values, { picture: { width }, faces }: Study): boolean {
  const largest = Math.max(...faces.map(({ size }) => size))
  return faces.every(({ centre, size, at }) => {
    const below = at(152)
    const places = [centre, below, { x: below.x, y: below.y + size * 0.7 }]
    const held = places.map(({ x, y }) => (subject[Math.round(y) * width + Math.round(x)] ?? 1) > 0.4)
    // Passers-by stay where they are.
    const whole = held.filter(Boolean).length
    // Of who leans forward the chest is not below the chin.
    return whole > 1 || (size < largest * 0.8 && !whole)
  })
}

/** What has clouds of its own keeps them, and they get deeper. */
const isCloudy = (light: Values, sky: Values): boolean => statisticsOf(light, sky).spread > 0.06

export async function changedPlace(bench: Bench, wish: Wish, isPlain: boolean): Promise<boolean> {
  const { study, seed } = bench
  const weather = wish.find(weathers)
  const season = wish.has(...orders.winter) ? 'winter' : wish.has(...orders.autumn) ? 'autumn' : undefined
  let done = false
  const place = otherPlaceIn(wish, weather, season)
  // Nobody has seen it rain from a blue sky.
  const isStormy = weather === 'rain' || weather === 'storm' || weather === 'fog' || wish.has('cloudy', 'overcast')
  const isUnderClouds = isStormy && !wish.has('light', 'lighting')
  const isAway = place !== undefined && place !== 'clouds' && !isPlain
  if (isAway) {
    const { subject, ...person } = await comingAlong(bench)
    const plan = planBehind(wish, seed % 3, 'day')
    if (!holdsFaces(subject, study)) throw new GenerationError(422, 'nothing_found', 'People cannot be told from here.')
    const { picture, isMoved } =
      place === 'studio'
        ? { picture: beforeWall(study.picture, subject, studioGrey), isMoved: false }
        : await placedIn(study.picture, subject, plan, seed, person)
    done = await bench.put(picture, isMoved)
    // Nobody else is there, and nobody gets a spacesuit.
    const isHere = (thing: keyof typeof subjects) =>
      new RegExp(`\\b(?:the|my|our|his|her|this) (?:${subjects[thing].replaceAll(' ', '|')})s?\\b`).test(wish.text)
    for (const thing of wish.all(subjects))
      if (
        thing !== 'person' &&
        thing !== plan.photo?.file &&
        !isHere(thing) &&
        !(thing === 'castle' && wish.has('eiffel'))
      )
        wish.unmet(...subjects[thing].split(' '))
    // There are photos of some rooms and cities; others get one that is like them.
    bench.unmet.push(...(wish.text.match(/\b(?:office|library|kitchen)\b/g) ?? []))
    wish.unmet('tokyo', 'london', 'dubai', 'sahara')
    if (plan.photo?.file === 'night-city') wish.unmet('new', 'york', 'manhattan')
  } else if (wish.has(...orders.blur)) {
    const person = await keptSharp(bench, wish)
    done = await bench.put(await softBehind({ ...study, person }))
  } else if (wish.has('sky') && wish.has('dramatic') && isCloudy(study.light, await bench.sky())) {
    const deeper = graded(study.picture, { contrast: 1.4, saturation: 1.3, exposure: -0.25 })
    done = await bench.put(blended(study.picture, deeper, await bench.sky()))
  } else if (wish.has('sky') || (wish.find(times) && !wish.has('light', 'lighting')) || isUnderClouds) {
    const daylight = skyFor(wish)
    const outside = await withSky(study, daylight, seed)
    const isAboutSky = wish.has('aurora', 'stars', 'moon') || (wish.has('sky') && !wish.find(times))
    // A night comes without its stars, too.
    if (!outside && isAboutSky && !wish.has('night')) throw noSky()
    if (!outside) wish.unmet('stars', 'moon')
    // Indoors an hour of the day is seen by its light alone.
    const isUnchanged = daylight.time === 'day' && daylight.weather === 'clear'
    const lit = outside ?? (isUnchanged ? null : inLightOf(study.picture, daylight, study.person))
    // Where no sky tells why, a white street is not orange all over.
    const isLow = daylight.time === 'sunset' || daylight.time === 'dawn'
    done = await bench.put(
      lit && !outside && isLow
        ? blended(
            study.picture,
            lit,
            study.person.map(() => 0.55),
          )
        : lit,
    )
  }
  const isSnowing = weather === 'snow' && !done
  if (season === 'autumn' && !isAway) done = (await bench.put(await inAutumn(bench.study, seed))) || done
  if ((season === 'winter' || isSnowing) && !done) {
    done = await bench.put(await inWinter(study, seed))
    // On tomatoes and in a room no winter comes.
    if (!done && season === 'winter') throw noSky()
  }
  if (wish.has(...orders.light)) {
    const light = wish.find(lights)
    // "Fix the lighting" leaves it to us.
    const picture = light
      ? relighted(bench.study, lightPlans[light], seed)
      : done || wish.colours.length
        ? null
        : await lightened(bench.study.picture)
    done = (await bench.put(picture)) || done
  }
  const falling = weather ?? (season === 'winter' ? 'snow' : undefined)
  if (
    falling &&
    falling !== 'clear' &&
    falling !== 'cloudy' &&
    (season || !(isAway || wish.has('sky', 'light', 'lighting')))
  ) {
    const before = bench.study.picture
    const fallen = withWeather(before, falling, seed, 0)
    // Fog and flakes are between us and what is far, hardly before who stands in front.
    const near = bench.study.person.map((value) => value * (falling === 'snow' ? 0.95 : 0.7))
    done = await bench.put(falling === 'fog' || falling === 'snow' ? blended(fallen, before, near) : fallen)
  }
  return done
}
