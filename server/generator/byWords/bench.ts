import { chosenFace } from '@server/generator/faces/chosen'
import { makeUpIn, withMakeUp } from '@server/generator/faces/cosmetics'
import { closeUp, personOf } from '@server/generator/faces/knownPerson'
import { type FaceStudy, type Study, studied } from '@server/generator/faces/study'
import { subjectOf, vehicleIn } from '@server/generator/found'
import { groupIn, type Somebody } from '@server/generator/models/people'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { noSky, skyOf } from '@server/generator/repair/sky'
import { orders } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import type { Workshop } from '@server/generator/workshop'
import { hairByWords, haircutsIn } from '@server/generator/wornByWords'
import type { GenerationError } from '@server/jobs/generator'
import { smoothStep, sumOf } from '@/platform/numbers'

/** A smaller share of a photo is a bag or the leg of a chair, and nothing that people sit on. */
const leastThing = 0.02

/** Of hair in a larger picture, in pixels, only the person's part is looked at: all of it would take two gigabytes. */
const mostDyed = 6_000_000

/** A photo while a sentence changes it, taken apart as far as somebody asked. */
export class Bench {
  study: Study
  readonly shop: Workshop
  readonly seed: number
  /** The person's own words of which only something near could be done. */
  readonly unmet: string[] = []
  /** Something in it is drawn, and no photo. */
  drawing = false
  /** The photo ends beside somebody who was to go. */
  cropped = false
  /** The photo before it became grey: something of it may keep its colours. */
  coloured: Study | null = null
  /** Why something that was asked for cannot be done with this photo: told where nothing else was done. */
  refusal: GenerationError | null = null
  #hasLeft = false
  #people: Promise<Somebody[]> | null = null
  #sky: Promise<Values | null> | null = null

  constructor(study: Study, shop: Workshop, seed: number) {
    this.study = study
    this.shop = shop
    this.seed = seed
  }

  /** Landmarks and masks stay good for as long as nothing has moved. */
  async put(picture: Picture | null, moved = false): Promise<boolean> {
    if (!picture) return false
    if (moved) {
      this.study = await studied(picture)
      this.#hasLeft = false
      this.#people = null
      this.#sky = null
    } else this.study = { ...this.study, picture, light: luminanceOf(picture) }
    return true
  }

  /** The photo without somebody: only what changes more of it has to know who is left. */
  leave(picture: Picture): void {
    this.study = { ...this.study, picture }
    this.#hasLeft = true
  }

  /** Looks at the photo anew where somebody left it. */
  async settled(): Promise<void> {
    if (this.#hasLeft) await this.put(this.study.picture, true)
  }

  /** Everybody with a mask of their own, as the photo was when somebody asked first. */
  people(): Promise<Somebody[]> {
    this.#people ??= groupIn(this.study.picture).then(({ people }) => people)
    return this.#people
  }

  /** Where the open sky is, as the photo was when somebody asked first: a rainbow is no cloud. */
  async sky(): Promise<Values> {
    this.#sky ??= skyOf(this.study)
    const sky = await this.#sky
    if (!sky) throw noSky()
    return sky
  }

  hair(wish: Wish): Promise<boolean> {
    const isCut = haircutsIn(wish).length > 0
    const change = async (face: FaceStudy) => {
      const { picture } = this.study
      // A cut needs more of small people than the photo as a whole shows, and a dye looks at more than memory has of a large one.
      const isLarge = picture.width * picture.height > mostDyed
      const { picture: changed, missing = [] } =
        isCut || isLarge
          ? await closeUp(picture, this.shareOf(face), 'figure', (person) => hairByWords(person, wish))
          : await hairByWords(personOf(this.study, face), wish)
      this.unmet.push(...missing)
      return changed
    }
    return this.each(wish, change, isCut)
  }

  async makeUp(wish: Wish): Promise<boolean> {
    const makeUp = makeUpIn(wish)
    return makeUp !== null && this.each(wish, (face) => withMakeUp(this.study, face, makeUp))
  }

  /** Where a face is, in shares of the photo. */
  shareOf({ centre }: FaceStudy): Point {
    const { width, height } = this.study.picture
    return { x: centre.x / width, y: centre.y / height }
  }

  /** What a photo without people is of. Of a car before a house that is the car, when the words name one. */
  async thing(wish: Wish): Promise<Values | null> {
    return this.#meant(wish, (await this.people()).length ? null : await subjectOf(this.study.picture))
  }

  /** What people sit on, or stand with: what is seen of it beside them. */
  async thingWithPeople(wish: Wish): Promise<Values | null> {
    const { picture, person } = this.study
    const subject = await subjectOf(picture)
    const thing = subject?.map((value, at) => value * smoothStep(person[at]!, 0.5, 0.05))
    return this.#meant(wish, thing && sumOf(thing) > thing.length * leastThing ? thing : null)
  }

  async #meant(wish: Wish, found: Values | null): Promise<Values | null> {
    return found && wish.has(...orders.vehicle) ? vehicleIn(this.study.picture, found) : found
  }

  /** Whose face a wish is about: everybody's, those on a side, the tapped one, his or hers, or else the largest. */
  async faces(wish: Wish): Promise<FaceStudy[]> {
    const { faces } = this.study
    const row = [...faces].sort((one, other) => one.centre.x - other.centre.x)
    if (wish.has(...orders.everybody)) return row
    if (wish.has('left')) return row.slice(0, 1)
    if (wish.has('right')) return row.slice(-1)
    if (wish.has(...orders.middle)) return row.slice(row.length >> 1, (row.length >> 1) + 1)
    const { point } = this.shop
    const isMan = point || faces.length < 2 ? undefined : isAboutMan(wish.text)
    if (isMan !== undefined) {
      const men = await Promise.all(faces.map((face) => personOf(this.study, face).isMan()))
      const fitting = faces.filter((_, index) => men[index] === isMan)
      if (fitting.length) return [fitting.reduce((one, other) => (other.size > one.size ? other : one))]
    }
    const one = chosenFace(this.study, point)
    return one ? [one] : []
  }

  async each(wish: Wish, work: (face: FaceStudy) => Picture | null | Promise<Picture | null>, moves = false) {
    let done = false
    for (const face of await this.faces(wish)) done = (await this.put(await work(face))) || done
    if (done && moves) await this.put(this.study.picture, true)
    return done
  }
}

const aMan =
  /\b(?:he|him|his|m[ae]n|guy|boy|lad|husband|boyfriend|dad|daddy|father|grandpa|grandfather|brother|son|uncle)\b/
const aWoman =
  /\b(?:she|her|wom[ae]n|lady|girl|wife|girlfriend|mom|mum|mommy|mummy|mother|grandma|grandmother|sister|daughter|aunt)\b/

/** "Give him her hair" is about both, and tells nothing. */
function isAboutMan(text: string): boolean | undefined {
  const [man, woman] = [aMan.test(text), aWoman.test(text)]
  return man === woman ? undefined : man
}
