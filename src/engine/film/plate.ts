import { wholeCrop } from '@/engine/film/film'
import type { Picture } from '@/engine/film/picture'
import { type Corners, cornersInFile } from '@/engine/film/place'
import { greennessText, type MatteUniforms, matteText, sourceText, sourceUniforms } from '@/engine/film/shaders'
import { type Layer, passFront } from '@/engine/gpu/gpu'
import type { Passes } from '@/engine/gpu/passes'

/** By what somebody is told from what is behind: the colour of a screen, or a matte. */
export type CutBy = { readonly green: readonly number[] } | ((corners: Corners) => MatteUniforms)

const screenText = `${greennessText}
float isBehind(vec3 c) {
  return smoothstep(0.5, 0.75, greenness(turned(c)) / max(greenness(turned(green)), 0.01));
}`
const roomText = `${matteText}
float isBehind(vec3 c) { return 1.0 - smoothstep(0.0, 0.1, matteAt()); }`
const mainText = `
void main() {
  vec3 c = sourceAt().rgb;
  color = vec4(c, 1.0) * isBehind(c);
}`

const seen = { width: 256, height: 144 }
const kept = { width: 64, height: 36 }
/** How far it is known what is behind somebody, in pixels of the small copy. */
const spread = 3
const whole: Corners = { start: [0, 0], across: [1, 0], down: [0, 1] }

/**
 * What is behind somebody, without them: upright, small and soft. Its colour is taken out of edges and hair. No screen is lit
 * evenly, and no room has one colour: what counts is the colour beside each place.
 */
export function plateBehind(passes: Passes, { source, rotation }: Picture, by: CutBy): Layer {
  const { gpu } = passes
  const isMatte = typeof by === 'function'
  const text = `${passFront}${sourceText(source)}${isMatte ? roomText : screenText}${mainText}`
  const image = sourceUniforms(source, cornersInFile(whole, wholeCrop, false, rotation))
  const sharp = gpu.draw(text, { ...image, ...(isMatte ? by(whole) : by) }, seen.width, seen.height)!
  const small = passes.reduced(sharp, kept.width, kept.height)
  const soft = passes.blurred(small, spread)
  for (const layer of [sharp, small]) gpu.release(layer)
  return soft
}
