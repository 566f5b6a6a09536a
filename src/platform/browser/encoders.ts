import {
  type AudioCodec,
  canEncodeAudio,
  getFirstEncodableAudioCodec,
  getFirstEncodableVideoCodec,
  Quality,
  type VideoCodec,
} from 'mediabunny'
import { PlatformError } from '@/platform/errors'

/** The best codec for MP4 that this browser encodes at this size. */
export async function videoCodec(width: number, height: number, quality: Quality): Promise<VideoCodec> {
  const codec = await getFirstEncodableVideoCodec(['avc', 'vp9', 'av1'], { width, height, quality })
  if (!codec) throw new PlatformError('unsupported', `The browser encodes no video of ${width} × ${height}`)
  return codec
}

export async function soundCodec(): Promise<AudioCodec> {
  // Some browsers encode no AAC themselves, which nearly every player needs. A megabyte that others do not load.
  if (!(await canEncodeAudio('aac'))) (await import('@mediabunny/aac-encoder')).registerAacEncoder()
  return (await getFirstEncodableAudioCodec(['aac', 'opus'])) ?? 'aac'
}

export const bitrate = (bitsPerSecond: number): Quality => new Quality({ bitrate: Math.round(bitsPerSecond) })
