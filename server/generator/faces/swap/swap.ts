import { closeUp, type KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { takenHead, wearingHead } from '@server/generator/faces/swap/head'
import { checkTaken, checkWearer } from '@server/generator/faces/swap/suited'
import { inSkinOf } from '@server/generator/faces/swap/tone'
import { worn } from '@server/generator/faces/swap/worn'
import type { Picture } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'

/**
 * Puts the face of one photo onto people of another one, named by points in shares of it. Whoever cannot wear it keeps
 * their own; when nobody can, the job ends with the reason.
 */
export async function swapped(
  source: Picture,
  photo: Picture,
  points: readonly (Point | undefined)[],
  onDone: (share: number) => void = () => {},
): Promise<Picture> {
  const taken = await personIn(source, undefined, 'head')
  await checkTaken(taken)
  const head = await takenHead(taken)
  let result = photo
  const refusals: GenerationError[] = []
  for (const [index, point] of points.entries()) {
    try {
      const person = await personIn(photo, point, 'head')
      await checkWearer(taken, person)
      const wear = async (wearer: KnownPerson) => ({ picture: worn(head, await wearingHead(wearer)) })
      const toned = await inSkinOf(taken, person, result, point)
      result = (await (toned ? closeUp(toned, point, 'head', wear) : closeUp(photo, point, 'head', wear, result)))
        .picture
    } catch (error) {
      if (!(error instanceof GenerationError)) throw error
      refusals.push(error)
    }
    onDone((index + 1) / points.length)
  }
  if (refusals.length === points.length) throw refusals[0]
  return result
}
