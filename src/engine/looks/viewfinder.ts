import type { FaceBox, Looks } from '@/engine/looks/looks'
import type { View, ViewfinderWorker } from '@/engine/looks/viewfinderWorker'
import type { VisionEngine } from '@/engine/vision/visionEngine'
import { callsTo } from '@/platform/browser/workerCalls'
import type { DrawFrame } from '@/platform/camera'
import { mix } from '@/platform/numbers'

/** Draws the frames of a camera with looks, as fast as they come. */
export interface Viewfinder {
  readonly draw: DrawFrame
  /** Where faces were last, in shares of what is shown. */
  readonly faces: readonly FaceBox[]
  /** Resolves with the first frame that is drawn like this. */
  show(view: View): Promise<void>
  /** Looks that may be shown next: then they are there at once. Meanwhile the picture can stumble. */
  prepare(looks: Looks): Promise<void>
  close(): void
}

/** Faces are looked for this often; in between they stay. */
const glanceEveryMs = 350
/** A frame that takes longer to draw comes too late for a smooth picture, and one this quick leaves room for more pixels. */
const lateMs = 34
const quickMs = 14
const leastSide = 400
/** A face that is missed once is still there. */
const keptMs = 1200

export function openViewfinder(vision: Pick<VisionEngine, 'glance'>): Viewfinder {
  const worker = new Worker(new URL('./viewfinderWorker.ts', import.meta.url), { type: 'module' })
  const calls = callsTo<ViewfinderWorker>(worker)
  /** Frames on their way. */
  let drawing = 0
  const seen = new SteadyFaces()
  let lastDrawing: Promise<unknown> = Promise.resolve()
  let glancedMs = 0
  let isGlancing = false
  let view: View | null = null
  /** Those who wait for a frame in the look that the worker has now. */
  let waiting: (() => void)[] = []
  /** How many of the wanted pixels this device draws in time, along a side. */
  let scale = 1
  let usualMs = (lateMs + quickMs) / 2

  const send = async () => {
    if (!view) return
    const side = Math.max(Math.min(view.side, leastSide), view.side * scale)
    await calls.show({ ...view, side }).catch((error) => console.error('A look cannot be shown', error))
  }
  const keepPace = (ms: number) => {
    // Single slow frames, such as the first of a look, do not count.
    usualMs += (Math.min(ms, 3 * lateMs) - usualMs) * 0.15
    const next = usualMs > lateMs ? scale * 0.8 : usualMs < quickMs ? scale * 1.25 : scale
    if (next === scale || next > 1.3 || next * (view?.side ?? 0) < leastSide * 0.8) return
    scale = Math.min(1, next)
    usualMs = (lateMs + quickMs) / 2
    void send()
  }
  const glance = async (image: ImageBitmap) => {
    isGlancing = true
    try {
      seen.update(await vision.glance(image), performance.now())
      if (view) void calls.setFaces(seen.faces)
    } catch (error) {
      // Without faces all looks still work.
      console.warn('The camera cannot look for faces', error)
      glancedMs = Number.POSITIVE_INFINITY
    } finally {
      image.close()
      isGlancing = false
    }
  }
  return {
    get faces() {
      return seen.faces
    },
    async draw(frame, correction) {
      const now = performance.now()
      const glances = !isGlancing && now - glancedMs > glanceEveryMs
      if (glances) glancedMs = now
      const seenNow = waiting
      waiting = []
      drawing++
      const drawn = calls.draw(frame, correction, glances)
      lastDrawing = drawn
      // The worker holds it too, for a shorter time: a camera has few, and stands still while all are held.
      frame.close()
      const { picture, glimpse } = await drawn.finally(() => drawing--)
      // Who shares the way with others waits for them too.
      keepPace((performance.now() - now) / (drawing + 1))
      if (glimpse) void glance(glimpse)
      for (const tell of seenNow) tell()
      return picture
    },
    async show(next) {
      view = next
      await send()
      await new Promise<void>((resolve) => waiting.push(resolve))
    },
    prepare: (looks) => calls.prepare(looks),
    close() {
      // A frame on its way there would never be given back to the camera.
      void lastDrawing.catch(() => {}).then(() => worker.terminate())
    },
  }
}

/** Faces that neither flicker nor jump. */
class SteadyFaces {
  #known: { box: FaceBox; seenMs: number }[] = []

  get faces(): readonly FaceBox[] {
    return this.#known.map(({ box }) => box)
  }

  update(found: readonly FaceBox[], nowMs: number): void {
    const old = this.#known.filter(({ seenMs }) => nowMs - seenMs < keptMs)
    const next = found.map((face) => {
      const at = old.findIndex(
        ({ box }) => Math.hypot(box.x - face.x, box.y - face.y) < Math.max(box.width, face.width),
      )
      const [before] = at < 0 ? [] : old.splice(at, 1)
      return { box: before ? between(before.box, face, 0.6) : face, seenMs: nowMs }
    })
    this.#known = [...next, ...old]
  }
}

const between = (one: FaceBox, other: FaceBox, share: number): FaceBox => ({
  x: mix(one.x, other.x, share),
  y: mix(one.y, other.y, share),
  width: mix(one.width, other.width, share),
  height: mix(one.height, other.height, share),
})
