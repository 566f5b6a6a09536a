/*
 * Finds a face again at a place given in shares of the picture, and edits it or tells what can be
 * edited. Most operations go through `editFace`: it looks up the face, adds what lies before it,
 * runs the edit on the base and puts the result into `session.output`, or `null` if nothing
 * changed. Blurring works without landmarks and takes several faces at once. What is costly to
 * learn about a face is remembered for as long as its object lives, so that repeated edits of it
 * need not wait again.
 */
import { blurFace } from '@/engine/vision/face/blur'
import { eyesOf, seenEyes } from '@/engine/vision/face/eyes'
import { isMeasured, type MeasuredFace, roomAround } from '@/engine/vision/face/geometry'
import { withEyeColor } from '@/engine/vision/face/irisColor'
import { type Bust, bustOf, relit } from '@/engine/vision/face/light'
import { type MakeUp, madeUp } from '@/engine/vision/face/makeUp'
import { colorOf } from '@/engine/vision/face/paint'
import { type FaceShape, sculpted, withLargerIrises } from '@/engine/vision/face/sculpt'
import { showsTeeth, withWhiterEyes, withWhiterTeeth } from '@/engine/vision/face/whitening'
import { cropped } from '@/engine/vision/pictures'
import type { Face } from '@/engine/vision/seen'
import type { SessionState } from '@/engine/vision/session'
import type { FacePlace, FaceTraits } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import { clamp } from '@/platform/numbers'

/** Another size of the picture may move a face by so much of its own size. */
const tolerance = 0.5

/** The face at a place that was found in some size of the picture. */
async function faceAt(session: SessionState, place: FacePlace): Promise<Face> {
  const base = session.needBase()
  const { width, height } = base.pixels
  // A place names the centre of the face, in shares of the width and the height; from here on
  // everything is in pixels of the base.
  const [x, y] = [place.x * width, place.y * height]
  const size = Math.max(place.width * width, place.height * height)
  const nearest = (faces: readonly Face[]) => {
    const away = ({ box }: Face) => Math.hypot(box.x + box.width / 2 - x, box.y + box.height / 2 - y)
    // `sort` works in place, so a copy is sorted and the session's list keeps its order.
    const [first] = [...faces].sort((one, other) => away(one) - away(other))
    // A face of 200 pixels may be up to 100 away from the place. An empty list gives `null` as
    // well.
    return first && away(first) < size * tolerance ? first : null
  }
  const found = nearest(await base.faces())
  if (found) return found
  // One that was only just found in another size: a closer look settles it.
  const part = roomAround(
    { x, y, width: 0, height: 0 },
    { left: size, top: size, right: size, bottom: size },
    base.pixels,
  )
  // Searches only the surroundings of the place, where the face fills more of the picture than it
  // did in the whole.
  const closer = await session.models.findFaces(cropped(base.pixels, part), session.tasks.breathe)
  // The closer look answers in coordinates of the cropped part. They have to be moved back before
  // `nearest` can compare them with the place.
  const again = nearest(closer.map((face) => movedFace(face, part.x, part.y)))
  if (!again) throw new PlatformError('not-found', 'The face is not there any more')
  return again
}

/**
 * Landmarks are triples of x, y and depth: with a shift of 100 and 50 the first number grows by
 * 100, the second by 50, and the third stays. A face without landmarks keeps `null`.
 */
const movedFace = (face: Face, x: number, y: number): Face => ({
  ...face,
  box: { ...face.box, x: face.box.x + x, y: face.box.y + y },
  landmarks: face.landmarks?.map((value, at) => value + ([x, y, 0][at % 3] ?? 0)) ?? null,
})

/** A slider or a lamp that a finger moves asks the same about a face again and again. */
function remembered<T>(): (face: Face, find: () => Promise<T>) => Promise<T> {
  // The key is the face object itself, so an equal face in a new object is looked at anew. The map
  // is weak and keeps no face alive.
  const known = new WeakMap<Face, Promise<T>>()
  return (face, find) => {
    // The promise is stored, not its result: a second question that comes while the first is still
    // running shares its work. A failed one is forgotten, so that the next question tries again.
    const answer = known.get(face) ?? find()
    known.set(face, answer)
    answer.catch(() => known.delete(face))
    return answer
  }
}
/**
 * What is remembered must depend on the face alone. The place of the lamp and its strength
 * therefore stay outside the bust.
 */
const busts = remembered<Bust>()
const seenFaces = remembered<MeasuredFace>()

/** With what lies before it. Without a network that model may be missing: the tools work all the same, less carefully. */
const seenFace = ({ models }: SessionState, picture: Pixels, face: MeasuredFace): Promise<MeasuredFace> =>
  seenFaces(face, async () => ({ ...face, surface: await models.findSurface(picture, face) })).catch(() => face)

/**
 * Does the slow part ahead of the first edit. The result is dropped here but stays in `seenFaces`,
 * where `editFace` finds it for the same face.
 */
export async function lookAtFirstFace(session: SessionState): Promise<void> {
  const base = session.needBase()
  const face = (await base.faces()).find(isMeasured)
  if (face) await seenFace(session, base.pixels, face)
}

/** Edits a face whose landmarks are known; one in full profile stays as it is. */
async function editFace(
  session: SessionState,
  place: FacePlace,
  edit: (picture: Pixels, face: MeasuredFace) => Pixels | Promise<Pixels>,
): Promise<void> {
  const { pixels } = session.needBase()
  const face = await faceAt(session, place)
  // A face without landmarks skips the edit, and its unchanged pixels then count as no output.
  const edited = isMeasured(face) ? await edit(pixels, await seenFace(session, pixels, face)) : pixels
  session.output = edited === pixels ? null : edited
}

export async function faceTraits(session: SessionState, place: FacePlace): Promise<FaceTraits> {
  const { pixels } = session.needBase()
  const found = await faceAt(session, place)
  // Without landmarks none of the other questions can be asked, so all of them are answered with
  // no.
  if (!isMeasured(found)) return { turnedAway: true, lids: false, eyes: false, teeth: false }
  const face = await seenFace(session, pixels, found)
  return {
    turnedAway: false,
    lids: seenEyes(pixels, face).length > 0,
    eyes: eyesOf(pixels, face).length > 0,
    teeth: showsTeeth(pixels, face),
  }
}

export async function blurFaces(session: SessionState, places: readonly FacePlace[], strength: number): Promise<void> {
  const { pixels } = session.needBase()
  // `blurFace` writes into the picture it gets. The copy keeps the base whole, and the blurs of
  // several faces add up in it.
  const result = { ...pixels, data: pixels.data.slice() }
  for (const place of places) {
    await session.tasks.breathe()
    // Faces are looked up in the base, not in the half-blurred result, so one blur cannot hide the
    // next face. If one is missing the whole operation fails, and the output stays as it was.
    blurFace(result, await faceAt(session, place), clamp(strength))
  }
  // At a strength of 0 the places are still looked up, but the copy is given up for no output.
  session.output = strength > 0 ? result : null
}

export const sculptFace = (session: SessionState, place: FacePlace, shape: FaceShape): Promise<void> =>
  editFace(session, place, (picture, face) => sculpted(picture, face, shape, session.tasks.breathe))

export const makeUpFace = (session: SessionState, place: FacePlace, makeUp: MakeUp): Promise<void> =>
  editFace(session, place, (picture, face) => madeUp(picture, face, makeUp, session.tasks.breathe))

export const colorEyes = (session: SessionState, place: FacePlace, color: string, strength: number): Promise<void> =>
  editFace(session, place, (picture, face) => withEyeColor(picture, face, colorOf(color), clamp(strength)))

export const enlargeIrises = (session: SessionState, place: FacePlace, strength: number): Promise<void> =>
  editFace(session, place, (picture, face) => withLargerIrises(picture, face, clamp(strength), session.tasks.breathe))

export const whitenEyes = (session: SessionState, place: FacePlace, strength: number): Promise<void> =>
  editFace(session, place, (picture, face) => withWhiterEyes(picture, face, clamp(strength)))

export const whitenTeeth = (session: SessionState, place: FacePlace, strength: number): Promise<void> =>
  editFace(session, place, (picture, face) => withWhiterTeeth(picture, face, clamp(strength)))

export const lightFace = (
  session: SessionState,
  place: FacePlace,
  lamp: { x: number; y: number },
  strength: number,
): Promise<void> =>
  editFace(session, place, async (picture, face) => {
    const { models, tasks } = session
    // `seenFace` hands out the same object for a face it knows, so the bust is found again while
    // the lamp moves, and only `relit` has to run.
    const bust = await busts(face, () => bustOf(picture, face, models, tasks.breathe))
    // The lamp comes in shares of the picture: 0.25 and 0.1 in one of 4000 by 3000 mean 1000 and
    // 300 pixels.
    const light = { x: lamp.x * picture.width, y: lamp.y * picture.height }
    return relit(picture, face, bust, light, clamp(strength), tasks.breathe)
  })
