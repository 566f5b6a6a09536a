import { EncodedPacketSink, type InputVideoTrack, VideoSampleSink } from 'mediabunny'
import type { FilmFrames } from '@/engine/film/faces/filmFrames'
import { openMedia } from '@/engine/media/mediaFile'
import { pixelsOf } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** Faces are looked for in frames of at most this size. */
const longestSide = 960
/** Between two looks a head moves evenly: every second frame of most films is enough. */
const shortestStep = 1 / 17
/** Files and decoders round their times differently. */
const near = 0.002

/** The frames of a film or of a photo in which faces are looked for. */
export async function openFrames(path: string): Promise<FilmFrames & { close(): void }> {
  const input = await openMedia(path).catch(() => null)
  const track = await input?.getPrimaryVideoTrack()
  if (!input || !track) {
    input?.dispose()
    return { ...(await photoFrame(path)), close() {} }
  }
  if (!(await track.canDecode())) {
    input.dispose()
    throw new PlatformError('unsupported', 'The browser cannot decode the picture')
  }
  return { ...(await framesOf(track)), close: () => input.dispose() }
}

async function photoFrame(path: string): Promise<FilmFrames> {
  const bitmap = await createImageBitmap(await sourceFile(path))
  const { width, height } = fitted(bitmap)
  const picture = pixelsOf(await createImageBitmap(bitmap, { resizeWidth: width, resizeHeight: height }))
  bitmap.close()
  return {
    ...{ width, height, seconds: [0] },
    async *from() {
      yield picture
    },
  }
}

function fitted({ width, height }: { width: number; height: number }): { width: number; height: number } {
  const scale = Math.min(1, longestSide / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

async function framesOf(track: InputVideoTrack): Promise<FilmFrames> {
  const { width, height } = fitted({ width: await track.getDisplayWidth(), height: await track.getDisplayHeight() })
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true, alpha: false })!
  const seconds = await lookedAt(track)
  return {
    ...{ width, height, seconds },
    async *from(start) {
      let frame = start
      let last: Pixels | null = null
      for await (const sample of new VideoSampleSink(track).samples(seconds[start])) {
        const until = sample.timestamp + near
        const isWanted = seconds[frame]! < until
        if (isWanted) {
          sample.draw(context, 0, 0, width, height)
          last = { width, height, data: context.getImageData(0, 0, width, height).data }
        }
        sample.close()
        // A frame that could not be decoded looks like the next one.
        for (; last && seconds[frame]! < until; frame++) yield last
        if (frame === seconds.length) return
      }
      for (; last && frame < seconds.length; frame++) yield last
    },
  }
}

/** When the frames begin to show that are looked at. That stands in the file, so nothing is decoded. */
async function lookedAt(track: InputVideoTrack): Promise<number[]> {
  const all: number[] = []
  for await (const { timestamp } of new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true }))
    all.push(timestamp)
  const seconds: number[] = []
  // Packets stand in the order in which they are decoded.
  for (const second of all.sort((one, other) => one - other))
    if (second - (seconds.at(-1) ?? Number.NEGATIVE_INFINITY) >= shortestStep) seconds.push(second)
  return seconds
}
