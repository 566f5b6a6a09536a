import {
  ALL_FORMATS,
  type AudioSample,
  BlobSource,
  Conversion,
  type ConversionOptions,
  Input,
  type InputAudioTrack,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  type StreamTargetChunk,
} from 'mediabunny'
import { sourceFile } from '@/engine/sourceFile'
import { createFile } from '@/platform/browser/workerFiles'
import { PlatformError, type Watch } from '@/platform/errors'

/** Opens a sound or video file; the caller disposes of it. */
export async function openMedia(path: string): Promise<Input> {
  const input = new Input({ source: new BlobSource(await sourceFile(path)), formats: ALL_FORMATS })
  if (await input.canRead()) return input
  input.dispose()
  throw new PlatformError('bad-media', `"${path}" is no sound or video file`)
}

/** A sound or video file, open for the time that `use` takes. */
export async function withMedia<T>(path: string, use: (input: Input) => Promise<T>): Promise<T> {
  const input = await openMedia(path)
  try {
    return await use(input)
  } finally {
    input.dispose()
  }
}

export async function soundOf(input: Input): Promise<InputAudioTrack> {
  const track = await input.getPrimaryAudioTrack()
  if (!track) throw new PlatformError('bad-media', 'This file has no sound')
  if (!(await track.canDecode())) throw new PlatformError('unsupported', 'The browser cannot decode the sound')
  return track
}

/** Writes an MP4 file that takes its name when it is complete. It begins only where there is room for so many bytes. */
export async function writeMp4(path: string, bytes: number, fill: (output: Output) => Promise<void>): Promise<void> {
  const file = await createFile(path)
  const target = new StreamTarget(
    new WritableStream<StreamTargetChunk>({ write: ({ data, position }) => file.write(data, position) }),
    { chunked: true },
  )
  const output = new Output({ format: new Mp4OutputFormat(), target })
  try {
    file.checkRoom(bytes)
    await fill(output)
  } catch (error) {
    await output.cancel().catch(() => {})
    await file.discard()
    throw error
  }
  await file.finish()
}

/** Converts into an MP4 file as the options say; a track that would be lost is a failure. */
export async function convert(
  input: Input,
  path: string,
  options: Omit<ConversionOptions, 'input' | 'output'>,
  { signal, onProgress }: Watch,
): Promise<void> {
  await writeMp4(path, 0, async (output) => {
    const conversion = await Conversion.init({ tracks: 'primary', ...options, input, output })
    const lost = conversion.discardedTracks.find(({ reason }) => reason !== 'discarded_by_user')
    if (!conversion.isValid || lost)
      throw new PlatformError('unsupported', `The browser cannot convert this file (${lost?.reason ?? 'no track'})`)
    conversion.onProgress = onProgress
    const stop = () => void conversion.cancel()
    signal?.addEventListener('abort', stop)
    try {
      signal?.throwIfAborted()
      await conversion.execute()
    } catch (error) {
      throw signal?.aborted ? signal.reason : error
    } finally {
      signal?.removeEventListener('abort', stop)
    }
  })
}

export function channelsOf(sample: AudioSample): Float32Array<ArrayBuffer>[] {
  return Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
    const values = new Float32Array(sample.numberOfFrames)
    sample.copyTo(values, { planeIndex, format: 'f32-planar' })
    return values
  })
}
