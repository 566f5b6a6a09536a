import type { Input, InputVideoTrack } from 'mediabunny'

/** What a sound or video file holds. Sizes are upright; a sound file has no width, height and fps. */
export interface MediaProbe {
  duration: number
  width?: number
  height?: number
  fps?: number
  videoDuration?: number
  hasAudio?: boolean
  rotation?: number
  codec?: string
  container?: string
  bitDepth?: number
  isHDR?: boolean
  isVFR?: boolean
  isDecodable?: boolean // by this browser
  takenAt?: Date // as the file notes it
}

export async function probed(input: Input): Promise<MediaProbe> {
  const [video, audio, format, { date, creationTime }] = await Promise.all([
    input.getPrimaryVideoTrack(),
    input.getPrimaryAudioTrack(),
    input.getFormat(),
    input.getMetadataTags(),
  ])
  const takenAt = date ?? creationTime ?? undefined
  const duration = await input.computeDuration()
  const shared = {
    duration,
    hasAudio: audio !== null,
    container: format.name.toLowerCase(),
    ...(takenAt && { takenAt }),
  }
  return video
    ? { ...shared, ...(await pictureOf(video)) }
    : { ...shared, codec: (await audio?.getCodec()) ?? undefined, isDecodable: await audio?.canDecode() }
}

async function pictureOf(video: InputVideoTrack): Promise<Partial<MediaProbe>> {
  const [width, height, rotation, codec, parameters, isHDR, videoDuration, rate, isDecodable] = await Promise.all([
    video.getDisplayWidth(),
    video.getDisplayHeight(),
    video.getRotation(),
    video.getCodec(),
    video.getCodecParameterString(),
    video.hasHighDynamicRange(),
    video.computeDuration(),
    video.computeFrameRateMetrics(),
    video.canDecode(),
  ])
  return {
    width,
    height,
    rotation,
    videoDuration,
    isHDR,
    isDecodable,
    codec: codec ?? undefined,
    fps: rate.bestGuessFrameRate,
    isVFR: rate.underlyingFrameRate === null,
    bitDepth: bitDepthOf(parameters ?? ''),
  }
}

/** The codec's own parameter text says how many bits a colour has. */
function bitDepthOf(parameters: string): number {
  const [codec, second = '', , fourth] = parameters.split('.')
  if (codec === 'vp09' || codec === 'av01') return Number(fourth) || 8
  if (codec === 'hvc1' || codec === 'hev1') return second.replace(/^[A-C]/, '') === '2' ? 10 : 8
  // AVC names its profile in the first two digits; High 10 is 6E.
  return codec?.startsWith('avc') && second.toLowerCase().startsWith('6e') ? 10 : 8
}
