import { engine, platform, service } from '@/app/environment'
import { logDebug, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { pathArgument } from '@/engine/vision/codes'
import { startVision } from '@/media/faces/visionStart'

/** A step of the vision engine that gave no usable result. */
export class ImageProcessingException extends Error {
  constructor(
    readonly reason: string,
    readonly operation: string,
  ) {
    super(`ImageProcessingException: ${reason} (operation: ${operation})`)
    this.name = 'ImageProcessingException'
  }
}

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}

export interface StagedRunResult {
  reply: string
  /** The pulled buffers in the order of their names; null for one that the engine did not make. */
  buffers: (Uint8Array | null)[]
}

/** Buffers that a command reads, and those that are taken out after it. */
export interface Staging {
  push?: readonly (readonly [name: string, bytes: Uint8Array])[]
  pull?: readonly string[]
}

/** Runs share the engine's buffers, so they take turns. */
const runs = service(() => new FutureStreamer())

/** Runs a command with the buffers that it reads; none of them stays behind, also after a failure. */
export async function runStaged(
  operation: () => Promise<string>,
  { push = [], pull = [] }: Staging = {},
): Promise<StagedRunResult> {
  const { vision } = engine()
  return runs().enqueue(async () => {
    await startVision()
    try {
      for (const [name, bytes] of push) {
        logDebug(`pushBytes: ${name}`)
        await vision.pushBytes(name, bytes)
      }
      const reply = await operation()
      const buffers = []
      for (const name of pull) buffers.push(await vision.pullBytes(name))
      return { reply, buffers }
    } finally {
      for (const [name] of push) await vision.deleteBytes(name)
    }
  })
}

/** Asks the engine; an answer that reports an error is thrown. */
export async function getStrChecked(query: string): Promise<string[]> {
  await startVision()
  const words = await engine().vision.getStr(query)
  if (words[0]?.startsWith('ERROR_')) throw new ImageProcessingException(words.join(' '), `getStr ${query}`)
  return words
}

export const queryNativeFlag = async (query: string): Promise<boolean> => (await getStrChecked(query))[0] === '1'

export async function visionBridgeIntSetting(query: string): Promise<number> {
  const [word = ''] = await getStrChecked(query)
  if (!/^-?\d+$/.test(word)) throw new ImageProcessingException(`"${word}" is no whole number`, `getStr ${query}`)
  return Number(word)
}

/** The box of a face, by its number from the left. */
export async function queryNativeRect(face: number): Promise<Rect> {
  const query = `6 ${face}`
  const values = (await getStrChecked(query)).map(Number)
  if (values.length !== 4 || values.some(Number.isNaN))
    throw new ImageProcessingException(`Native returned ${values.length} rect values instead of 4`, `getStr ${query}`)
  return rectOf(values as [number, number, number, number])
}

export const rectOf = ([x, y, width, height]: readonly [number, number, number, number]): Rect => ({
  left: x,
  top: y,
  right: x + width,
  bottom: y + height,
})

/** A path as an argument of a command: blanks would part it in two. */
export const enginePath = (path: string): string => pathArgument(path)

/** The picture as the last command left it. */
export async function fetchNativeImageOut(): Promise<ImageBitmap> {
  const { vision } = engine()
  await vision.set('30 imageOut')
  const image = await vision.pullImage('imageOut')
  if (!image) throw new ImageProcessingException('Native returned invalid image data', 'imageOut')
  return image
}

/** Writes a picture as the image file that the path's ending names. */
export async function saveImageNative(image: ImageBitmap, path: string): Promise<void> {
  const { codec, files } = platform()
  const { width, height, data } = codec.pixels(image)
  const name = enginePath(path)
  const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  const { reply } = await runStaged(() => engine().vision.set(`91 ${name} ${width} ${height}`), {
    push: [[name, bytes]],
  })
  if (reply !== '-1' && files.has(path)) return
  logWarning(`saveImage: failed to save image to ${path}`)
  await files.write(path, await codec.encode(image, 'png'))
}
