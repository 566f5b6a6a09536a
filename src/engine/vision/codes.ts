// Names whose place in their list, counted from 0, stands in commands: new ones go to the end.

export const visionModels = [
  'torchInpainter',
  'onnxBlazeFace',
  'onnxFaceMesh',
  'onnxInpainter',
  'onnxFaceParse',
  'onnxEfficientSam',
  'onnxSelfieSegmenter',
] as const
/**
 * This type keys visionModelFiles, so a model added to the list without a file name does not
 * compile. Query 10 finds a name by its place: 3 asks for onnxInpainter.
 */
export type VisionModel = (typeof visionModels)[number]

/** File names below `assets/models/`. */
export const visionModelFiles: Record<VisionModel, string> = {
  torchInpainter: 'config',
  onnxBlazeFace: 'blaze_face.onnx',
  onnxFaceMesh: 'face_mesh.onnx',
  onnxInpainter: 'config.onnx',
  onnxFaceParse: 'faceparse_q.onnx',
  onnxEfficientSam: 'efficientsam_q.onnx',
  onnxSelfieSegmenter: 'selfie_segmenter.onnx',
}

/**
 * brightness is 0 and vignette is 7. A new name put before blur would turn its 5 into a 6.
 */
export const tuneCodes = [
  'brightness',
  'contrast',
  'hue',
  'saturation',
  'warmness',
  'blur',
  'sharpness',
  'vignette',
] as const

export const makeUpAreas = [
  'sets',
  'blush',
  'contour',
  'highlight',
  'eyeliner',
  'eyelashes',
  'eyeShadow',
  'eyebrows',
  'lips',
] as const

export const bokehShapes = ['circle', 'triangle', 'rectangle', 'hexagon', 'heart'] as const

/**
 * The names stand in groups: eyebrows are 5 to 9, nose 10 to 16, eyes 17 to 22, lips 23 to 27. One
 * more for the eyes still goes after 31, or the lips would move.
 */
export const faceCodes = [
  'faceForeheadSize',
  'faceCheekboneSize',
  'faceHorSize',
  'faceChinVerSize',
  'faceChinSize',
  'eyebrowVerPos',
  'eyebrowSeperation',
  'eyebrowAngle',
  'eyebrowVerSize',
  'eyebrowMidPos',
  'noseHorSize',
  'noseVerSize',
  'noseBridgeHorSize',
  'noseTipHorSize',
  'noseTipVerSize',
  'noseHoleHorSize',
  'noseHoleSize',
  'eyesSize',
  'eyesVerSize',
  'eyesSeperation',
  'eyesAngle',
  'eyesBallHor',
  'eyesBallVer',
  'lipsVerPos',
  'lipsSize',
  'lipsUpperSize',
  'lipsLowerSize',
  'lipsSmile',
  'earsSize',
  'earsRotation',
  'rotationHorizontal',
  'rotationVertical',
] as const

/** Command numbers, one per kind of retouch. */
export const retouchCodes = {
  clothLowerColor: 68,
  clothUpperColor: 69,
  eyeColor: 70,
  eyeBallSize: 71,
  eyeWhiten: 72,
  eyebag: 73,
  foundation: 74,
  hairColor: 75,
  hairShine: 76,
  skinColor: 77,
  skinSmooth: 78,
  teethWhiten: 79,
} as const

/** A path as an argument of a command, where blanks part the arguments. */
export const pathArgument = (path: string): string => path.replaceAll('%', '%25').replaceAll(' ', '%20')

/**
 * Undoes pathArgument in the opposite order. A file really named a%20b travels as a%2520b; if %25
 * were turned back first, that would become a%20b and then a b, which is another file.
 */
export const argumentPath = (argument: string): string => argument.replaceAll('%20', ' ').replaceAll('%25', '%')
