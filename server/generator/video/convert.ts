import { join } from 'node:path'
import { openClip, packetsOf, unreadable, uprightFilters } from '@server/generator/video/clipFile'
import { sizeWithin } from '@server/generator/video/sizes'
import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'
import { Decoder, type Demuxer, Encoder, FilterAPI, Muxer, type Packet, type Stream } from 'node-av'
import { FF_ENCODER_AAC, FF_ENCODER_LIBX264 } from 'node-av/constants'

/** More pixels than any film shows. */
const longestSide = 3840
/** So that a jump on the timeline finds its frame quickly. */
const keyFrameSeconds = 1

/** Makes any film that the codecs read into one that every browser shows, in its own size and pace. */
export async function convertedFilm(
  { outputFolder, signal, onProgress }: Pick<GenerationRequest, 'outputFolder' | 'signal' | 'onProgress'>,
  video: string,
): Promise<GenerationResult> {
  const clip = await openClip(video)
  const file = join(outputFolder, 'result.mp4')
  const open: { close(): unknown }[] = [clip.input]
  const opened = <T extends { close(): unknown }>(stage: T): T => {
    open.unshift(stage)
    return stage
  }
  try {
    const output = opened(
      await Muxer.open(file, { format: 'mp4', startTime: clip.input.startTime, options: { movflags: '+faststart' } }),
    )
    const track = async (input: Demuxer, stream: Stream, filters: string, encoder: Encoder): Promise<Track> => {
      const decoder = opened(await Decoder.create(stream, { exitOnError: false }))
      const filter = opened(FilterAPI.create(filters, {}))
      const packets = encoder.packets(filter.frames(decoder.frames(packetsOf(input, stream))))
      return { packets, index: output.addStream(opened(encoder)), next: null }
    }
    const picture = await track(
      clip.input,
      clip.picture,
      await uprightFilters(clip, sizeWithin(clip, longestSide), 'yuv420p', outputFolder),
      await Encoder.create(FF_ENCODER_LIBX264, {
        gopSize: Math.round(clip.fps * keyFrameSeconds),
        options: { preset: 'veryfast', crf: 19 },
      }),
    )
    const tracks = [picture]
    if (clip.sound) {
      // Each track is read for itself, so that none waits for the other.
      const { input, sound } = await openClip(video)
      const filters = 'aresample=48000,aformat=channel_layouts=stereo|mono'
      tracks.push(
        await track(opened(input), sound!, filters, await Encoder.create(FF_ENCODER_AAC, { bitrate: 192_000 })),
      )
    }
    let frames = 0
    for await (const { packet, index } of interleaved(tracks)) {
      signal.throwIfAborted()
      if (index === picture.index) {
        frames++
        onProgress(Math.min(0.99, secondOf(packet) / Math.max(0.1, clip.seconds)))
      }
      await output.writePacket(packet, index)
      packet.free()
    }
    for (const { index } of tracks) await output.writePacket(null, index)
    if (!frames) throw new Error('not one frame can be decoded')
    await output.close()
    return { file }
  } catch (error) {
    signal.throwIfAborted()
    throw unreadable(error)
  } finally {
    for (const stage of open) await stage.close()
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
