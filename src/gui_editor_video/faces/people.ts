import { frameAt, trackAt } from '@/engine/film/faces/cover'
import type { ChosenFace } from '@/engine/film/faces/covers'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { difference, type FilmFaces, type Track } from '@/engine/film/faces/faceTracks'

// A film's faces as a person chooses them. A track has the same place in all lists.

/** A face that shows so shortly or faintly is mostly none. */
const [fewestFrames, faintest] = [5, 0.75]
/** Hair and clothes of one person differ by so much at most, in one scene and from one to the next. */
const [sameScene, otherScene] = [0.25, 0.1]

const seenFrames = ({ seen }: Track): number => seen.filter((one) => one).length

/** Where the face shows best. */
function bestFrame({ from, seen }: Track): number {
  const worth = (one: Seen | null) => (one ? one.score * Math.min(1, one.size / 60) : 0)
  const best = seen.reduce((best, one, at) => (worth(one) > worth(seen[best]!) ? at : best), 0)
  return from + best
}

/** A track by one of its frames, as the film stores it. */
function faceOf({ width, height, seconds, tracks }: FilmFaces, track: number, frame: number): ChosenFace {
  const { from, seen } = tracks[track]!
  const { x, y, size } = seen[frame - from]!
  return { cx: x / width, cy: y / height, w: size / width, h: size / height, t: seconds[frame]! }
}

/** The faces on one frame, each with its track. */
export function facesAt(faces: FilmFaces, second: number): { track: number; face: ChosenFace }[] {
  const frame = frameAt(faces, second)
  return faces.tracks.flatMap(({ from, seen }, track) =>
    seen[frame - from] ? { track, face: faceOf(faces, track, frame) } : [],
  )
}

export function trackOf(faces: FilmFaces, { cx, cy, t = 0 }: ChosenFace): number {
  return trackAt(faces, frameAt(faces, t), cx * faces.width, cy * faces.height)
}

/** The faces that a person can choose from, each where it shows best: in the order in which they come. */
export function peopleIn(faces: FilmFaces): { track: number; face: ChosenFace }[] {
  return faces.tracks.flatMap((one, track) => {
    const best = Math.max(...one.seen.map((seen) => seen?.score ?? 0))
    const isFace = best >= faintest && seenFrames(one) >= Math.min(fewestFrames, faces.seconds.length)
    return isFace ? { track, face: faceOf(faces, track, bestFrame(one)) } : []
  })
}

/**
 * A chosen face together with all that could be the same person: who comes after a crossing, comes back, or wears the same
 * in another scene. Too many are hidden rather than too few.
 */
export function withSamePerson(faces: FilmFaces, chosen: number): number[] {
  const { tracks, cuts } = faces
  const { colours, from } = tracks[chosen]!
  const isLike = (track: number, most: number) => difference(tracks[track]!.colours, colours) < most
  const found = new Set([chosen])
  for (const track of found)
    for (const [other, { after }] of tracks.entries())
      if (after.includes(track) && isLike(other, sameScene)) found.add(other)
  const scene = (frame: number) => cuts.filter((cut) => cut <= frame).length
  return peopleIn(faces).flatMap(({ track }) => {
    const comesLater = scene(tracks[track]!.from) !== scene(from) && isLike(track, otherScene)
    return found.has(track) || comesLater ? track : []
  })
}

/** Chooses a face, or shows it again. `seen` is where the person tapped it. */
export function toggled(
  faces: FilmFaces,
  targets: readonly ChosenFace[],
  { track, face }: { track: number; face: ChosenFace },
): ChosenFace[] {
  const isChosen = targets.some((target) => trackOf(faces, target) === track)
  if (isChosen) return targets.filter((target) => trackOf(faces, target) !== track)
  const known = new Set(targets.map((target) => trackOf(faces, target)))
  const others = withSamePerson(faces, track).filter((one) => one !== track && !known.has(one))
  return [...targets, face, ...others.map((one) => faceOf(faces, one, bestFrame(faces.tracks[one]!)))]
}
