import type { AudioJob } from '@/engine/audio/types'
import type { Compositor, MediaProbe, StillCompositor, Thumb } from '@/engine/compositor/types'
import type { MovingSamples } from '@/engine/film/moving/sampleClient'
import type { VisionEngine } from '@/engine/vision/visionEngine'
import type { Watch } from '@/platform/errors'

export interface Engine {
  vision: VisionEngine
  createCompositor(): Promise<Compositor> // 'unsupported' without WebGL2 or WebCodecs
  createStillCompositor(): Promise<StillCompositor>
  registerFallbackFont(path: string): Promise<void> // for every text, in this order
  probe(path: string): Promise<MediaProbe | null>
  openThumb(path: string): Promise<Thumb | null>
  /** Plays entries of the video editor's catalogues over one or two pictures, in squares of so many pixels a side. */
  openMovingSamples(pictures: readonly ImageBitmap[], side: number): MovingSamples
  runAudioJob(job: AudioJob, watch?: Watch): Promise<{ samples: Int16Array }>
}
