/*
 * Finds the people and the main subject of the session's base picture and turns their masks into
 * PNG blobs, pictures of faces or a cut-out. Everything but `cropFaces`, which opens the photo it
 * is given, works on `needBase()`, so a base has to be set first. Cut-outs go into
 * `session.output` and leave the base as it is.
 */
import { encodedPixels } from '@/engine/pixels'
import { lookAtFirstFace } from '@/engine/vision/operations/faces'
import { cropped, cutOut, faceCrop, greys } from '@/engine/vision/pictures'
import { refinedMask } from '@/engine/vision/refinedMask'
import type { Scene } from '@/engine/vision/scene'
import type { SessionState } from '@/engine/vision/session'
import { isEmpty, subjectEdge } from '@/engine/vision/subject/subject'
import { cutOut as ownColours } from '@/engine/vision/trained/edgeColours'
import type { Analysis, FaceCrop } from '@/engine/vision/visionEngine'

export async function prepare(session: SessionState, ...analyses: Analysis[]): Promise<void> {
  const base = session.needBase()
  // One at a time: a failure keeps the later ones from starting.
  for (const analysis of analyses) await base[analysis]()
  // Face tools begin with it, and its model takes a while to load.
  if (analyses.includes('faces')) void lookAtFirstFace(session)
}

export async function personMask(session: SessionState): Promise<Blob> {
  const base = session.needBase()
  return encodedPixels(greys(await base.person(), base.pixels), 'image/png')
}

export async function cropFaces(session: SessionState, photo: string, prefix: string): Promise<FaceCrop[]> {
  const { scene } = await session.open(photo)
  const crops: FaceCrop[] = []
  const boxes = (await scene.faces()).map(({ box }) => box)
  for (const box of boxes) {
    // Compared as objects, not by their numbers: a second face with an equal box still counts
    // among the others.
    const others = boxes.filter((other) => other !== box)
    const bounds = faceCrop(box, scene.pixels, others)
    // The count so far is the number of the file: with the prefix `a-` the paths are `a-0.png`,
    // `a-1.png`, in the order of the faces.
    const path = `${prefix}${crops.length}.png`
    await session.write(path, cropped(scene.pixels, bounds))
    crops.push({ path, bounds })
  }
  return crops
}

export async function subjectMask(session: SessionState, isRough = false): Promise<Blob | null> {
  const base = session.needBase()
  const mask = isRough ? await roughSubject(base) : await base.subject()
  return mask && encodedPixels(greys(mask, base.pixels), 'image/png')
}

async function roughSubject(base: Scene): Promise<Uint8ClampedArray | null> {
  const shape = await base.shape()
  // Null instead of an empty mask is how the callers learn that there is nothing to cut out.
  return isEmpty(shape) ? null : refinedMask(base.pixels, shape)
}

export async function cutOutRoughly(session: SessionState): Promise<boolean> {
  const base = session.needBase()
  const mask = await roughSubject(base)
  // Where nothing is found, an earlier output stays in place.
  if (mask) session.output = cutOut(base.pixels, mask)
  return mask !== null
}

export async function cutOutSubject(session: SessionState): Promise<boolean> {
  const base = session.needBase()
  const { pixels } = base
  const subject = await base.subject()
  if (!subject) return false
  // The width of the edge goes with the longer side, so that it looks alike in small and large
  // pictures.
  session.output = ownColours(pixels, subject, subjectEdge * Math.max(pixels.width, pixels.height))
  return true
}
