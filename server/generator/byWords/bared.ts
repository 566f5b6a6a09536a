import type { Bench } from '@server/generator/byWords/bench'
import { closeUp, type KnownPerson, nothingStays } from '@server/generator/faces/knownPerson'
import { bald } from '@server/generator/hair/bald'
import { noHaircut } from '@server/generator/hair/haircuts'
import type { Picture } from '@server/generator/pixels/picture'
import type { Wish } from '@server/generator/words/wish'
import { noHair, showsHair } from '@server/generator/wornByWords'
import { GenerationError, unknownWish } from '@server/jobs/generator'

const baldness =
  /\bbald\b|\bhairless\b|\bshaved? (?:(?:off|all|my|his|her|the|their) )*head\b|\b(?:remove|without|no|shave) (?:(?:off|all|any|of|the|my|his|her) )*hair$/

/** Takes all hair off people's heads, where a wish asks for that. */
export async function bared(bench: Bench, wish: Wish): Promise<boolean> {
  if (!baldness.test(wish.text)) return false
  const done = await bench.each(wish, async (face) => {
    const look = async (person: KnownPerson) => ({ picture: await shaven(person, wish, bench.seed) })
    const { picture } = bench.study
    return (await closeUp(picture, bench.shareOf(face), 'bust', look, picture, nothingStays)).picture
  })
  if (done) wish.has(...wish.text.split(' '))
  return done
}

/** Takes off the glasses of everybody whom a wish names. */
export const withoutGlasses = (bench: Bench, wish: Wish): Promise<boolean> =>
  bench.each(wish, async (face) => {
    const { picture } = bench.study
    const bareEyed = async (person: KnownPerson) => {
      bench.refusal = await whyGlassesStay(person)
      return { picture: bench.refusal ? person.study.picture : await person.withoutGlasses() }
    }
    const made = await closeUp(picture, bench.shareOf(face), 'bust', bareEyed, picture, nothingStays)
    return bench.refusal ? null : made.picture
  })

/** Glasses that stand out beyond a turned face hide more than a frame's width of what is behind them. */
const mostAside = 0.3

async function whyGlassesStay(person: KnownPerson): Promise<GenerationError | null> {
  const { eyeWear } = await person.headWear()
  if (!eyeWear) return new GenerationError(422, 'nothing_found', 'No glasses can be seen on this face.')
  if (eyeWear.isDark) return new GenerationError(422, 'eyes_hidden', 'Nobody has seen the eyes behind dark glasses.')
  if (Math.abs(person.turn) > mostAside) return new GenerationError(422, 'turned_face', 'This face looks aside.')
  return null
}

/** In degrees: from there on the back of a head is seen, which no photo tells anything about. */
const mostTurned = 28

async function shaven(person: KnownPerson, wish: Wish, seed: number): Promise<Picture> {
  if ((await person.headWear()).hat) throw noHaircut('hidden')
  if (!(await showsHair(person))) throw noHair()
  const { yaw, pitch } = person.headTurn()
  if (Math.abs(yaw) > mostTurned || Math.abs(pitch) > mostTurned)
    throw new GenerationError(422, 'turned_face', 'This face looks aside.')
  const picture = await bald(person, seed)
  // Behind long hair are ears and a neck that nobody has seen.
  if (!picture) throw unknownWish(wish.meant())
  return picture
}
