import { type InputVideoTrack, type VideoSample, VideoSampleSink } from 'mediabunny'
import type { FrameReader } from '@/engine/film/faces/coverPath'
import { openMedia } from '@/engine/media/mediaFile'
import { pixelsOf } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** Faces are looked for in frames of at most this size. */
const longestSide = 960
/** Between two looks a head moves evenly: every second frame of most films is enough. */
const shortestStep = 1 / 17
/** Backwards a film is read in pieces of so many frames. */
const pieceFrames = 30

/** The frames of a film or of a photo in which faces are looked for. */
export interface FileFrames {
  /** How long it lasts. */
  readonly seconds: number
  all(): AsyncIterable<{ readonly second: number; readonly picture: Pixels }>
  /** Reads those again that began to show at these seconds. */
  reader(seconds: readonly number[]): FrameReader
  close(): void
}

export async function openFrames(path: string): Promise<FileFrames> {
  const input = await openMedia(path).catch(() => null)
  const track = await input?.getPrimaryVideoTrack()
  if (!input || !track) {
    input?.dispose()
    return openPhoto(path)
  }
  if (!(await track.canDecode())) {
    input.dispose()
    throw new PlatformError('unsupported', 'The browser cannot decode the picture')
  }
  return { ...(await framesOf(track)), close: () => input.dispose() }
}

async function openPhoto(path: string): Promise<FileFrames> {
  const bitmap = await createImageBitmap(await sourceFile(path))
  const size = fitted(bitmap)
  const picture = pixelsOf(await createImageBitmap(bitmap, { resizeWidth: size.width, resizeHeight: size.height }))
  bitmap.close()
  return {
    seconds: 0,
    async *all() {
      yield { second: 0, picture }
    },
    reader: () => ({
      async *read() {
        yield { frame: 0, picture }
      },
    }),
    close() {},
  }
}

function fitted({ width, height }: { width: number; height: number }): { width: number; height: number } {
  const scale = Math.min(1, longestSide / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

async function framesOf(track: InputVideoTrack): Promise<Omit<FileFrames, 'close'>> {
  const { width, height } = fitted({ width: await track.getDisplayWidth(), height: await track.getDisplayHeight() })
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true, alpha: false })!
  const sink = new VideoSampleSink(track)
  const pictureOf = (sample: VideoSample): Pixels => {
    sample.draw(context, 0, 0, width, height)
    return { width, height, data: context.getImageData(0, 0, width, height).data }
  }
  /** Those frames that are wanted, from one second to another. */
  async function* frames(wants: (second: number) => boolean, from?: number, to?: number) {
    for await (const sample of sink.samples(from, to)) {
      const { timestamp: second } = sample
      const picture = wants(second) ? pictureOf(sample) : null
      sample.close()
      if (picture) yield { second, picture }
    }
  }
  return {
    seconds: await track.computeDuration(),
    async *all() {
      let last = Number.NEGATIVE_INFINITY
      const wants = (second: number) => {
        if (second - last < shortestStep) return false
        last = second
        return true
      }
      yield* frames(wants)
    },
    reader(seconds) {
      const near = 0.002
      async function* forwards(from: number, to: number) {
        let frame = from
        const wants = (second: number) => Math.abs(second - seconds[frame]!) < near
        for await (const { picture } of frames(wants, seconds[from]!, seconds[to]! + near)) {
          yield { frame: frame++, picture }
          if (frame > to) return
        }
      }
      return {
        async *read(from, to) {
          if (to >= from) {
            yield* forwards(from, to)
            return
          }
          for (let last = from; last >= to; last -= pieceFrames) {
            const piece = []
            for await (const one of forwards(Math.max(to, last - pieceFrames + 1), last)) piece.push(one)
            yield* piece.reverse()
          }
        },
      }
    },
  }
}
