/*
 * Redraws the base picture of a session on the graphics card: tuned, through a colour table or an
 * effect, or with its background blurred. The operations hand a drawing step to `redraw`, which
 * has it applied to the whole picture and leaves the result in `session.output`. Steps that treat
 * people apart first upload a mask of them. `samples` goes its own way and draws small previews
 * straight onto one sheet. All share the passes kept here, and each frees the textures and layers
 * it has uploaded.
 */
import { readCubeLut } from '@/engine/cubeLut'
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { kernelText, sampleZoom, tableKernel } from '@/engine/gpu/kernelText'
import { type Bokeh, Passes, reachOfBokeh, reachOfTune, type Tune } from '@/engine/gpu/passes'
import { type Draw, drawnPicture } from '@/engine/gpu/wholePicture'
import { maskPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { greys, withMostPixels } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import type { EffectText, Look } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import { clamp } from '@/platform/numbers'

let shared: Passes | null = null

/** The passes of the live previews: what a person confirms looks as it did there. */
export function passes(): Passes {
  // A phone takes the graphics card away from pages in the background.
  if (!shared || shared.gpu.gl.isContextLost()) shared = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  return shared
}

export async function tune(session: SessionState, values: Tune): Promise<void> {
  const card = passes()
  await redraw(session, card, reachOfTune(values), (source, frame) => card.tune(source, source, values, frame))
}

export async function applyColorTable(session: SessionState, path: string, percent: number): Promise<void> {
  const table = await tableOf(path)
  // Asked for after the table has been read, so that no wait stands between this and the same call
  // in `runKernel`: the texture must belong to the context that draws with it.
  const { gpu } = passes()
  const texture = gpu.uploadTable(table.values, table.size)
  try {
    // The `await` matters: without it the texture would be deleted while the picture is still
    // being drawn. A table looks at single pixels, hence the reach of 0; 40 percent become a
    // strength of 0.4.
    await runKernel(session, { shader: tableKernel }, percent / 100, 0, texture)
  } finally {
    gpu.gl.deleteTexture(texture)
  }
}

async function tableOf(path: string): Promise<{ size: number; values: Float32Array }> {
  const table = readCubeLut(await (await sourceFile(path)).text())
  if (!table) throw new PlatformError('bad-media', `"${path}" is no colour table`)
  return table
}

/** An effect may look anywhere: it gets as much around each tile as there is room for. */
export const applyEffect = (session: SessionState, effect: EffectText, strength: number): Promise<void> =>
  runKernel(session, effect, strength, 1)

async function runKernel(
  session: SessionState,
  { shader, hook }: EffectText,
  strength: number,
  reach: number,
  table?: WebGLTexture,
): Promise<void> {
  const card = passes()
  const text = kernelText(shader, hook)
  const intensity = clamp(strength)
  // Finding people is costly, so it is done just for an effect that has a hook.
  const people = hook ? await uploadedMask(card, await peopleOf(session)) : null
  try {
    await redraw(session, card, reach, (source, frame) => {
      // At no intensity the source goes back untouched. Otherwise a kernel that returns its own
      // source has drawn nothing, and that becomes an error instead of a picture that silently
      // stays the same.
      const drawn = intensity > 0 ? card.kernel(source, source, text, { intensity, table, people }, frame) : source
      if (intensity > 0 && drawn === source) throw new PlatformError('invalid-argument', 'This effect cannot be drawn')
      return drawn
    })
  } finally {
    // The mask serves all the drawing steps of the picture and can go only when `redraw` has
    // ended, well or badly.
    if (people) card.gpu.release(people)
  }
}

async function peopleOf(session: SessionState): Promise<Pixels> {
  const base = session.needBase()
  return greys(await base.person(), base.pixels)
}

async function uploadedMask({ gpu }: Passes, mask: Pixels): Promise<Layer> {
  // The mask is held to `mostMaskPixels` before the upload, so it may be coarser than the picture
  // it belongs to.
  const bitmap = await createImageBitmap(imageOf(withMostPixels(mask, mostMaskPixels)))
  const layer = gpu.upload(bitmap)
  bitmap.close()
  return layer
}
/** One layer on every card. */
const mostMaskPixels = 4_000_000

/** Puts what the mask leaves out of focus; without a mask people stay sharp. */
export async function blurBackground(session: SessionState, bokeh: Bokeh, mask?: Blob): Promise<void> {
  const card = passes()
  // A mask that is handed in takes the place of the search for people.
  const layer = await uploadedMask(card, mask ? await maskPixels(mask) : await peopleOf(session))
  try {
    const draw: Draw = (source, frame) => (bokeh.radius > 0 ? card.bokeh(source, source, layer, bokeh, frame) : source)
    await redraw(session, card, reachOfBokeh(bokeh.radius), draw)
  } finally {
    card.gpu.release(layer)
  }
}

/** The base in small, once for each look, side by side. A look is a colour table's path or an effect's text. */
export async function samples(session: SessionState, looks: readonly Look[], side: number): Promise<ImageBitmap> {
  const { pixels } = session.needBase()
  const card = passes()
  const { gpu } = card
  // The largest square that fits, in the middle across and a quarter of the spare height from the
  // top. A photo of 3000 by 4000 gives a square of 3000 at x 0 and y 250; one of 4000 by 3000
  // gives x 500 and y 0.
  const square = Math.min(pixels.width, pixels.height)
  // Faces stand in the upper part of an upright photo.
  const [x, y] = [Math.round((pixels.width - square) / 2), Math.round((pixels.height - square) / 4)]
  // Base and mask go through the same cut, so that they still lie on each other in small.
  const part = async (picture: Pixels) => {
    const small = await createImageBitmap(imageOf(picture), x, y, square, square, {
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
  const people = looks.some((look) => 'hook' in look && look.hook) ? await part(await peopleOf(session)) : null
  try {
    for (const [at, look] of looks.entries()) {
      const table = 'table' in look ? await tableOf(look.table) : null
      const texture = table ? gpu.uploadTable(table.values, table.size) : undefined
      const { shader, hook }: EffectText = 'table' in look ? { shader: tableKernel } : look
      // Only the frame that the kernel is told of grows, not the sample: a side of 100 with a zoom
      // of 2 makes a frame of 200.
      const wide = side * sampleZoom(shader)
      const frame = { x: 0, y: 0, width: wide, height: wide }
      const drawn = card.kernel(
        source,
        source,
        kernelText(shader, hook),
        { intensity: 1, table: texture, people },
        frame,
      )
      gpu.show(drawn)
      // The card has one canvas for all looks, so each sample must be copied to its place before
      // the next is shown. With a side of 100 the third starts at 200.
      context.drawImage(gpu.canvas, at * side, 0)
      // A kernel may hand back the source itself. That one is still needed for the next looks and
      // is released at the end.
      if (drawn !== source) gpu.release(drawn)
      if (texture) gpu.gl.deleteTexture(texture)
    }
  } finally {
    gpu.release(source)
    if (people) gpu.release(people)
  }
  return sheet.transferToImageBitmap()
}

const imageOf = ({ data, width, height }: Pixels): ImageData =>
  new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height)

/** `reach` is a share of the longer side. */
export async function redraw(session: SessionState, card: Passes, reach: number, draw: Draw): Promise<void> {
  const { pixels } = session.needBase()
  // A reach of 0.02 in a picture of 4000 by 3000 is 80 pixels.
  const inPixels = reach * Math.max(pixels.width, pixels.height)
  const drawn = await drawnPicture(card, pixels, inPixels, draw, session.tasks.breathe)
  // The very same object back means that nothing was changed, and `null` says so to the session.
  session.output = drawn === pixels ? null : drawn
}
