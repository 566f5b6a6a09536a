import { join } from 'node:path'
import {
  decoderOf,
  openClip,
  openSoundOf,
  packetsOf,
  Stages,
  unreadable,
  uprightFilters,
} from '@server/generator/video/clipFile'
import { sizeWithin } from '@server/generator/video/sizes'
import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'
import { type Demuxer, Encoder, FilterAPI, Muxer, type Packet, type Stream } from 'node-av'
import { FF_ENCODER_AAC, FF_ENCODER_LIBX264 } from 'node-av/constants'

/** More pixels than any film shows. */
const longestSide = 3840
/** So that a jump on the timeline finds its frame quickly. */
const keyFrameSeconds = 1

/** Each holds several frames; more of them are no quicker beside a decoder. */
const encodingThreads = 4

type Request = Pick<GenerationRequest, 'outputFolder' | 'signal' | 'onProgress'>

/** Makes any film that the codecs read into one that every browser shows, in its own size and pace. */
export async function convertedFilm(request: Request, video: string): Promise<GenerationResult> {
  const clip = await openClip(video)
  return written('result.mp4', clip.input, request, async (track) => {
    const picture = await track(
      clip,
      clip.picture,
      await uprightFilters(clip, sizeWithin(clip, longestSide), 'yuv420p', request.outputFolder),
      await Encoder.create(FF_ENCODER_LIBX264, {
        gopSize: Math.round(clip.fps * keyFrameSeconds),
        options: { preset: 'veryfast', crf: 19 },
        context: { threadCount: encodingThreads },
      }),
    )
    // Each track is read for itself, so that none waits for the other.
    return clip.sound ? [picture, await soundTrack(track, await openSoundOf(video))] : [picture]
  })
}

/** Makes any sound that the codecs read into one that every browser plays. */
export async function convertedSound(request: Request, file: string): Promise<GenerationResult> {
  const opened = await openSoundOf(file)
  return written('result.m4a', opened.input, request, async (track) => [await soundTrack(track, opened)])
}

const soundTrack = async (track: MakeTrack, opened: { input: Demuxer; sound: Stream }): Promise<Track> =>
  track(
    opened,
    opened.sound,
    'aresample=48000,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
    await Encoder.create(FF_ENCODER_AAC, { bitrate: 192_000 }),
  )

type MakeTrack = (from: { input: Demuxer }, stream: Stream, filters: string, encoder: Encoder) => Promise<Track>

/** Writes tracks into a file, as far as the first one goes. `input` tells when they begin, and how long they are. */
async function written(
  name: string,
  input: Demuxer,
  { outputFolder, signal, onProgress }: Request,
  tracksFrom: (track: MakeTrack) => Promise<Track[]>,
): Promise<GenerationResult> {
  const file = join(outputFolder, name)
  const stages = new Stages()
  stages.add(input)
  try {
    const output = stages.add(
      await Muxer.open(file, {
        format: 'mp4',
        startTime: input.startTime,
        // Written behind our back, what fails there would end the whole process.
        useAsyncWrite: false,
        options: { movflags: '+faststart' },
      }),
    )
    const tracks = await tracksFrom(async (from, stream, filters, encoder) => {
      stages.add(from.input)
      const decoder = stages.add(await decoderOf(stream))
      const filter = stages.add(FilterAPI.create(filters, {}))
      const packets = encoder.packets(filter.frames(decoder.frames(packetsOf(from.input, stream))))
      return { packets, index: output.addStream(stages.add(encoder)), next: null }
    })
    let count = 0
    for await (const { packet, index } of interleaved(tracks)) {
      signal.throwIfAborted()
      if (index === tracks[0]!.index) {
        count++
        onProgress(Math.min(0.99, secondOf(packet) / Math.max(0.1, input.duration)))
      }
      await output.writePacket(packet, index)
      packet.free()
    }
    for (const { index } of tracks) await output.writePacket(null, index)
    if (!count) throw new Error('nothing of it can be decoded')
    await output.close()
    return { file }
  } catch (error) {
    signal.throwIfAborted()
    throw unreadable(error)
  } finally {
    await stages.close()
  }
}

interface Track {
  packets: AsyncGenerator<Packet | null>
  index: number
  next: Packet | null
}

const secondOf = ({ dts, timeBase }: Packet): number => (Number(dts) * timeBase.num) / timeBase.den

/** The packets of all tracks in the order of their times, so that none has to be kept for long. */
async function* interleaved(tracks: readonly Track[]): AsyncGenerator<{ packet: Packet; index: number }> {
  const pull = async (track: Track) => {
    track.next = (await track.packets.next()).value ?? null
  }
  await Promise.all(tracks.map(pull))
  for (;;) {
    const [first] = tracks.filter(({ next }) => next).sort((one, other) => secondOf(one.next!) - secondOf(other.next!))
    if (!first) return
    yield { packet: first.next!, index: first.index }
    await pull(first)
  }
}
