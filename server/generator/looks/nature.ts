import type { Study } from '@server/generator/faces/study'
import { subjectOf } from '@server/generator/found'
import { greeneryIn, leastGreenery } from '@server/generator/looks/season'
import { repainted } from '@server/generator/people/cloth'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { combine, merged } from '@server/generator/pixels/values'
import { groundOf } from '@server/generator/repair/ground'
import { inEnglish } from '@server/generator/words/languages'
import { readWish } from '@server/generator/words/wish'
import { sumOf } from '@/platform/numbers'

interface NatureWish {
  kind: 'plants' | 'grass' | 'water'
  colour: Colour
  /** "Greener" wants more of a colour, "green" wants that colour. */
  strength: number
  written: string
}

const asked =
  /\b(?:make|turn|paint|colou?r) the (?:(grass|lawn|meadow|fields?|leaves|trees?|plants?|landscape|garden|forest)|water|sea|ocean|lake|river) (?:look |into |to )?(?:more )?([a-z]+)\b/i

/** "Make the grass greener": what grows or flows gets a colour, and nothing else does. */
export function natureIn(prompt: string): NatureWish | null {
  const [written, plant, tone] = asked.exec(inEnglish(prompt)) ?? []
  if (!written || !tone) return null
  const plain = tone
    .toLowerCase()
    .replace(/^(green|blue?)e?r$/, (_, base: string) => (base === 'green' ? base : 'blue'))
  const [colour] = readWish(plain).colours
  const kind = !plant ? 'water' : /^(grass|lawn|meadow|fields?)$/i.test(plant) ? 'grass' : 'plants'
  // Water mirrors the sky, whatever colour it has.
  const strength = (plain === tone.toLowerCase() ? 0.75 : 0.5) * (kind === 'water' ? 0.65 : 1)
  return colour ? { kind, colour, strength, written } : null
}

/** `null` where the photo shows nothing of that kind. */
export async function inColourOfNature(study: Study, { kind, colour, strength }: NatureWish): Promise<Picture | null> {
  const { picture, person } = study
  const green = greeneryIn(picture, person, -0.2)
  const mask = kind === 'plants' ? green : kind === 'grass' ? await grassIn(study, green) : await waterIn(study)
  if (sumOf(mask) < mask.length * leastGreenery) return null
  return repainted(
    picture,
    mask.map((value) => value * strength),
    colour,
  )
}

/** Dry grass is hardly green, but it is the same ground. */
async function grassIn(study: Study, green: Values): Promise<Values> {
  const ground = await flatGround(study, 0.6)
  const shared = sumOf(combine(ground, green, (one, other) => one * other))
  return shared > sumOf(ground) * mostlyGrass ? merged(ground, green) : green
}
const mostlyGrass = 0.25

/** Whoever speaks of water has it before them: it lies flat, and reaches up to the horizon at most. */
const waterIn = (study: Study): Promise<Values> => flatGround(study, 0.7)

async function flatGround({ picture, person }: Study, highest: number): Promise<Values> {
  const subject = await subjectOf(picture)
  return groundOf(picture, subject ? merged(person, subject) : person, highest)
}
