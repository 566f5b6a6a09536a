import { changed, type Person } from '@server/generator/characters/person'
import { clamp, smoothStep } from '@/platform/numbers'

/** The same person at another age. */
export function atAge(person: Person, age: number): Person {
  const grey = clamp((age - 44) / 32)
  const child = clamp((15 - age) / 9)
  return changed(person, {
    shape: { age },
    hair: { ...person.hair, grey },
    makeup:
      age < 17 || !person.makeup
        ? null
        : { ...person.makeup, lipStrength: person.makeup.lipStrength * smoothStep(age, 16, 22) },
    stubble: person.stubble * smoothStep(age, 18, 24),
    ...{ earrings: age < 12 ? null : person.earrings, brows: person.brows * (1 - child * 0.35) },
    // Children laugh with their whole face.
    mimic: { smile: Math.max(person.mimic.smile, 0.9 * child) },
    turn: { yaw: 6, pitch: 1, roll: -2 },
  })
}
