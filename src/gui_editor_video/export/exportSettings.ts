import type { VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import type { ExportSettings } from '@/engine/film/types'
import type { Size } from '@/engine/media/frameSize'

/** The shorter side in pixels, the longest last. */
export const exportResolutions = [
  { value: 480, label: '480 P' },
  { value: 720, label: '720 P' },
  { value: 1080, label: '1080 P' },
  { value: 1440, label: '2K' },
] as const
/** Frames a second. */
export const exportFrameRates = [25, 30, 50, 60] as const
/** In millions of bits a second. */
export const exportBitrates = [5, 10, 20, 50, 100] as const

/** What a person chooses before an export. */
export interface ExportChoice {
  readonly resolution: (typeof exportResolutions)[number]['value']
  readonly fps: (typeof exportFrameRates)[number]
  readonly mbps: (typeof exportBitrates)[number]
}

type Film = VideoProjectDocument

/** More pixels than the sharpest clip has would only make the file larger. */
export const sourceShortSide = (clips: Film['videoClips']): number =>
  Math.max(0, ...clips.map(({ sourceWidth, sourceHeight }) => Math.min(sourceWidth, sourceHeight)))

export const isResolutionAllowed = ({ videoClips }: Film, resolution: number): boolean =>
  resolution <= sourceShortSide(videoClips)

/** As sharp as the clips are, and as fast as the first one. */
export function usualChoice({ videoClips }: Film): ExportChoice {
  const { fps = 30 } = videoClips[0] ?? {}
  // A photo has more pixels than any film: one between them is no reason to enlarge all of them.
  const filmed = videoClips.filter(({ isImage }) => !isImage)
  const most = sourceShortSide(filmed.length ? filmed : videoClips)
  const allowed = exportResolutions.findLast(({ value }) => value <= most)
  return {
    resolution: allowed?.value ?? exportResolutions[0].value,
    fps: exportFrameRates.reduce((near, rate) => (Math.abs(rate - fps) < Math.abs(near - fps) ? rate : near)),
    mbps: 20,
  }
}

/** Encoders take only even sides. */
const even = (length: number): number => Math.floor(length + 1e-6) & ~1

/** The size of the file: the film's shape, with a shorter side as long as wished for, but no longer than clips have. */
export function computeExportSize(film: Film, resolution: number): Size {
  const ratio = film.canvasWidth / film.canvasHeight || 1
  const side = even(Math.min(resolution, sourceShortSide(film.videoClips) || resolution))
  return ratio >= 1 ? { width: even(side * ratio), height: side } : { width: side, height: even(side / ratio) }
}

/** Who takes care of the picture hears the difference, too. With less than 128 kbit/s, drums are cut off. */
const audioBitrateFor = (mbps: number): number => (mbps <= 20 ? 128 : mbps <= 50 ? 192 : 256) * 1000

export const exportSettingsFor = (film: Film, { resolution, fps, mbps }: ExportChoice): ExportSettings => ({
  ...computeExportSize(film, resolution),
  fps,
  bitrate: mbps * 1e6,
  audioBitrate: audioBitrateFor(mbps),
})

/** How many bytes the file can have: where little moves, encoders need far fewer. */
export const exportBytes = (film: Film, { mbps }: ExportChoice): number =>
  ((mbps * 1e6 + audioBitrateFor(mbps)) / 8) * filmEnd(film)
