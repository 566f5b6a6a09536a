import { frameAt } from '@/engine/film/faces/cover'
import { coverPath, type FrameReader } from '@/engine/film/faces/coverPath'
import { type ChosenFace, type FaceJob, type StoredCovers, storedCovers } from '@/engine/film/faces/covers'
import { type FaceModels, FaceTracker, type FilmFaces } from '@/engine/film/faces/faceTracks'
import { type FileFrames, openFrames } from '@/engine/film/faces/fileFrames'
import type { HeadModels } from '@/engine/film/faces/headFollower'
import { storedJson } from '@/engine/film/faces/storedJson'
import { watchOver } from '@/engine/media/watchPort'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { compileModel } from '@/engine/vision/runtime'
import { serveCalls } from '@/platform/browser/workerCalls'
import { writeFile } from '@/platform/browser/workerFiles'
import type { Watch } from '@/platform/errors'

/** Finding all faces takes so much of the time; the rest is for those that were chosen. */
const findingShare = 0.7

const model = async (name: string) => compileModel(await loadModelFile(name), loadModelFile)

async function openModels(): Promise<HeadModels> {
  const [detector, people, joints] = await Promise.all(
    ['blaze_face.onnx', 'people_finder.tflite', 'body_joints.tflite'].map(model),
  )
  return { detector: detector!, bodies: { people: people!, joints: joints! } }
}

async function openFinders(models: HeadModels): Promise<FaceModels> {
  const [mesh, segmenter] = await Promise.all(['face_mesh.onnx', 'selfie_segmenter.onnx'].map(model))
  return { ...models, mesh: mesh!, segmenter: segmenter! }
}

/** Places to a tenth of a pixel, times to a tenth of a millisecond. */
const shortText = (value: unknown): string =>
  JSON.stringify(value, (_, one) => (typeof one === 'number' ? Math.round(one * 1e4) / 1e4 : one))

async function findFaces(
  frames: FileFrames,
  models: HeadModels,
  { signal, onProgress }: Required<Watch>,
): Promise<FilmFaces> {
  const tracker = new FaceTracker(await openFinders(models))
  for await (const { second, picture } of frames.all()) {
    signal.throwIfAborted()
    await tracker.add(second, picture)
    onProgress(Math.min(1, second / (frames.seconds || 1)))
  }
  return tracker.found
}

async function followed(
  faces: FilmFaces,
  { cx, cy, w, t = 0 }: ChosenFace,
  reader: FrameReader,
  models: HeadModels,
  onProgress: (share: number) => void,
): Promise<StoredCovers> {
  const { width, height, seconds } = faces
  const frame = frameAt(faces, t)
  const seen = { x: cx * width, y: cy * height, size: w * width, angle: 0, score: 1 }
  const path = await coverPath(faces, { frame, seen }, reader, models, onProgress)
  return storedCovers(path, seconds, faces)
}

const handlers = {
  /** Finds all faces of a file, unless that is done, and follows the chosen ones. */
  async follow({ path, facesPath, covers }: FaceJob, port: MessagePort): Promise<FilmFaces> {
    const { signal, onProgress } = watchOver(port)
    const frames = await openFrames(path)
    try {
      const known = await storedJson<FilmFaces>(facesPath)
      if (known && !covers.length) return known
      const whole = known ? 0 : covers.length ? findingShare : 1
      const models = await openModels()
      const finding = { signal, onProgress: (share: number) => onProgress(share * whole) }
      const faces = known ?? (await findFaces(frames, models, finding))
      if (!known) await writeFile(facesPath, shortText(faces))
      for (const [at, { face, path }] of covers.entries()) {
        signal.throwIfAborted()
        const tell = (share: number) => onProgress(whole + ((at + share) * (1 - whole)) / covers.length)
        const stored = await followed(faces, face, abortable(frames.reader(faces.seconds), signal), models, tell)
        await writeFile(path, shortText(stored))
      }
      return faces
    } finally {
      frames.close()
    }
  },
}

const abortable = (reader: FrameReader, signal: AbortSignal): FrameReader => ({
  async *read(from, to) {
    for await (const one of reader.read(from, to)) {
      signal.throwIfAborted()
      yield one
    }
  },
})

export type FaceWorker = typeof handlers

serveCalls(handlers)
