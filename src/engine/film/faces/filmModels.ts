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

/** Each is loaded when it is first asked: many films never need all of them. */
export function openFilmModels(load: LoadFile): FilmModels {
  const model = (name: string): Model => {
    let compiled: Promise<Model> | undefined
    return async (input, shape) => {
      compiled ??= load(name).then((bytes) => compileModel(bytes, load))
      return (await compiled)(input, shape)
    }
  }
  return {
    finder: model('face_finder.tflite'),
    mesh: model('face_mesh.onnx'),
    parts: model('body_parts.tflite'),
    people: model('selfie_segmenter.onnx'),
    bodies: { people: model('people_finder.tflite'), joints: model('body_joints.tflite') },
  }
}
