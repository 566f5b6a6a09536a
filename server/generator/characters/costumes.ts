/*
 * Turns a role into the meshes worn below the head. The tailors of both tables are merged into one
 * object, the role picks a tailor and a pair of colours from it, and the tailor gets both colours
 * in one order with the build and the surroundings. Its promise is handed on unawaited, so a
 * failure reaches the caller.
 */
import type { Build } from '@server/generator/characters/body'
import { legends } from '@server/generator/characters/costumes/legends'
import type { Order, Tailor } from '@server/generator/characters/costumes/tailoring'
import { wardrobe } from '@server/generator/characters/costumes/wardrobe'
import type { Surroundings } from '@server/generator/headwear/materials'
import { hex, type Light } from '@server/generator/render/colour'
import type { Mesh } from '@server/generator/render/mesh'

const tailors = { ...legends, ...wardrobe }
export type Role = keyof typeof tailors

/**
 * The key type demands a pair for each tailor, so a new role without colours does not compile.
 */
const colours: Record<Role, readonly [main: string, second: string]> = {
  king: ['#8e1b2e', '#3a1f5c'],
  queen: ['#1f3f8f', '#cbb98e'],
  knight: ['#c3cad2', '#8e1b2e'],
  wizard: ['#2b2a7c', '#cfd6ec'],
  hero: ['#1f4fb0', '#b81e2b'],
  pirate: ['#6d1a22', '#ece5d6'],
  viking: ['#5d5a44', '#ffffff'],
  astronaut: ['#e6e3dc', '#d96a1f'],
  chef: ['#b81e2b', '#ffffff'],
  cowboy: ['#3f6fa8', '#a81c26'],
  doctor: ['#8fb6d2', '#ffffff'],
  suit: ['#1b2440', '#7d1828'],
}

/** What somebody in this role wears below the head; another main colour can be asked for. */
export function costumed(role: Role, build: Build, around: Surroundings, main?: Light): Promise<Mesh[]> {
  const [own, second] = colours[role]
  const order: Order = { build, main: main ?? hex(own), second: hex(second), around }
  return (tailors[role] as Tailor)(order)
}
