import { encodedPixels } from '@/engine/pixels'
import { lookAtFirstFace } from '@/engine/vision/operations/faces'
import { cropped, cutOut, faceCrop, greys } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import type { Analysis, FaceCrop } from '@/engine/vision/visionEngine'

export async function prepare(session: SessionState, ...analyses: Analysis[]): Promise<void> {
  const base = session.needBase()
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
    const others = boxes.filter((other) => other !== box)
    const bounds = faceCrop(box, scene.pixels, others)
    const path = `${prefix}${crops.length}.png`
    await session.write(path, cropped(scene.pixels, bounds))
    crops.push({ path, bounds })
  }
  return crops
}

export async function cutOutPeople(session: SessionState): Promise<void> {
  const base = session.needBase()
  session.output = cutOut(base.pixels, await base.person())
}
