import { readCubeLut } from '@/engine/cubeLut'
import { Gpu } from '@/engine/gpu/gpu'
import { kernelText, tableKernel } from '@/engine/gpu/kernelText'
import { Passes, reachOfTune, type Tune } from '@/engine/gpu/passes'
import { type Draw, drawnPicture } from '@/engine/gpu/wholePicture'
import { sourceFile } from '@/engine/sourceFile'
import type { SessionState } from '@/engine/vision/session'
import { PlatformError } from '@/platform/errors'
import { clamp } from '@/platform/numbers'

let shared: Passes | null = null

/** The passes of the live previews: what a person confirms looks as it did there. */
function passes(): Passes {
  // A phone takes the graphics card away from pages in the background.
  if (!shared || shared.gpu.gl.isContextLost()) shared = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  return shared
}

export async function tune(session: SessionState, values: Tune): Promise<void> {
  const card = passes()
  await redraw(session, card, reachOfTune(values), (source, frame) => card.tune(source, source, values, frame))
}

export async function applyColorTable(session: SessionState, path: string, percent: number): Promise<void> {
  const table = readCubeLut(await (await sourceFile(path)).text())
  if (!table) throw new PlatformError('bad-media', `"${path}" is no colour table`)
  const { gpu } = passes()
  const texture = gpu.uploadTable(table.values, table.size)
  try {
    await runKernel(session, tableKernel, percent / 100, 0, texture)
  } finally {
    gpu.gl.deleteTexture(texture)
  }
}

/** An effect may look anywhere: it gets as much around each tile as there is room for. */
export const applyEffect = (session: SessionState, shader: string, strength: number): Promise<void> =>
  runKernel(session, shader, strength, 1)

async function runKernel(
  session: SessionState,
  shader: string,
  strength: number,
  reach: number,
  table?: WebGLTexture,
): Promise<void> {
  const card = passes()
  const text = kernelText(shader)
  const intensity = clamp(strength)
  await redraw(session, card, reach, (source, frame) => {
    const drawn = intensity > 0 ? card.kernel(source, source, text, { intensity, table }, frame) : source
    if (intensity > 0 && drawn === source) throw new PlatformError('invalid-argument', 'This effect cannot be drawn')
    return drawn
  })
}

/** `reach` is a share of the longer side. */
async function redraw(session: SessionState, card: Passes, reach: number, draw: Draw): Promise<void> {
  const { pixels } = session.needBase()
  const inPixels = reach * Math.max(pixels.width, pixels.height)
  const drawn = await drawnPicture(card, pixels, inPixels, draw, session.tasks.breathe)
  session.output = drawn === pixels ? null : drawn
}
