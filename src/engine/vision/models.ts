import { type Bodies, findBodies } from '@/engine/vision/bodies'
import { type BodyKinds, bodyKindsIn } from '@/engine/vision/bodyKinds'
import { surfaceOf } from '@/engine/vision/face/surface'
import { type DetailModels, openDetailModels } from '@/engine/vision/faceDetails'
import { findFaces, glancedFaces } from '@/engine/vision/faces'
import { modelPart } from '@/engine/vision/modelPart'
import { findPerson, findPersonIn } from '@/engine/vision/person'
import { compileModel, type LoadFile, type Model } from '@/engine/vision/runtime'
import type { Box, Breathe, Face, Surface } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'

export interface VisionModels {
  /** From left to right; small, leaning and several faces too. */
  findFaces(picture: Pixels, breathe?: Breathe): Promise<Face[]>
  /** Only where upright faces are, within some thirty milliseconds. */
  glance(picture: Pixels): Promise<Box[]>
  /**
   * One value per pixel of the picture: 0 background, 255 person, soft at the edges. It needs the faces, and finds them
   * itself unless it gets them.
   */
  findPerson(picture: Pixels, faces?: Face[], breathe?: Breathe): Promise<Uint8ClampedArray>
  /** The same for a frame of a film whose neighbours tell in which parts to look. */
  findPersonIn(picture: Pixels, parts: Box[]): Promise<Uint8ClampedArray>
  /** How much each place of a box shows somebody, from 0 to 1: also people from behind, with all that they wear and carry. */
  findBodies(picture: Pixels, box: Box): Promise<Bodies>
  /** What each place of a square shows: `bodyKindsIn` tells how it takes and answers it. */
  bodyKinds(square: Float32Array): Promise<BodyKinds>
  /** What can be seen of a face, and what lies before it. */
  findSurface(picture: Pixels, face: Face): Promise<Surface>
}

const withoutPause: Breathe = async () => {}

/** Nothing is loaded before its first use, and each file only once. The backend compiles models in a way of its own. */
export function openVisionModels(
  loadFile: LoadFile,
  compile: (bytes: Uint8Array) => Promise<Model> = (bytes) => compileModel(bytes, loadFile),
): VisionModels {
  const models = new Map<string, Promise<Model>>()
  const model = (name: string): Promise<Model> => {
    const known = models.get(name)
    if (known) return known
    const loading = loadFile(name).then(compile)
    loading.catch(() => models.delete(name))
    models.set(name, loading)
    return loading
  }
  let details: Promise<DetailModels> | null = null
  const openDetails = (): Promise<DetailModels> => {
    details ??= loadFile('face_details.onnx').then((bytes) =>
      openDetailModels((from, to) => compile(modelPart(bytes, from, to))),
    )
    details.catch(() => {
      details = null
    })
    return details
  }
  const faces = async (picture: Pixels, breathe = withoutPause): Promise<Face[]> => {
    const [detector, mesh] = await Promise.all([model('blaze_face.onnx'), model('face_mesh.onnx')])
    const segmenter = () => model('selfie_segmenter.onnx')
    return findFaces(picture, { detector, mesh, segmenter, details: openDetails }, breathe)
  }
  return {
    findFaces: faces,
    glance: async (picture) => glancedFaces(picture, await model('blaze_face.onnx')),
    async findPerson(picture, known, breathe = withoutPause) {
      const [segmenter, bodies] = await Promise.all([model('selfie_segmenter.onnx'), model('body_parts.tflite')])
      return findPerson(picture, known ?? (await faces(picture, breathe)), segmenter, bodies, breathe)
    },
    async findPersonIn(picture, parts) {
      const [segmenter, bodies] = await Promise.all([model('selfie_segmenter.onnx'), model('body_parts.tflite')])
      return findPersonIn(picture, parts, segmenter, bodies)
    },
    findBodies: async (picture, box) => findBodies(picture, box, await model('body_parts.tflite')),
    bodyKinds: async (square) => bodyKindsIn(square, await model('body_parts.tflite')),
    findSurface: async (picture, face) => surfaceOf(picture, face, await model('body_parts.tflite')),
  }
}
