import type { Point } from '@server/generator/pixels/warp'

/** Places in the 468-point mesh; "left" and "right" are those of the picture, not of the person. */
export const oval = [
  10, 338, 297, 332, 284, 251, 389, 356, 454, 323, 361, 288, 397, 365, 379, 378, 400, 377, 152, 148, 176, 149, 150, 136,
  172, 58, 132, 93, 234, 127, 162, 21, 54, 103, 67, 109,
]
export const leftEye = [33, 246, 161, 160, 159, 158, 157, 173, 133, 155, 154, 153, 145, 144, 163, 7]
export const rightEye = [263, 466, 388, 387, 386, 385, 384, 398, 362, 382, 381, 380, 374, 373, 390, 249]
export const leftBrow = [70, 63, 105, 66, 107, 55, 65, 52, 53, 46]
export const rightBrow = [300, 293, 334, 296, 336, 285, 295, 282, 283, 276]
export const lips = [61, 185, 40, 39, 37, 0, 267, 269, 270, 409, 291, 375, 321, 405, 314, 17, 84, 181, 91, 146]
export const mouth = [78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308, 324, 318, 402, 317, 14, 87, 178, 88, 95]
export const nose = [
  168, 193, 245, 188, 174, 236, 198, 209, 129, 98, 97, 2, 326, 327, 358, 429, 420, 456, 399, 412, 465, 417,
]

export const nostrils = [98, 97, 2, 326, 327, 290, 1, 60]

export const place = {
  top: 10,
  forehead: 151,
  betweenBrows: 9,
  bridge: 6,
  noseTip: 4,
  noseBase: 2,
  leftWing: 129,
  rightWing: 358,
  leftCorner: 61,
  rightCorner: 291,
  upperLip: 0,
  lowerLip: 17,
  chin: 152,
  leftEyeOuter: 33,
  leftEyeInner: 133,
  rightEyeInner: 362,
  rightEyeOuter: 263,
  leftSide: 234,
  rightSide: 454,
  leftJaw: 172,
  rightJaw: 397,
  leftCheek: 205,
  rightCheek: 425,
} as const

export const pointAt = (landmarks: Float32Array, index: number): Point => ({
  x: landmarks[index * 3]!,
  y: landmarks[index * 3 + 1]!,
})

export const pointsAt = (landmarks: Float32Array, indices: readonly number[]): Point[] =>
  indices.map((index) => pointAt(landmarks, index))

export function centreOf(points: Point[]): Point {
  return {
    x: points.reduce((sum, point) => sum + point.x, 0) / points.length,
    y: points.reduce((sum, point) => sum + point.y, 0) / points.length,
  }
}
