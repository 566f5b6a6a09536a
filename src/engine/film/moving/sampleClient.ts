import type { Sample } from '@/engine/film/moving/samples'
import type { SampleWorker } from '@/engine/film/moving/sampleWorker'
import { readingLanguage } from '@/engine/text/scripts'
import { callsTo } from '@/platform/browser/workerCalls'

/** Plays entries of the catalogues over two pictures. */
export interface MovingSamples {
  /** What a tile shows so many seconds after it began; null for an entry whose file is broken. */
  at(sample: Sample, after: number): Promise<ImageBitmap | null>
  close(): void
}

/** Draws squares with this many pixels a side. */
export function openMovingSamples(pictures: readonly ImageBitmap[], side: number): MovingSamples {
  const worker = new Worker(new URL('./sampleWorker.ts', import.meta.url), {
    type: 'module',
    name: readingLanguage(),
  })
  const calls = callsTo<SampleWorker>(worker)
  const started = calls.start(pictures, side)
  return {
    at: async (sample, after) => {
      await started
      return calls.draw(sample, after)
    },
    close: () => worker.terminate(),
  }
}
