import type { Build } from '@server/generator/characters/body'
import { type Dress, sewingKit, type Tailor } from '@server/generator/characters/costumes/kit'
import { legends } from '@server/generator/characters/costumes/legends'
import { wardrobe } from '@server/generator/characters/costumes/wardrobe'
import { hex, type Light } from '@server/generator/render/colour'

const tailors = { ...legends, ...wardrobe }
export type Role = keyof typeof tailors

const colours: Record<Role, readonly [main: string, second: string]> = {
  king: ['#8e1b2e', '#3a1f5c'],
  queen: ['#27418f', '#d9c2e8'],
  knight: ['#9aa3ad', '#8e1b2e'],
  wizard: ['#34308a', '#d9d2f0'],
  hero: ['#1f4fb0', '#c3202f'],
  pirate: ['#7a1f25', '#ffffff'],
  viking: ['#5b4630', '#ffffff'],
  astronaut: ['#eceae4', '#e8792b'],
  chef: ['#c3202f', '#ffffff'],
  cowboy: ['#3f6fa8', '#c3202f'],
  doctor: ['#5fa8b8', '#ffffff'],
  suit: ['#1f2c4d', '#8e1b2e'],
}

/** What somebody in this role wears; another main colour can be asked for. */
export function costumed(role: Role, build: Build, seed: number, main?: Light): Promise<Dress> {
  const [own, second] = colours[role]
  return (tailors[role] as Tailor)(sewingKit(main ?? hex(own), hex(second), build, seed))
}
