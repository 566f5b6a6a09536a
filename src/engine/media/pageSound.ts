// Some browsers decode sound only on the page, and only whole files. Workers hand it over in pieces, each a small file.

export interface SoundQuestion {
  readonly soundFile: ArrayBuffer
  readonly rate: number
  readonly answer: MessagePort
}

export type Decode = (file: ArrayBuffer, rate: number) => Promise<Float32Array[]>

/** The channels of a file's sound. */
export async function decodedFile(file: ArrayBuffer, rate: number): Promise<Float32Array[]> {
  const sound = await new OfflineAudioContext(2, 1, rate).decodeAudioData(file)
  return Array.from({ length: sound.numberOfChannels }, (_, channel) => sound.getChannelData(channel))
}

/** Decodes for a worker that cannot do it by itself. */
export function withPageSound(worker: Worker): Worker {
  worker.addEventListener('message', async ({ data }: MessageEvent<Partial<SoundQuestion>>) => {
    if (!data.soundFile) return
    const channels = await decodedFile(data.soundFile, data.rate!).catch((error) => String(error))
    data.answer!.postMessage(channels)
  })
  return worker
}
