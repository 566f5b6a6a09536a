import type { AudioJob } from '@/engine/audio/types'
import type { Compositor, MediaProbe, StillCompositor, Thumb } from '@/engine/compositor/types'
import type { VideoProjectDocument } from '@/engine/film/film'
import type { ExportSettings, FilmPlayer } from '@/engine/film/types'
import type { VisionEngine } from '@/engine/vision/visionEngine'
import type { Watch } from '@/platform/errors'

export interface Engine {
  vision: VisionEngine
  createCompositor(): Promise<Compositor> // 'unsupported' without WebGL2 or WebCodecs
  openFilmPlayer(): Promise<FilmPlayer> // 'unsupported' without WebGL2 or WebCodecs
  /** Writes the film as it is now; `folder` is the project's "proc/". Until the file is whole, an older one stays. */
  writeFilm(
    film: VideoProjectDocument,
    folder: string,
    path: string,
    settings: ExportSettings,
    watch?: Watch,
  ): Promise<void>
  createStillCompositor(): Promise<StillCompositor>
  registerFallbackFont(path: string): Promise<void> // for every text, in this order
  probe(path: string): Promise<MediaProbe | null>
  openThumb(path: string): Promise<Thumb | null>
  runAudioJob(job: AudioJob, watch?: Watch): Promise<{ samples: Int16Array }>
}
