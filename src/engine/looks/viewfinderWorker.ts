import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { Passes, wholeOf } from '@/engine/gpu/passes'
import type { FrameStyle } from '@/engine/looks/camera/cameras'
import { framed } from '@/engine/looks/camera/frames'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import type { FaceBox, Looks } from '@/engine/looks/looks'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'

/** What a person sees while they take a picture. */
export interface View {
  /** Faces are added where the looks ask for them. */
  readonly looks: Looks
  /** The width of what is shown over its height: the middle of each frame. */
  readonly shape: number
  /** How many pixels it has on the screen, along its longer side. */
  readonly side: number
  /** What stands around a photo. */
  readonly frame?: FrameStyle
}

/** Enough to find faces in. */
const glanceSide = 384

const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
/** Cuts, mirrors and reduces frames: a 2D canvas takes them from the camera without a detour, on every device. */
const canvas = new OffscreenCanvas(1, 1)
const context = canvas.getContext('2d', { alpha: false })!
const startMs = performance.now()
let wanted: View | null = null
let view: View | null = null
let faces: readonly FaceBox[] = []

/** The middle of a frame in this shape. */
function cut(frame: VideoFrame, mirrored: boolean, { shape, side }: Pick<View, 'shape' | 'side'>): void {
  const { displayWidth, displayHeight } = frame
  const [width, height] = [Math.min(displayWidth, displayHeight * shape), Math.min(displayHeight, displayWidth / shape)]
  const scale = Math.min(1, side / Math.max(width, height))
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size)
  context.setTransform(mirrored ? -1 : 1, 0, 0, 1, mirrored ? size.width : 0, 0)
  const [left, top] = [(displayWidth - width) / 2, (displayHeight - height) / 2]
  context.drawImage(frame, left, top, width, height, 0, 0, size.width, size.height)
}

const knowing = ({ taken, leak, ...looks }: Looks): Looks => ({
  ...looks,
  ...(taken && { taken: { ...taken, faces } }),
  ...(leak && { leak: { faces, ...leak } }),
})

const handlers = {
  async show(next: View): Promise<void> {
    wanted = next
    try {
      await loadLooks(passes, next.looks)
    } finally {
      if (wanted === next) view = next
    }
  },

  setFaces(next: readonly FaceBox[]): void {
    faces = next
  },

  async draw(
    frame: VideoFrame,
    mirrored: boolean,
    glances: boolean,
  ): Promise<Moved<{ picture: ImageBitmap; small: ImageBitmap | null }>> {
    const { looks, frame: around, ...shown } = view ?? { looks: {}, shape: 2 / 3, side: 1000 }
    cut(frame, mirrored, shown)
    frame.close()
    const scale = glanceSide / Math.max(canvas.width, canvas.height)
    const small = glances
      ? await createImageBitmap(canvas, {
          resizeWidth: Math.round(canvas.width * scale),
          resizeHeight: Math.round(canvas.height * scale),
        })
      : null
    const bitmap = canvas.transferToImageBitmap()
    const source = passes.gpu.upload(bitmap)
    bitmap.close()
    const seconds = (performance.now() - startMs) / 1000
    let layer: Layer = drawLooks(passes, source, knowing(looks), { ...wholeOf(source), seconds })
    if (around) {
      const whole = framed(passes, layer, around, 'around')
      if (whole && layer !== source) passes.gpu.release(layer)
      layer = whole ?? layer
    }
    passes.gpu.show(layer)
    if (layer !== source) passes.gpu.release(layer)
    passes.gpu.release(source)
    const picture = passes.gpu.canvas.transferToImageBitmap()
    return new Moved({ picture, small }, small ? [picture, small] : [picture])
  },
}

export type ViewfinderWorker = typeof handlers

serveCalls(handlers)
