import { livingPeople, lookAtPeople } from '@server/generator/alive/people'
import { livingPlace } from '@server/generator/alive/place'
import type { Sheet } from '@server/generator/alive/sheet'
import { lookAround } from '@server/generator/alive/surroundings'
import { allAged } from '@server/generator/faces/ages/ages'
import { findingsOn } from '@server/generator/faces/knownPerson'
import { faceStudy, type Study, studied } from '@server/generator/faces/study'
import { type Picture, woven } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { luminanceOf } from '@server/generator/pixels/values'
import { type ActName, poseOf } from '@server/generator/video/acting'

export interface LifeWishes {
  frames: number
  /** What the people do; without it they are just there. */
  act?: ActName
}

/** The photo comes alive: people, animals, leaves, water, clouds, and a camera that moves a little. */
export async function livingPhoto(study: Study, wishes: LifeWishes): Promise<Sheet> {
  const { frames, act } = wishes
  const around = await findingsOn(study.picture, 'film').get('around', () => lookAround(study))
  const people = await peopleSheet(study, wishes)
  // Who does something is watched by a camera that keeps calm.
  const { movements, sky } = livingPlace(study, around, frames, seedFor(study), act && study.faces.length ? 0.4 : 1)
  return { ...people, movements: [...people.movements, ...movements], sky, margin: 0.028 }
}

/** Only the people move, and all else stays exactly where it is. */
export async function peopleSheet(study: Study, { frames, act }: LifeWishes): Promise<Sheet> {
  const { picture, faces } = study
  const look = await findingsOn(picture, 'film').get('people', () => lookAtPeople(study))
  const living = livingPeople(study, look, frames, seedFor(study), act)
  const large = faces.filter(({ size }) => size > picture.width * 0.07)
  const aged = act === 'age' && large.length ? await allAged(study, large, 78) : null
  return {
    ...{ width: picture.width, height: picture.height, frames, photo: woven(picture) },
    movements: living.movements,
    // Lids have the skin of today, which an older face hasn't.
    blinks: aged ? [] : living.blinks,
    later: aged && {
      photo: woven({ ...aged, alpha: picture.alpha }),
      curve: Float32Array.from({ length: frames }, (_, frame) => poseOf('age', frame / frames).other),
    },
    ...{ sky: null, margin: 0 },
  }
}

/** Each photo moves in its own way, and always in the same one. */
const seedFor = ({ picture: { width, height, red } }: Study): number =>
  seedOf(width, height, Math.round((red[red.length >> 1] ?? 0) * 255))

/** The same as `studied`, at once when a film of this photo was made before. */
export async function studiedForFilm(picture: Picture): Promise<Study> {
  const { faces, profiles, person } = await findingsOn(picture, 'film').get('study', async () => {
    const study = await studied(picture)
    return {
      ...study,
      picture: null,
      light: null,
      faces: study.faces.map(({ landmarks, clear }) => ({ landmarks, clear })),
    }
  })
  return {
    ...{ picture, profiles, person, light: luminanceOf(picture) },
    faces: faces.map(({ landmarks, clear }) => faceStudy(landmarks, clear)),
  }
}
