import type { Build } from '@server/generator/characters/body'
import { type Dress, sewingKit, type Tailor } from '@server/generator/characters/costumes/kit'
import { legends } from '@server/generator/characters/costumes/legends'
import { wardrobe } from '@server/generator/characters/costumes/wardrobe'
import type { Light } from '@server/generator/render/colour'

const tailors = { ...legends, ...wardrobe }
export type Costume = keyof typeof tailors

/** The costume in a main and a second colour. */
export const costumed = (costume: Costume, main: Light, second: Light, build: Build, seed: number): Promise<Dress> =>
  (tailors[costume] as Tailor)(sewingKit(main, second, build, seed))
