import type { Colour } from '@server/generator/pixels/picture'
import { type Creature, creatureParts, creatures } from '@server/generator/solids/creatures'
import type { Part } from '@server/generator/solids/photograph'
import { type Thing, thingParts } from '@server/generator/solids/things'

/** Things and creatures that can stand in a scene, modelled like toys: about 1 high, with the feet at y = 0. */
export type Subject = Creature | Thing

/** Heights in a landscape, where a fir is about 14 high; the others count as 8, larger than life, so that they are the picture. */
export const subjectSizes: Partial<Record<Subject, number>> = {
  house: 15,
  castle: 34,
  lighthouse: 30,
  balloon: 22,
  rocket: 24,
  boat: 13,
  tree: 17,
  dragon: 15,
  car: 6,
  horse: 10,
  unicorn: 10,
}

export function subjectParts(subject: Subject, wished?: Colour): Part[] {
  return isCreature(subject) ? creatureParts(subject, wished) : thingParts(subject, wished)
}

const isCreature = (subject: Subject): subject is Creature => (creatures as readonly Subject[]).includes(subject)
