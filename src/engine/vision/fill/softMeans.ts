import { windowMeans } from '@/engine/vision/trained/colourFit'

/** Means around each place of a square, in which what is close counts more. */
export const softMeans = (plane: Float32Array, side: number, reach: number): Float32Array =>
  windowMeans(windowMeans(plane, side, side, reach), side, side, reach)
