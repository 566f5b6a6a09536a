import type { Engine } from '@/engine/engine'
import { cappedArea, type Size } from '@/engine/media/frameSize'

/** What "info.json" beside a film or picture tells of it, so that whoever opens the folder need not look into it. */
export interface MediaInfo {
  readonly realWidth: number
  readonly realHeight: number
  /** As large as it is worked on. */
  readonly processWidth: number
  readonly processHeight: number
  readonly videoType: `VideoTypes.${'videoWithAudio' | 'videoWithoutAudio' | 'videoUnknown'}`
  readonly fps: number
  readonly frameCount: number
  readonly durationSec: number
  readonly rotationDegrees: number
  readonly codec?: string
  readonly container?: string
  readonly bitDepth?: number
  readonly isHDR?: true
  readonly isVFR?: true
}

const mostPixels = 2_000_000

export function pictureInfoOf(size: Size): MediaInfo {
  const { width, height } = cappedArea(size, mostPixels)
  return {
    realWidth: size.width,
    realHeight: size.height,
    processWidth: Math.trunc(width),
    processHeight: Math.trunc(height),
    videoType: 'VideoTypes.videoUnknown',
    fps: 1,
    frameCount: 1,
    durationSec: 1,
    rotationDegrees: 0,
  }
}

/** Null for a file without a picture. */
export function mediaInfoOf(probe: NonNullable<Awaited<ReturnType<Engine['probe']>>>): MediaInfo | null {
  const { width, height, fps = 0, duration, videoDuration, hasAudio, rotation, codec, container, bitDepth } = probe
  if (!width || !height) return null
  const picture = pictureInfoOf({ width, height })
  const durationSec = videoDuration ?? duration
  return {
    ...picture,
    // Encoders take only even sides.
    processWidth: picture.processWidth & ~1,
    processHeight: picture.processHeight & ~1,
    videoType: hasAudio ? 'VideoTypes.videoWithAudio' : 'VideoTypes.videoWithoutAudio',
    fps,
    frameCount: Math.round(durationSec * fps),
    durationSec,
    rotationDegrees: rotation ?? 0,
    codec,
    container,
    bitDepth,
    isHDR: probe.isHDR || undefined,
    isVFR: probe.isVFR || undefined,
  }
}
