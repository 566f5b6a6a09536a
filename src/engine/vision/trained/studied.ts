import type { Face, VisionModels } from '@/engine/vision/models'
import { reduced } from '@/engine/vision/sampling'
import { type PeopleMasks, peopleApart } from '@/engine/vision/trained/people'
import type { Sessions } from '@/engine/vision/trained/session'
import { type SeenPicture, seen } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'

/** A picture, and what was found in it before anybody asked. */
export interface Studied {
  picture: Pixels
  seenPicture: SeenPicture
  faces: Face[]
  people: PeopleMasks
  models: VisionModels
}

/** Marks end at the picture's own edges, for which this size is enough. */
const studiedSide = 1200

export async function study(whole: Pixels, models: VisionModels, sessions: Sessions): Promise<Studied> {
  const picture = reduced(whole, studiedSide)
  // While one runtime loads, the other one works. The first touch needs the decoder at once.
  const [[faces, person], seenPicture] = await Promise.all([
    models.findFaces(picture).then(async (faces) => [faces, await models.findPerson(picture, faces)] as const),
    seen(picture, sessions),
    sessions('sam-decoder'),
  ])
  const people = await peopleApart(picture, seenPicture, faces, person, sessions)
  return { picture, seenPicture, faces, people, models }
}
