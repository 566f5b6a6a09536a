import type { LookedClip } from '@/engine/film/clipScene'
import type { VideoProjectDocument } from '@/engine/film/film'
import type { Size } from '@/engine/media/frameSize'
import type { Picture } from '@/platform/camera'
import type { Value } from '@/platform/notifier'

export type PlayerState = 'opening' | 'ready' | 'playing' | 'paused' | 'seeking' | 'error'

export interface FilmView {
  /** The project's folder "proc/", in which the clips lie. */
  readonly folder: string
  /** A clip or a thing on the film that shows alone, in its own shape; time counts from its start. */
  readonly only?: string
  /** How many pixels are drawn; without it as many as the picture has on the screen. */
  readonly size?: Size
  /** A text that stands there whole at any moment, since somebody is writing it. */
  readonly written?: string
  /** What is cut away of clips shows under a red veil. */
  readonly showsCutOuts?: boolean
  /** Nothing is heard. */
  readonly muted?: boolean
}

/** Plays what it shows. */
interface ScenePlayer extends Picture {
  /** 'ready' until it has played; 'error' when the engine itself stopped and cannot go on. */
  readonly state: Value<PlayerState>
  /** The second that is seen. */
  readonly position: Value<number>
  /** From where it stands to the end, or a part of it. Called in the tap itself: phones allow sound only there. */
  play(range?: { from: number; to: number; loop?: boolean }): void
  pause(): void
  /** While playing it goes on from there. */
  seek(seconds: number): void
  close(): Promise<void>
}

/** Shows a film and plays it. What it shows is told as a whole, as often as a finger moves. */
export interface FilmPlayer extends ScenePlayer {
  /** Ids of items whose file cannot be shown or heard here. */
  readonly broken: Value<readonly string[]>
  /** When the second of `position` is seen, as `performance.now` counts: the news of it may come late. */
  readonly seenMs: number
  show(film: VideoProjectDocument, view: FilmView): void
}

/** The same for one clip without a film around it. */
export interface ClipPlayer extends ScenePlayer {
  show(clip: LookedClip): void
}

export interface ExportSettings {
  readonly width: number
  readonly height: number
  readonly fps: number
  /** Bits a second. */
  readonly bitrate: number
  readonly audioBitrate: number
  /** When it was filmed, for a file that is still that film; now without it. */
  readonly takenAt?: Date
}
