import { frameAt, trackAt } from '@/engine/film/faces/cover'
import type { ChosenFace } from '@/engine/film/faces/covers'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { difference, type FilmFaces, type Track } from '@/engine/film/faces/faceTracks'

// A film's faces as a person chooses them. A track has the same place in all lists.

/** How much hair and clothes differ: of surely one person, of two who look alike, of one person in another light. */
const [same, alike, akin] = [0.1, 0.15, 0.3]
/** Whoever is somebody else looks so much more like them than like the chosen one. */
const clearly = 0.6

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

/** Who goes on from somebody for fewer frames than this needs no picture of their own. */
const fewestFrames = 5

/**
 * The faces that a person can choose from, each where it shows best: in the order in which they come. Doubtful ones only where
 * there are no others.
 */
export function peopleIn(faces: FilmFaces): { track: number; face: ChosenFace }[] {
  const hasOthers = faces.tracks.some(({ isDoubtful }) => !isDoubtful)
  return faces.tracks.flatMap((one, track) => {
    const isBrief = one.after.length > 0 && one.seen.filter((seen) => seen).length < fewestFrames
    return (one.isDoubtful && hasOthers) || isBrief ? [] : { track, face: faceOf(faces, track, bestFrame(one)) }
  })
}

/**
 * A chosen face together with everybody who could be the same person: all but those who are clearly somebody else. Too many
 * are hidden rather than too few.
 */
export function withSamePerson(faces: FilmFaces, chosen: number): number[] {
  const { tracks } = faces
  const all = [...tracks.keys()]
  const people = new Set(all.filter((track) => !tracks[track]!.isDoubtful))
  const differ = (one: number, other: number) => difference(tracks[one]!.colours, tracks[other]!.colours)
  const isBeside = (track: number, other: number) =>
    all.some((one) => differ(one, other) < same && showTogether(tracks, one, track))
  const others = new Set(
    all.filter(
      (track) => showTogether(tracks, chosen, track) || (differ(track, chosen) > alike && isBeside(track, chosen)),
    ),
  )
  // Each that is told apart tells others: in another light somebody looks most like they did a moment ago.
  for (const other of others)
    for (const track of people.has(other) ? all : []) {
      const unlike = differ(track, other)
      const isOther = unlike < akin && unlike < clearly * differ(track, chosen) && !isBeside(track, other)
      if (track !== chosen && isOther) others.add(track)
    }
  return all.filter((track) => !others.has(track) && (people.has(track) || differ(track, chosen) < alike))
}

/** Whether two faces are seen side by side on some frame: then they are two people. */
function showTogether(tracks: readonly Track[], one: number, other: number): boolean {
  const [a, b] = [tracks[one]!, tracks[other]!]
  return one !== other && a.seen.some((seen, at) => seen && b.seen[a.from + at - b.from])
}

/** Chooses a face with all that could be the same person, or shows it alone again, with those of them that have no picture. */
export function toggled(
  faces: FilmFaces,
  targets: readonly ChosenFace[],
  { track, face }: { track: number; face: ChosenFace },
): ChosenFace[] {
  const isChosen = targets.some((target) => trackOf(faces, target) === track)
  if (isChosen) {
    const others = targets.filter((target) => trackOf(faces, target) !== track)
    const pictured = new Set(peopleIn(faces).map((one) => one.track))
    const kept = others.map((target) => trackOf(faces, target)).filter((one) => pictured.has(one))
    const hidden = new Set([...pictured, ...kept.flatMap((one) => withSamePerson(faces, one))])
    const shown = new Set(withSamePerson(faces, track).filter((one) => !hidden.has(one)))
    return others.filter((target) => !shown.has(trackOf(faces, target)))
  }
  return withTracks(faces, [...targets, face], withSamePerson(faces, track))
}

/** Chooses all faces, also those that are hardly seen. */
export const withEverybody = (faces: FilmFaces, targets: readonly ChosenFace[]): ChosenFace[] =>
  withTracks(faces, targets, [...faces.tracks.keys()])

function withTracks(faces: FilmFaces, targets: readonly ChosenFace[], tracks: readonly number[]): ChosenFace[] {
  const known = new Set(targets.map((target) => trackOf(faces, target)))
  const missing = tracks.filter((track) => !known.has(track))
  return [...targets, ...missing.map((one) => faceOf(faces, one, bestFrame(faces.tracks[one]!)))]
}
