import type { SoundLevels } from '@/engine/audio/soundLevels'
import type { AudioJob } from '@/engine/audio/types'
import type { LookedClip } from '@/engine/film/clipScene'
import type { FaceJob } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { VideoProjectDocument } from '@/engine/film/film'
import type { MovingSamples } from '@/engine/film/moving/sampleClient'
import type { ClipPlayer, ExportSettings, FilmPlayer } from '@/engine/film/types'
import type { Development } from '@/engine/looks/developWorker'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import type { PhotoPart } from '@/engine/looks/livePhotoWorker'
import type { Looks } from '@/engine/looks/looks'
import type { Viewfinder } from '@/engine/looks/viewfinder'
import type { Thumb } from '@/engine/media/mediaClient'
import type { MediaProbe } from '@/engine/media/probe'
import type { VisionEngine } from '@/engine/vision/visionEngine'
import type { Watch } from '@/platform/errors'

export interface Engine {
  vision: VisionEngine
  openFilmPlayer(): Promise<FilmPlayer> // 'unsupported' without WebGL2 or WebCodecs
  /** Writes the film as it is now; `folder` is the project's "proc/". Until the file is whole, an older one stays. */
  writeFilm(
    film: VideoProjectDocument,
    folder: string,
    path: string,
    settings: ExportSettings,
    watch?: Watch,
  ): Promise<void>
  /** Writes only what the film sounds like, as clearly as somebody needs it who listens to the words. */
  writeFilmSpeech(film: VideoProjectDocument, folder: string, path: string, watch?: Watch): Promise<void>
  /** Finds all faces of a clip's file, and what hides them. */
  findFilmFaces(job: FaceJob, watch?: Watch): Promise<FilmFaces>
  openClipPlayer(): Promise<ClipPlayer>
  writeClip(clip: LookedClip, path: string, settings: ExportSettings, watch?: Watch): Promise<void>
  openLivePhoto(photo: ImageBitmap, looks?: Looks, part?: PhotoPart): Promise<LivePhoto> // 'unsupported' without WebGL2 in workers
  openViewfinder(): Viewfinder
  loadShooting(looks: readonly Looks[]): Promise<void> // what makes finished photos and clips of shots, ahead of the first
  developPhoto(path: string, development: Development): Promise<Blob> // a JPEG
  probe(path: string): Promise<MediaProbe | null>
  openThumb(path: string): Promise<Thumb | null>
  /** Plays entries of the video editor's catalogues over one or two pictures, in squares of so many pixels a side. */
  openMovingSamples(pictures: readonly ImageBitmap[], side: number): MovingSamples
  runAudioJob(job: AudioJob, watch?: Watch): Promise<void>
  /** How loud a sound is all along. `show` gets it on its way: roughly at once, then more and more exact. */
  readSoundLevels(path: string, show?: (levels: SoundLevels) => void, watch?: Watch): Promise<SoundLevels>
}
