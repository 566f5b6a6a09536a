import { wholeCrop } from '@/engine/film/film'
import type { Picture } from '@/engine/film/picture'
import { type Corners, cornersInFile } from '@/engine/film/place'
import { greennessText, type MatteUniforms, matteText, sourceText, sourceUniforms } from '@/engine/film/shaders'
import { type Layer, passFront } from '@/engine/gpu/gpu'
import type { Passes } from '@/engine/gpu/passes'

/** By what somebody is told from what is behind: the colour of a screen, or a matte. */
export type CutBy = { readonly green: readonly number[] } | ((corners: Corners) => MatteUniforms)

const screenText = `${greennessText}
float isMeant(vec3 c) {
  return smoothstep(0.5, 0.75, greenness(turned(c)) / max(greenness(turned(green)), 0.01));
}`
const besideScreenText = `${greennessText}
float isMeant(vec3 c) {
  return 1.0 - smoothstep(0.02, 0.1, greenness(turned(c)) / max(greenness(turned(green)), 0.01));
}`
const roomText = `${matteText}
float isMeant(vec3 c) { return 1.0 - smoothstep(0.0, 0.1, matteAt()); }`
const frontText = `${matteText}
float isMeant(vec3 c) { return smoothstep(0.9, 1.0, matteAt()); }`
const mainText = `
void main() {
  vec3 c = sourceAt().rgb;
  color = vec4(c, 1.0) * isMeant(c);
}`

const seen = { width: 256, height: 144 }
const kept = { width: 64, height: 36 }
/** How far it is known what is behind somebody, and what they look like themselves, in pixels of the small copy. */
const [behindSpread, frontSpread] = [3, 1.5]
const whole: Corners = { start: [0, 0], across: [1, 0], down: [0, 1] }

/** The colours on both sides of an edge. Each is small, soft and upright, and belongs to whoever asked for it. */
export interface Plates {
  readonly plate: Layer
  /** Who is cut out. */
  readonly front: Layer
}

/**
 * What is behind somebody, without them. Its colour is taken out of edges and hair. No screen is lit evenly, and no room has
 * one colour: what counts is the colour beside each place.
 */
export function platesOf(passes: Passes, picture: Picture, by: CutBy): Plates {
  if (typeof by !== 'function')
    return {
      plate: plateOf(passes, picture, screenText, by, behindSpread),
      front: plateOf(passes, picture, besideScreenText, by, frontSpread),
    }
  return {
    plate: plateOf(passes, picture, roomText, by(whole), behindSpread),
    front: plateOf(passes, picture, frontText, by(whole), frontSpread),
  }
}

function plateOf(
  passes: Passes,
  { source, rotation }: Picture,
  meant: string,
  by: MatteUniforms | { readonly green: readonly number[] },
  spread: number,
): Layer {
  const { gpu } = passes
  const text = `${passFront}${sourceText(source)}${meant}${mainText}`
  const image = sourceUniforms(source, cornersInFile(whole, wholeCrop, false, rotation))
  const sharp = gpu.draw(text, { ...image, ...by }, seen.width, seen.height)!
  const small = passes.reduced(sharp, kept.width, kept.height)
  const soft = passes.blurred(small, spread)
  for (const layer of [sharp, small]) gpu.release(layer)
  return soft
}
