/*
 * Does the media work in a worker and answers calls through the `handlers` table. Short questions
 * about a video go by a number: `openVideo` keeps the file open under it, `frame` and
 * `encodedFrame` look it up, and `closeVideo` lets it go. Trims, still clips and sound jobs take a
 * port, through which `watchOver` lets them be stopped and report progress. Their video size comes
 * from `encodableSize`, and their bitrate from that size and the frame rate.
 */
import { CanvasSource, type Input, type InputVideoTrack, VideoSample, VideoSampleSink } from 'mediabunny'
import { readSoundLevels, runSoundJob } from '@/engine/audio/soundJobs'
import type { SoundLevels } from '@/engine/audio/soundLevels'
import type { AudioJob } from '@/engine/audio/types'
import { borrowPageSound } from '@/engine/media/borrowedSound'
import { cappedArea, encodableSize, type Size } from '@/engine/media/frameSize'
import { convert, openMedia, withMedia, writeMp4 } from '@/engine/media/mediaFile'
import { type MediaProbe, probed } from '@/engine/media/probe'
import { watchOver } from '@/engine/media/watchPort'
import { sourceFile } from '@/engine/sourceFile'
import { bitrate, soundCodec, videoCodec } from '@/platform/browser/encoders'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'

/**
 * The picture is stretched to `size`, whose sides may still change to what encoders take: 161 × 90
 * becomes 228 × 128.
 */
export interface TrimJob {
  inPath: string
  outPath: string
  startSec: number
  endSec: number
  size?: Size // default: the source's own
}

export interface StillClipJob {
  imagePath: string
  outPath: string
  seconds: number
}

const soundBitrate = 128_000
const stillFps = 30
const stillPixels = 2_000_000
/**
 * Multiplied by pixels and frames per second: 1920 × 1080 at 30 gives about 6.2 Mbit/s.
 */
const bitsPerPixel = 0.1

interface OpenVideo {
  input: Input
  track: InputVideoTrack
}
/**
 * Open files by their number. Numbers are counted up before use and start at 1, so 0 stays free to
 * mean that nothing was opened.
 */
const videos = new Map<number, OpenVideo>()
let lastVideo = 0

const handlers = {
  async probe(path: string): Promise<MediaProbe | null> {
    // A failure of any kind, such as a missing or unreadable file, becomes null.
    return withMedia(path, probed).catch(() => null)
  },

  /** Answers 0 for a file without pictures that can be shown. */
  async openVideo(path: string): Promise<number> {
    const input = await openMedia(path).catch(() => null)
    const track = await input?.getPrimaryVideoTrack().catch(() => null)
    if (!input || !track || !(await track.canDecode())) {
      // Nobody gets a number for this file, so it has to be closed here.
      input?.dispose()
      return 0
    }
    videos.set(++lastVideo, { input, track })
    return lastVideo
  },

  async frame(video: number, seconds: number, shorterSide: number): Promise<Moved<ImageBitmap> | null> {
    const canvas = await frameAt(video, seconds, shorterSide)
    const image = canvas?.transferToImageBitmap()
    return image ? new Moved(image, [image]) : null
  },

  async encodedFrame(video: number, seconds: number): Promise<Uint8Array | null> {
    const canvas = await frameAt(video, seconds)
    const file = await canvas?.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
    return file ? new Uint8Array(await file.arrayBuffer()) : null
  },

  // A number that is unknown or already closed does nothing. Later requests for it find no entry
  // and get null.
  closeVideo(video: number): void {
    videos.get(video)?.input.dispose()
    videos.delete(video)
  },

  async trim({ inPath, outPath, startSec, endSec, size }: TrimJob, port: MessagePort): Promise<void> {
    await withMedia(inPath, async (input) => {
      // Without a known width or height the sides are 0, `encodableSize` gives null unless the job
      // names a size, and the job ends as bad media.
      const { width = 0, height = 0, fps = 30, takenAt } = await probed(input)
      const frame = encodableSize(size ?? { width, height })
      if (!frame) throw new PlatformError('bad-media', `"${inPath}" has no picture to cut`)
      const quality = bitrate(frame.width * frame.height * fps * bitsPerPixel)
      const codec = await videoCodec(frame.width, frame.height, quality)
      await convert(
        input,
        outPath,
        {
          trim: { start: startSec, end: endSec },
          video: { ...frame, frameRate: fps, fit: 'fill', codec, quality, allowTransformationMetadata: false },
          audio: { codec: await soundCodec(), quality: bitrate(soundBitrate) },
          // It shows what it showed, when it was filmed.
          tags: (own) => ({ ...own, creationTime: takenAt }),
        },
        watchOver(port),
      )
    })
  },

  async stillClip({ imagePath, outPath, seconds }: StillClipJob, port: MessagePort): Promise<void> {
    const { signal, onProgress } = watchOver(port)
    const image = await createImageBitmap(await sourceFile(imagePath)).catch((error) => {
      throw new PlatformError('bad-media', `"${imagePath}" is no picture that can be read`, { cause: error })
    })
    // A picture of 4000 × 3000 is scaled by about 0.408 to 1633 × 1224.7, then cut to the even
    // 1632 × 1224.
    const size = encodableSize(cappedArea(image, stillPixels))!
    const quality = bitrate(size.width * size.height * stillFps * bitsPerPixel)
    const codec = await videoCodec(size.width, size.height, quality)
    const canvas = new OffscreenCanvas(size.width, size.height)
    // Drawn once, as the frames are all the same. The canvas is opaque, so transparent parts of
    // the picture turn black.
    canvas.getContext('2d', { alpha: false })!.drawImage(image, 0, 0, size.width, size.height)
    image.close()
    await writeMp4(outPath, 0, async (output) => {
      const source = new CanvasSource(canvas, { codec, quality })
      output.addVideoTrack(source, { frameRate: stillFps })
      await output.start()
      // At least one frame, even for 0.01 s, which would round to 0.
      const frames = Math.max(1, Math.round(seconds * stillFps))
      for (let frame = 0; frame < frames; frame++) {
        // Thrown inside `writeMp4`, which then cancels the output and discards the unfinished
        // file.
        signal.throwIfAborted()
        await source.add(frame / stillFps, 1 / stillFps)
        onProgress((frame + 1) / frames)
      }
      await output.finalize()
    })
  },

  sound: (job: AudioJob, port: MessagePort): Promise<void> => runSoundJob(job, watchOver(port)),

  // Two ports: `news` carries levels while the reading goes on, `port` serves stopping and
  // progress. The final levels are the answer itself.
  soundLevels: (path: string, news: MessagePort, port: MessagePort): Promise<SoundLevels> =>
    readSoundLevels(path, (levels) => news.postMessage(levels), watchOver(port)),
}

/**
 * Gives null for a closed video, a time without a frame or a failure, which is only logged, so
 * that callers need no handling of their own.
 */
async function frameAt(video: number, seconds: number, shorterSide?: number): Promise<OffscreenCanvas | null> {
  const open = videos.get(video)
  if (!open) return null
  try {
    const { track } = open
    const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()]
    // Frames only get smaller, never larger: 320 × 240 with a shorter side of 150 gives 0.625,
    // with 500 it stays 1.
    const scale = shorterSide ? Math.min(1, shorterSide / Math.min(width, height)) : 1
    const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale))
    const first = await track.getFirstTimestamp()
    // A track may begin later than 0, and before its first frame there is nothing to find; an
    // earlier time therefore gets the first frame.
    const sample = await new VideoSampleSink(track).getSample(Math.max(seconds, first))
    if (!sample) return null
    try {
      const small = scale < 1 ? await shrunk(sample, scale) : null
      // When `shrunk` gives null, the full frame is drawn into the smaller canvas instead, with
      // the same result but more slowly.
      const drawn = small ?? sample
      drawn.draw(canvas.getContext('2d')!, 0, 0, canvas.width, canvas.height)
      small?.close()
    } finally {
      sample.close()
    }
    return canvas
  } catch (error) {
    console.warn(`No frame at ${seconds} s`, error)
    return null
  }
}

/**
 * A small copy of a frame that the processor has decoded. Drawn as it is, it would take three times as long, and the browser
 * would keep all of it: 8 MB for each second of a timeline.
 */
async function shrunk(sample: VideoSample, scale: number): Promise<VideoSample | null> {
  const { width, height } = sample.visibleRect
  const bytes = width * height * 4
  const frame = sample.toVideoFrame()
  try {
    // Some browsers know no other format than the frame's own.
    if (frame.format !== 'I420' || frame.allocationSize({ format: 'RGBA' }) !== bytes) return null
    const data = new Uint8ClampedArray(bytes)
    await frame.copyTo(data, { format: 'RGBA' })
    const image = await createImageBitmap(new ImageData(data, width, height), {
      resizeWidth: Math.ceil(width * scale),
      resizeHeight: Math.ceil(height * scale),
      resizeQuality: 'medium',
    })
    // The copied pixels are not turned yet, so the rotation goes along for drawing. The time does
    // not matter for a copy that is only drawn.
    const small = new VideoSample(image, { timestamp: 0, rotation: sample.rotation })
    image.close()
    return small
  } finally {
    frame.close()
  }
}

export type MediaWorker = typeof handlers

// Comes before the calls are served, so that no job looks for a sound decoder before this one is
// registered.
borrowPageSound()
serveCalls(handlers)
