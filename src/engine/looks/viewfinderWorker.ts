import { Gpu, type Layer, whenCardIsBack } from '@/engine/gpu/gpu'
import { longerSide, Passes, type Size, wholeOf } from '@/engine/gpu/passes'
import type { FrameStyle } from '@/engine/looks/camera/cameras'
import { clockTime } from '@/engine/looks/camera/clock'
import { showFramed } from '@/engine/looks/camera/frames'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import type { FaceBox, Looks } from '@/engine/looks/looks'
import { planesIn, smallFrame } from '@/engine/looks/smallFrame'
import { type FramePart, paintCorrected } from '@/platform/browser/correctedFrame'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import type { FrameCorrection } from '@/platform/camera'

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

const card = new OffscreenCanvas(1, 1)
let passes = new Passes(new Gpu(card))
/** Cuts, corrects and reduces frames: a 2D canvas takes them from the camera without a detour wherever a card draws. */
const canvas = new OffscreenCanvas(1, 1)
/** The last frame on the card. The next one is written over it. */
let source: Layer | undefined
const lastLight = {}
const startMs = performance.now()
let wanted: View | null = null
let view: View | null = null
let faces: readonly FaceBox[] = []

/** Of the frames that lie in memory, as they came and as they are drawn. */
let bytes = new Uint8Array()
let small: ImageData | null = null

/** The middle of a frame in this shape, as it is to be seen. */
async function cut(
  frame: VideoFrame,
  correction: FrameCorrection,
  { shape, side }: Pick<View, 'shape' | 'side'>,
): Promise<ImageBitmap | ImageData> {
  const { displayWidth, displayHeight } = frame
  const [width, height] = [Math.min(displayWidth, displayHeight * shape), Math.min(displayHeight, displayWidth / shape)]
  const part = { x: (displayWidth - width) / 2, y: (displayHeight - height) / 2, width, height }
  const scale = Math.min(1, side / Math.max(width, height))
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  const reduced = passes.gpu.isSlow ? await reduce(frame, correction, part, size) : null
  return reduced ?? paintCorrected(canvas, frame, correction, size, part).transferToImageBitmap()
}

/** Answers null for a frame that cannot be made small like this. */
async function reduce(
  frame: VideoFrame,
  correction: FrameCorrection,
  part: FramePart,
  { width, height }: Size,
): Promise<ImageData | null> {
  const { format, displayWidth, codedWidth, visibleRect, colorSpace } = frame
  if (!/^(I420|NV12)$/.test(format ?? '') || (visibleRect?.width ?? codedWidth) !== displayWidth) return null
  const length = frame.allocationSize()
  if (bytes.length < length) bytes = new Uint8Array(length)
  const planes = planesIn(format, await frame.copyTo(bytes))
  if (!planes) return null
  if (small?.width !== width || small.height !== height) small = new ImageData(width, height)
  smallFrame(bytes, planes, colorSpace, part, correction, small)
  return small
}

/** A small copy, in which faces are looked for. */
function glimpseOf(picture: ImageBitmap | ImageData): Promise<ImageBitmap> {
  const scale = glanceSide / longerSide(picture)
  const [resizeWidth, resizeHeight] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  return createImageBitmap(picture, { resizeWidth, resizeHeight })
}

/** One frame after the other: the next one may come before this one is drawn. */
let drawing: Promise<unknown> = Promise.resolve()

async function draw(
  frame: VideoFrame,
  correction: FrameCorrection,
  glances: boolean,
): Promise<{ picture: ImageBitmap; glimpse: ImageBitmap | null }> {
  const { looks, frame: around, ...shown } = view ?? { looks: {}, shape: 2 / 3, side: 1000 }
  const seen = await cut(frame, correction, shown).finally(() => frame.close())
  const glimpse = glances ? await glimpseOf(seen) : null
  source = passes.gpu.upload(seen, source)
  if ('close' in seen) seen.close()
  const seconds = (performance.now() - startMs) / 1000
  const layer = drawLooks(passes, source, knowing(looks, seconds), { ...wholeOf(source), seconds, lastLight })
  if (!around || !showFramed(passes, layer, around)) passes.gpu.show(layer)
  if (layer !== source) passes.gpu.release(layer)
  return { picture: passes.gpu.canvas.transferToImageBitmap(), glimpse }
}

/** With the faces and on the clock of this moment, `seconds` after the start. */
const knowing = ({ taken, leak, ...looks }: Looks, seconds = 0): Looks => ({
  ...looks,
  ...(taken && { taken: { ...taken, faces, on: clockTime(new Date(Date.now() - seconds * 1000)) } }),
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

  /** Reads what these looks need and makes their shaders, which takes longer than many frames. */
  async prepare(looks: Looks): Promise<void> {
    await loadLooks(passes, looks)
    // As large as frames are: shaders differ by that.
    const blank = passes.gpu.blank(source?.width ?? 16, source?.height ?? 16, [0, 0, 0, 1])
    const drawn = drawLooks(passes, blank, knowing(looks))
    for (const layer of new Set([blank, drawn])) passes.gpu.release(layer)
  },

  setFaces(next: readonly FaceBox[]): void {
    faces = next
  },

  async draw(...frame: Parameters<typeof draw>): Promise<Moved<Awaited<ReturnType<typeof draw>>>> {
    const drawn = drawing.then(() => draw(...frame))
    drawing = drawn.catch(() => {})
    const { picture, glimpse } = await drawn
    return new Moved({ picture, glimpse }, glimpse ? [picture, glimpse] : [picture])
  },
}

// Until then the camera shows its frames as they come.
whenCardIsBack(card, async () => {
  const fresh = new Passes(new Gpu(card))
  // What cannot be read was told when it was to be shown.
  if (wanted) await loadLooks(fresh, wanted.looks).catch(() => {})
  source = undefined
  passes = fresh
})

export type ViewfinderWorker = typeof handlers

serveCalls(handlers)
