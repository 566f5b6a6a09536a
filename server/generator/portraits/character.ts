import { characterPicture } from '@server/generator/characters/scene'
import { characterOf } from '@server/generator/characters/sitter'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { type Picture, planesOf } from '@server/generator/pixels/picture'
import { placeFor } from '@server/generator/portraits/place'
import type { PortraitStyle } from '@server/generator/portraits/style'
import { css } from '@server/generator/render/colour'

/** One or two of the app's own people who look a little like those in the photos, in a scene. */
export async function charactersOf(
  sitters: readonly KnownPerson[],
  style: PortraitStyle,
  size: { width: number; height: number },
  seed: number,
): Promise<Picture> {
  const { width, height } = size
  const people = []
  for (const sitter of sitters) people.push(await characterOf(sitter, { seed }))
  const { ground } = await placeFor(style, width, height, seed)
  return characterPicture(people, { width, height, ground, colours: coloursOf(ground), seed })
}

/** The light of the upper half and of the lower half. */
function coloursOf(ground: Picture): [string, string] {
  const half = ground.red.length >> 1
  const [upper, lower] = [0, half].map((from) => {
    const mean = planesOf(ground).map(
      (plane) => plane.subarray(from, from + half).reduce((sum, value) => sum + value, 0) / half,
    )
    return css([mean[0]! ** 2.2, mean[1]! ** 2.2, mean[2]! ** 2.2])
  })
  return [upper!, lower!]
}
