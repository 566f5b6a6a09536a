import type { Appearance } from '@server/generator/faces/appearance'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { sessions } from '@server/generator/models/sessions'
import { toPixels } from '@server/generator/pixels/picture'
import { kindsSeen } from '@/engine/vision/trained/naming'
import { sumOf } from '@/platform/numbers'

/** Kinds of the naming network that a figure can wear. */
const kinds = {
  tee: [610],
  hoodie: [841],
  denim: [608],
  knit: [474],
  jacket: [834, 869],
  tie: [906],
  bow: [457],
} as const

export type Garments = Record<keyof typeof kinds, number>

/** How surely somebody wears each of these, from 0 to 1, as far as the photo shows the chest. */
export async function garmentsOn(
  { picture }: Study,
  { chin, size }: FaceStudy,
  { clothes }: Pick<Appearance, 'clothes'>,
): Promise<Garments> {
  const { width } = picture
  const worn = Uint8Array.from(clothes, (value, at) => {
    const [right, down] = [(at % width) - chin.x, Math.floor(at / width) - chin.y]
    return value > 0.5 && Math.abs(right) < size * 1.4 && down < size * 2.4 ? 1 : 0
  })
  const seen = sumOf(worn) > size ? await kindsSeen(toPixels(picture), worn, width, sessions) : null
  return Object.fromEntries(
    Object.entries(kinds).map(([name, some]) => [name, seen ? sumOf(some.map((kind) => seen[kind]!)) : 0]),
  ) as Garments
}
