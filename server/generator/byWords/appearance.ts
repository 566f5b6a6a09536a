import type { Bench } from '@server/generator/byWords/bench'
import { inColour } from '@server/generator/byWords/prints'
import { childhoodOf } from '@server/generator/childhood/childPortrait'
import { grownUp } from '@server/generator/childhood/parent'
import { agedIn } from '@server/generator/faces/ages/ages'
import { chosenWearer } from '@server/generator/faces/chosen'
import { checkExpression, expressed, showsBrightTeeth } from '@server/generator/faces/expressions'
import { personIn, personOf } from '@server/generator/faces/knownPerson'
import type { FaceStudy, Wearer } from '@server/generator/faces/study'
import { littleFigureOf } from '@server/generator/figures/littleFigure'
import { needSubject, wearerOf } from '@server/generator/found'
import { paintIn } from '@server/generator/paint'
import { type Cloth, repainted } from '@server/generator/people/cloth'
import { garmentOf } from '@server/generator/people/garment'
import { beforeWall } from '@server/generator/people/setting'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { beards, expressions, orders, type Part, parts, subjects } from '@server/generator/words/vocabulary'
import { ageIn, type Wish, withoutAgedThings } from '@server/generator/words/wish'
import {
  beardByWords,
  clothIn,
  glassesByWords,
  layerIn,
  nextShade,
  noClothes,
  usualColour,
} from '@server/generator/wornByWords'
import { GenerationError } from '@server/jobs/generator'

const animals = [subjects.cat, subjects.dog, subjects.horse, subjects.rabbit].join(' ').split(' ')
/** What people ride or sit on, beside cars. */
const ridden = ['motorcycle', 'motorbike', 'scooter', 'bicycle', 'bike', 'boat', 'ship', 'sofa', 'couch']

/** Answers what got another colour, when there is something to colour. */
export async function colouredPart(bench: Bench, wish: Wish, named: Part[]): Promise<Part | undefined> {
  const part = named.find((one) => ['hair', 'lips', 'clothes', 'background', 'thing'].includes(one))
  // "The red dress blue": the last colour is the new one, one before it tells which dress.
  const colour = wish.colours.at(-1)!
  const old = wish.colours.length > 1 ? wish.colours[0] : undefined
  const done = {
    thing: async () => {
      const isLarge = wish.has(...orders.vehicle) || wish.has(...ridden)
      const thing = (await bench.thing(wish)) ?? (isLarge ? await bench.thingWithPeople(wish) : null)
      // A red sofa asks for no living room.
      wish.spend({ thing: parts.thing })
      const { picture } = bench.study
      return bench.put(thing && repainted(picture, await paintIn(picture, thing, !isLarge), colour))
    },
    hair: () => bench.hair(wish),
    lips: () => bench.makeUp(wish),
    clothes: async () => {
      const cloth = clothIn(wish)
      // "White and navy stripes" need both colours.
      const [first, second] = wish.colours
      const wanted = cloth.pattern ? { ...cloth, colour: first, second } : { ...cloth, colour }
      return bench.put(await redressed(bench, wish, wanted, cloth.pattern ? undefined : old))
    },
    background: async () => {
      const { picture } = bench.study
      // Whoever was cut out before stands before the wall as they are.
      const subject = picture.alpha ?? (await needSubject(picture))
      return bench.put({ ...beforeWall(picture, subject, colour), alpha: undefined })
    },
  }[part as 'hair']
  return done && (await done()) ? part : undefined
}

/** New cloth for what people wear; of several clothes for the one that has the `old` colour. */
async function redressed(bench: Bench, wish: Wish, cloth: Partial<Cloth>, old?: Colour): Promise<Picture | null> {
  const { study } = bench
  const wearer = old && (await wearerOf(study, old))
  let picture: Picture | null = null
  const seen: Wearer[] = wearer ? [wearer] : await bench.faces(wish)
  const side = seen.length ? undefined : chosenWearer(study, bench.shop.point)
  const faces = side ? [side] : seen
  for (const face of faces) {
    const garment = await garmentOf(study, face, { colour: old, layer: layerIn(wish) })
    if (!garment) continue
    const own = usualColour(study.picture, garment, cloth)
    const colour = cloth.colour ?? nextShade(wish, own) ?? own
    picture = await inColour(picture ?? study.picture, garment, { ...cloth, colour })
  }
  if (faces.length && !picture) throw noClothes()
  return picture
}

export async function changedFaces(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { seed } = bench
  let done = false
  const work = async (act: (face: FaceStudy) => Picture | null | Promise<Picture | null>, moves = false) => {
    done = (await bench.each(wish, act, moves)) || done
  }
  /** A child beside its parents, or who looks aside, stays as they are. */
  const workWhereItCan = async (act: (face: FaceStudy) => Picture | Promise<Picture>) => {
    let refusal: GenerationError | null = null
    await work(async (face) => {
      try {
        return await act(face)
      } catch (error) {
        if (!(error instanceof GenerationError)) throw error
        refusal = error
        return null
      }
    }, true)
    if (refusal && !done) throw refusal
  }
  if (wish.has(...orders.figure))
    await work((face) => littleFigureOf(personOf(bench.study, face), seed, seed % 12), true)
  const years = ageIn(wish.text)
  const isAged = wish.has(...orders.age) && orders.age.some((word) => withoutAgedThings(wish.text).includes(word))
  if (years !== undefined && isAged) {
    const way = /\byears? (older|younger)\b/.exec(wish.text)?.[1]
    // A portrait shows one child, so it can only be of one person.
    const [child] = years < grownUp && !way ? await bench.faces(wish) : []
    if (child)
      return bench.put(await childhoodOf(await personIn(bench.study.picture, bench.shareOf(child)), seed), true)
    await workWhereItCan(async (face) => {
      const now = way ? (await personOf(bench.study, face).impression()).age : 0
      const wanted = way ? Math.min(95, Math.max(16, now + (way === 'older' ? years : -years))) : years
      return agedIn(bench.study, face, wanted)
    })
  }
  // The face of a dog has moods of its own.
  const mood = wish.has(...animals) ? undefined : wish.find(expressions)
  // Behind closed lips there is nothing to laugh with: they smile, and that is said.
  if (mood === 'laugh' && !(await bench.faces(wish)).some((face) => showsBrightTeeth(bench.study.picture, face)))
    bench.unmet.push(...(wish.text.match(/\blaugh\w*/g) ?? []))
  if (mood)
    await workWhereItCan((face) => {
      checkExpression(face, mood)
      return expressed(bench.study, face, mood)
    })
  if (named.includes('hair')) done = (await bench.hair(wish)) || done
  if (named.includes('beard'))
    await work((face) => beardByWords(personOf(bench.study, face), wish.find(beards) ?? 'full', seed, wish.colours[0]))
  if (named.includes('glasses')) await work((face) => glassesByWords(personOf(bench.study, face), wish))
  // New cloth takes the cut of the clothes that are there; other clothes cannot be put on without showing it.
  const cloth = named.includes('clothes') ? clothIn(wish) : {}
  const isShaded = named.includes('clothes') && wish.has(...orders.darker, ...orders.brighter)
  if (cloth.fabric || cloth.pattern || isShaded) done = (await bench.put(await redressed(bench, wish, cloth))) || done
  return done
}
