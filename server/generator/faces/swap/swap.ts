import { laidBack, personIn, placedPerson } from '@server/generator/faces/knownPerson'
import { type Head, takenHead, wearingHead } from '@server/generator/faces/swap/head'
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
  const heads = new Map<boolean, Promise<Head>>()
  let result = photo
  const refusals: GenerationError[] = []
  for (const [index, point] of points.entries()) {
    try {
      const placed = await placedPerson(photo, point, 'head')
      const { person, box } = placed
      await checkWearer(taken, person)
      const isBare = !(await person.appearance()).eyeWear
      if (!heads.has(isBare)) heads.set(isBare, takenHead(taken, isBare))
      const { photo: toned, close } = await inSkinOf(taken, placed, result)
      const head = (await heads.get(isBare))!
      const after = worn(head, await wearingHead(person, head, close), placed.isAlone)
      // Old moles and lashes are no detail of the new face.
      result = laidBack(toned, box, close(person.study.picture), person.face, after, 0.02)
    } catch (error) {
      if (!(error instanceof GenerationError)) throw error
      refusals.push(error)
    }
    onDone((index + 1) / points.length)
  }
  if (refusals.length === points.length) throw refusals[0]
  return result
}
