import { writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { brightTable } from '@server/generator/video/brightLight'
import { hasEndlessHeader } from '@server/generator/video/packedHeader'
import { workGate } from '@server/jobs/gate'
import { GenerationError } from '@server/jobs/generator'
import { Codec, Decoder, Demuxer, type IRational, Log, Packet, type Stream } from 'node-av'
import {
  AV_LOG_FATAL,
  AV_PKT_DATA_DISPLAYMATRIX,
  AVCOL_SPC_RESERVED,
  AVCOL_SPC_UNSPECIFIED,
  AVCOL_TRC_ARIB_STD_B67,
  AVCOL_TRC_SMPTE2084,
  type AVColorTransferCharacteristic,
  AVMEDIA_TYPE_AUDIO,
} from 'node-av/constants'
import { clamp } from '@/platform/numbers'

/**
 * The containers that films and sounds come in. Everything else that the codecs' library reads stays closed: some formats
 * are lists that name further files of this machine.
 */
const containers =
  'mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,asf,flv,live_flv,mpeg,mpegvideo,mpegts,m4v,h264,hevc,ogg,mxf,dv,rm,gif,ivf' +
  ',mp3,wav,w64,aiff,flac,aac,ac3,amr'

/** 8K in any shape: cameras film nothing larger. */
const mostPixels = 8192 * 4320
/** Each thread of a decoder holds a frame: of large ones fewer are worked on at once. */
const pixelsInThreads = 4 * 3840 * 2160

export interface Size {
  width: number
  height: number
}

/** A film as it lies in its file. */
export interface ClipFile extends Size {
  input: Demuxer
  picture: Stream
  sound: Stream | undefined
  seconds: number
  fps: number
}

const openInput = async (file: string): Promise<Demuxer> => {
  if (await hasEndlessHeader(file)) throw new Error('Its header would fill the memory')
  Log.setLevel(AV_LOG_FATAL)
  return Demuxer.open(file, { options: { format_whitelist: containers, protocol_whitelist: 'file' } })
}

/** Phones put a second sound beside the usual one, for which nobody has a decoder. */
const soundIn = ({ streams }: Demuxer): Stream | undefined =>
  streams.find(({ codecpar }) => codecpar.codecType === AVMEDIA_TYPE_AUDIO && Codec.findDecoder(codecpar.codecId))

/** Opens whatever has a sound. */
export async function openSoundOf(file: string): Promise<{ input: Demuxer; sound: Stream }> {
  let input: Demuxer | undefined
  try {
    input = await openInput(file)
    const sound = soundIn(input)
    if (!sound) throw new Error('no sound')
    return { input, sound }
  } catch (error) {
    await input?.close()
    throw unreadable(error)
  }
}

/** Opens a film. Its size is the one that people see: upright, with square pixels. */
export async function openClip(file: string): Promise<ClipFile> {
  let input: Demuxer | undefined
  try {
    input = await openInput(file)
    const picture = input.video()
    const sound = soundIn(input)
    if (!picture) throw new Error('no picture')
    if (pixelsOf(picture) > mostPixels) throw new GenerationError(415, 'too_large', 'A film has at most 8K')
    const { width, height } = picture.codecpar
    // Pixels that are no squares grow in one direction, so that nothing is lost.
    const shape = shareOf(picture.sampleAspectRatio) || shareOf(picture.codecpar.sampleAspectRatio) || 1
    const sides = [Math.round(width * Math.max(1, shape)), Math.round(height * Math.max(1, 1 / shape))]
    const { isTurned } = turnOf(picture)
    if (isTurned) sides.reverse()
    return {
      input,
      picture,
      sound,
      width: sides[0]!,
      height: sides[1]!,
      seconds: input.duration,
      fps: clamp(shareOf(picture.avgFrameRate) || shareOf(picture.rFrameRate) || 30, 1, 120),
    }
  } catch (error) {
    await input?.close()
    throw unreadable(error)
  }
}

const shareOf = ({ num, den }: IRational): number => (num > 0 && den > 0 ? num / den : 0)

/** What to tell whoever sent a file that reading ended with this. */
export const unreadable = (cause: unknown): GenerationError =>
  cause instanceof GenerationError
    ? cause
    : new GenerationError(415, 'bad_media', 'The file cannot be read; send an MP4, MOV or WebM file.', cause)

/** Decodes what it can: a damaged place costs its frames, not the film. */
export const decoderOf = (track: Stream): Promise<Decoder> =>
  Decoder.create(track, {
    exitOnError: false,
    // What the file says of its frames may be wrong.
    options: { max_pixels: mostPixels },
    context: { threadCount: clamp(Math.floor(pixelsInThreads / pixelsOf(track)), 1, availableParallelism()) },
  })

const pixelsOf = ({ codecpar }: Stream): number => Math.max(1, codecpar.width * codecpar.height)

/** What is open while a film is read or written. It closes backwards: what came last uses what came before. */
export class Stages {
  readonly #open = new Set<{ close(): unknown }>()

  add<S extends { close(): unknown }>(stage: S): S {
    this.#open.add(stage)
    return stage
  }

  async close(): Promise<void> {
    for (const stage of [...this.#open].reverse()) await stage.close()
  }
}

/** The packets of one track, read as they are asked for; null ends them, as the decoders expect it. */
export async function* packetsOf(input: Demuxer, track: Stream): AsyncGenerator<Packet | null> {
  const file = input.getFormatContext()
  for (;;) {
    await workGate.pass()
    const packet = new Packet()
    packet.alloc()
    const isRead = (await file.readFrame(packet)) >= 0
    if (isRead && packet.streamIndex === track.index) {
      packet.timeBase = track.timeBase
      yield packet
      continue
    }
    packet.free()
    if (isRead) continue
    yield null
    return
  }
}

/** The filters that turn a frame as its camera was held. Cameras only note that beside the frames. */
function turnOf({ codecpar }: Stream): { filters: string[]; isTurned: boolean } {
  const matrix = codecpar.getCodedSideData(AV_PKT_DATA_DISPLAYMATRIX)
  if (!matrix) return { filters: [], isTurned: false }
  const [a, b, c, d] = [0, 4, 12, 16].map((at) => matrix.readInt32LE(at)) as [number, number, number, number]
  if (Math.abs(b) > Math.abs(a)) {
    const way = b > 0 ? (c > 0 ? 'cclock_flip' : 'clock') : c > 0 ? 'cclock' : 'clock_flip'
    return { filters: [`transpose=${way}`], isTurned: true }
  }
  return { filters: [...(a < 0 ? ['hflip'] : []), ...(d < 0 ? ['vflip'] : [])], isTurned: false }
}

/**
 * Filters that make frames upright, in the given size and in a screen's colours. `folder` takes a file that they need for
 * films with more light than a screen has.
 */
export async function uprightFilters(
  { picture }: ClipFile,
  { width, height }: Size,
  format: 'rgba' | 'yuv420p',
  folder: string,
): Promise<string> {
  const { filters, isTurned } = turnOf(picture)
  const [across, down] = isTurned ? [height, width] : [width, height]
  const { colorSpace, colorTrc, width: own } = picture.codecpar
  // Without a note a film has the colours that are usual for its size.
  const isNoted = colorSpace !== AVCOL_SPC_UNSPECIFIED && colorSpace !== AVCOL_SPC_RESERVED
  const from = `in_color_matrix=${isNoted ? 'auto' : own > 1024 ? 'bt709' : 'bt601'}`
  const to = format === 'rgba' ? '' : ':out_color_matrix=bt709:out_range=tv'
  const size = `scale=${across}:${down}:flags=area+accurate_rnd+full_chroma_int:${from}`
  const table = await tableFor(colorTrc, folder)
  return [
    // Old cameras filmed every second line at a time. Among new ones the filter would only keep large frames waiting.
    ...(picture.codecpar.height > 1088 ? [] : ['bwdif=deint=interlaced']),
    ...(table
      ? [size, 'format=gbrp12', `lut3d=file=${escaped(table)}`, `scale=flags=accurate_rnd${to}`, `format=${format}`]
      : [size + to, `format=${format}`]),
    ...(table ? ['setparams=color_primaries=bt709:color_trc=bt709'] : []),
    ...filters,
    'setsar=1',
  ].join(',')
}

async function tableFor(transfer: AVColorTransferCharacteristic, folder: string): Promise<string | null> {
  const curve = transfer === AVCOL_TRC_SMPTE2084 ? 'pq' : transfer === AVCOL_TRC_ARIB_STD_B67 ? 'hlg' : null
  if (!curve) return null
  const table = join(folder, `${curve}.cube`)
  await writeFile(table, brightTable(curve))
  return table
}

/** A path within a filter's options, which stand within a list of filters. */
const escaped = (path: string): string => path.replace(/[\\':]/g, '\\$&').replace(/[\\'[\],;]/g, '\\$&')
