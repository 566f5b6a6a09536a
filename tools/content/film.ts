import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { registerMediabunnyServer } from '@mediabunny/server'
import { BufferTarget, Mp4OutputFormat, Output, VideoSample, VideoSampleSource } from 'mediabunny'
import { type Plate, save } from './plate'

registerMediabunnyServer()

export const rate = 24

interface FilmOptions {
  seconds: number
  /** The moment that stands for the whole, as a share. */
  poster?: number
  fps?: number
  /** Bits for a pixel and frame; calm films need less. */
  quality?: number
  /** Seconds between two frames at which a player can begin; a loop has one. */
  keyFrames?: number
}

/** Writes a loop with H.264 and answers the picture that stands for it. */
export async function film(
  path: string,
  { seconds, poster = 0, fps = rate, quality = 0.085, keyFrames = seconds }: FilmOptions,
  frame: (share: number) => Promise<Plate>,
): Promise<Plate> {
  const frames = Math.round(seconds * fps)
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
  const first = await frame(0)
  const source = new VideoSampleSource({
    codec: 'avc',
    bitrate: Math.round(first.width * first.height * fps * quality),
    keyFrameInterval: keyFrames,
  })
  output.addVideoTrack(source, { frameRate: fps })
  await output.start()
  const chosen = Math.min(frames - 1, Math.round(poster * frames))
  let still = first
  for (let index = 0; index < frames; index++) {
    const plate = index ? await frame(index / frames) : first
    if (index === chosen) still = plate
    const sample = new VideoSample(rgba(plate), {
      ...{ format: 'RGBA', codedWidth: plate.width, codedHeight: plate.height },
      ...{ timestamp: index / fps, duration: 1 / fps },
    })
    await source.add(sample)
    sample.close()
  }
  await output.finalize()
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, new Uint8Array(output.target.buffer!))
  return still
}

function rgba({ width, height, data }: Plate): Uint8Array {
  const pixels = new Uint8Array(width * height * 4)
  for (let from = 0, to = 0; to < pixels.length; from += 3, to += 4) {
    pixels[to] = data[from]!
    pixels[to + 1] = data[from + 1]!
    pixels[to + 2] = data[from + 2]!
    pixels[to + 3] = 255
  }
  return pixels
}

/** A loop and its still, at the place where players look for one: beside the folder of the videos. */
export async function loop(
  path: string,
  options: FilmOptions,
  frame: (share: number) => Promise<Plate>,
): Promise<Plate> {
  const still = await film(path, options, frame)
  await save(still, path.replace(/\/videos\/([^/]+)\.mp4$/, '/$1.poster.jpg'), 68)
  return still
}

/** A catalogue's clip also has a picture of its own name, which stands for it in lists. */
export async function card(
  path: string,
  options: FilmOptions,
  frame: (share: number) => Promise<Plate>,
): Promise<void> {
  await save(await loop(path, options, frame), path.replace(/\.mp4$/, '.webp'), 62)
}
