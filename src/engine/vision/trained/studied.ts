import type { VisionModels } from '@/engine/vision/models'
import { peopleIn } from '@/engine/vision/people'
import { reduced } from '@/engine/vision/sampling'
import type { Head, PeopleMasks } from '@/engine/vision/trained/people'
import type { Sessions } from '@/engine/vision/trained/session'
import { type SeenPicture, seen } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'

/** A picture, and what was found in it before anybody asked. */
export interface Studied {
  picture: Pixels
  seenPicture: SeenPicture
  /** First those that show their faces. */
  heads: Head[]
  people: PeopleMasks
  models: VisionModels
}

/** Marks end at the picture's own edges, for which this size is enough. */
const studiedSide = 1200

export async function study(whole: Pixels, models: VisionModels, sessions: Sessions): Promise<Studied> {
  const picture = reduced(whole, studiedSide)
  const who = peopleIn(picture, models)
  // While one runtime loads, the other one works. The first touch needs the decoder at once.
  const [heads, seenPicture] = await Promise.all([who.heads(), seen(picture, sessions), sessions('sam-decoder')])
  const people = await who.apart(async () => seenPicture, sessions)
  return { picture, seenPicture, heads, people, models }
}
