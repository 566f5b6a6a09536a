import { StillStage } from '@/engine/compositor/stillStage'

/** A call of the stage's method of that name. The first message brings the canvas. */
export type StillCall = { canvas: OffscreenCanvas } | { name: keyof StillStage; args: unknown[] }

let stage: StillStage | null = null
/** Opening a picture takes a moment: what follows waits for it. */
let last: Promise<unknown> = Promise.resolve()

self.onmessage = ({ data }: MessageEvent<StillCall>) => {
  if ('canvas' in data) {
    try {
      stage = new StillStage(data.canvas)
    } catch (error) {
      console.warn('No live previews', error)
    }
    self.postMessage(stage !== null)
    return
  }
  const { name, args } = data
  last = last
    .then(() => (stage![name] as (...args: unknown[]) => unknown).apply(stage, args))
    .catch((error) => console.error(`The preview could not ${name}`, error))
}
