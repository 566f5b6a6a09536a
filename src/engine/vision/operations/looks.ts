/*
 * Draws records of looks on the graphics card, either over the whole base picture or as a sheet of
 * small samples. In both cases `loadLooks` has to finish before `drawLooks`, which draws at once
 * and cannot wait for files. A mask of the people is made and uploaded only if a record asks for
 * it. `draw` leaves its result in `session.output`; `samples` returns a bitmap and does not touch
 * the session's output.
 */
import { Gpu } from '@/engine/gpu/gpu'
import { sampleZoom } from '@/engine/gpu/kernelText'
import { Passes } from '@/engine/gpu/passes'
import { drawnPicture } from '@/engine/gpu/wholePicture'
import { drawLooks, loadLooks, reachOfLooks } from '@/engine/looks/drawLooks'
import { filesOf, uploadedMask } from '@/engine/looks/lookFiles'
import { type Looks, needsPeople } from '@/engine/looks/looks'
import { greys } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import type { Pixels } from '@/platform/codec'

/**
 * Kept between calls, so that a new context is needed only at first and after a loss.
 */
let shared: Passes | null = null

/** The passes of the live previews: what a person confirms looks as it did there. */
export function passes(): Passes {
  // A phone takes the graphics card away from pages in the background.
  if (!shared || shared.gpu.gl.isContextLost()) shared = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  return shared
}

export async function draw(session: SessionState, looks: Looks): Promise<void> {
  const { pixels } = session.needBase()
  const card = passes()
  await loadLooks(card, looks)
  const people = needsPeople(looks) ? await uploadedMask(card, await peopleOf(session)) : null
  // The reach comes as a share of the longer side and is needed in pixels: 0.01 of 4000 are 40.
  const reach = reachOfLooks(looks, pixels) * Math.max(pixels.width, pixels.height)
  try {
    const drawn = await drawnPicture(
      card,
      pixels,
      reach,
      (source, frame) => drawLooks(card, source, looks, { ...frame, people }),
      session.tasks.breathe,
    )
    // `null` stands for a base that came back as the same object, thus without any change.
    session.output = drawn === pixels ? null : drawn
  } finally {
    // Released even when drawing fails, since the card outlives this call and would keep the
    // layer.
    if (people) card.gpu.release(people)
  }
}

async function peopleOf(session: SessionState): Promise<Pixels> {
  const base = session.needBase()
  return greys(await base.person(), base.pixels)
}

/** The base in small, once for each record, side by side. One that cannot be drawn leaves it as it is. */
export async function samples(session: SessionState, looks: readonly Looks[], side: number): Promise<ImageBitmap> {
  const { pixels } = session.needBase()
  const card = passes()
  const { gpu } = card
  const square = Math.min(pixels.width, pixels.height)
  // Faces stand in the upper part of an upright photo.
  const [x, y] = [Math.round((pixels.width - square) / 2), Math.round((pixels.height - square) / 4)]
  // Cuts the same square from whatever it gets. The mask must go through it too, or it would not
  // lie on the people in the sample.
  const part = async ({ data, width, height }: Pixels) => {
    const image = new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height)
    const small = await createImageBitmap(image, x, y, square, square, {
      resizeWidth: side,
      resizeHeight: side,
      resizeQuality: 'high',
      premultiplyAlpha: 'premultiply',
    })
    const layer = gpu.upload(small)
    small.close()
    return layer
  }
  const sheet = new OffscreenCanvas(side * looks.length, side)
  const context = sheet.getContext('2d')!
  const source = await part(pixels)
  // One record that needs people is enough; the one small mask then serves the whole sheet.
  const people = looks.some(needsPeople) ? await part(await peopleOf(session)) : null
  try {
    for (const [at, one] of looks.entries()) {
      await loadLooks(card, one)
      // The zoom comes from the kernel of the record's effect and widens only the frame: a side of
      // 120 with a zoom of 2 tells the drawing of a frame of 240, while the sample keeps its 120.
      const wide = side * sampleZoom((one.effect && filesOf(card).kernel(one.effect)) ?? '')
      const drawn = drawLooks(card, source, one, { x: 0, y: 0, width: wide, height: wide, people })
      gpu.show(drawn)
      // Must happen before the next round, which shows its own drawing on the same canvas.
      context.drawImage(gpu.canvas, at * side, 0)
      // A record that changes nothing may give back the source, which the next ones still need.
      if (drawn !== source) gpu.release(drawn)
    }
  } finally {
    gpu.release(source)
    if (people) gpu.release(people)
  }
  return sheet.transferToImageBitmap()
}
