import type { BodyModels } from '@/engine/film/faces/bodyLooks'
import { compileModel, type LoadFile, type Model } from '@/engine/vision/runtime'

/** What finds faces in films. */
export interface FilmModels {
  /** 192 × 192; finds faces, also small, turned and blurred ones. */
  readonly finder: Model
  /** 192 × 192; finds a face's features, and says whether they are any. */
  readonly mesh: Model
  /** 256 × 256; tells the skin of a face from that of hands and legs. */
  readonly parts: Model
  /** 256 × 256; tells people from what is behind them. */
  readonly people: Model
  readonly bodies: BodyModels
}

export async function openFilmModels(load: LoadFile): Promise<FilmModels> {
  const model = async (name: string) => compileModel(await load(name), load)
  return {
    finder: await model('face_finder.tflite'),
    mesh: await model('face_mesh.onnx'),
    parts: await model('body_parts.tflite'),
    people: await model('selfie_segmenter.onnx'),
    bodies: { people: await model('people_finder.tflite'), joints: await model('body_joints.tflite') },
  }
}
