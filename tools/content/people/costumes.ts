/*
 * Picks a tailor by name from two merged tables and runs it on a newly built sewing kit.
 */
import type { Light } from '../render/colour'
import type { Build } from './body'
import { type Dress, sewingKit, type Tailor } from './costumes/kit'
import { legends } from './costumes/legends'
import { wardrobe } from './costumes/wardrobe'

/**
 * Spread last, wardrobe wins where both tables share a name.
 */
const tailors = { ...legends, ...wardrobe }
export type Costume = keyof typeof tailors

/** The costume in a main and a second colour. */
export const costumed = (costume: Costume, main: Light, second: Light, build: Build, seed: number): Promise<Dress> =>
  (tailors[costume] as Tailor)(sewingKit(main, second, build, seed))
