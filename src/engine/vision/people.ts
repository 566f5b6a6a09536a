import type { VisionModels } from '@/engine/vision/models'
import type { Breathe, Face } from '@/engine/vision/seen'
import { headsOf } from '@/engine/vision/trained/heads'
import { type Head, type PeopleMasks, peopleApart, withoutNeighbours } from '@/engine/vision/trained/people'
import type { Sessions } from '@/engine/vision/trained/session'
import type { SeenPicture } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'

/** Who is in a picture. Nothing is looked for before somebody asks, and nothing twice. */
export interface People {
  /** Those who show their faces, from left to right. */
  faces(): Promise<Face[]>
  /** For every pixel how much of it is somebody, from 0 to 255. */
  everybody(): Promise<Uint8ClampedArray>
  /** The faces, then the heads of those who show none, such as people seen from behind. */
  heads(): Promise<Head[]>
  /** A mask for each head. It takes what the tap model has seen in the picture, which takes seconds. */
  apart(seen: () => Promise<SeenPicture>, sessions: Sessions): Promise<PeopleMasks>
}

/** The answers, which stay true for every copy of the picture. */
export type PeopleFindings = Partial<Record<keyof People, Promise<unknown>>>

/** What `search` finds, once and for all. */
export function foundOnce<T>(findings: Record<string, unknown>, what: string, search: () => Promise<T>): Promise<T> {
  const known = (findings[what] as Promise<T> | undefined) ?? search()
  if (!findings[what]) {
    findings[what] = known
    // What failed or was stopped is asked again the next time.
    known.catch(() => delete findings[what])
  }
  return known
}

export function peopleIn(
  picture: Pixels,
  models: VisionModels,
  breathe?: Breathe,
  findings: PeopleFindings = {},
): People {
  const once = <T>(what: keyof People, search: () => Promise<T>): Promise<T> => foundOnce(findings, what, search)
  const faces = () => once('faces', () => models.findFaces(picture, breathe))
  const everybody = () => once('everybody', () => faces().then((found) => models.findPerson(picture, found, breathe)))
  const heads = () => once('heads', async () => headsOf(picture, await faces(), await everybody(), models))
  return {
    faces,
    everybody,
    heads,
    apart: (seen, sessions) =>
      once('apart', async () => {
        const [found, person] = [await heads(), await everybody()]
        if (!found.length) return withoutNeighbours(found, person)
        return peopleApart(picture, await seen(), found, person, sessions, models)
      }),
  }
}
