import type { Gpu, Layer } from '@/engine/gpu/gpu'
import { chance } from '@/engine/looks/camera/chance'

export const noiseSide = 256
const tiles = new WeakMap<Gpu, Layer>()

/** A tile of chance that goes on at its edges, one for each card: `noiseText` reads it as `chances`. */
export function noiseTile(gpu: Gpu): Layer {
  const known = tiles.get(gpu)
  if (known) return known
  const random = chance(1)
  const canvas = new OffscreenCanvas(noiseSide, noiseSide)
  const data = Uint8ClampedArray.from({ length: noiseSide ** 2 * 4 }, (_, at) => (at % 4 === 3 ? 255 : random() * 256))
  canvas.getContext('2d')!.putImageData(new ImageData(data, noiseSide), 0, 0)
  const tile = gpu.upload(canvas.transferToImageBitmap())
  const { gl } = gpu
  gl.bindTexture(gl.TEXTURE_2D, tile.texture)
  for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, wrap, gl.REPEAT)
  tiles.set(gpu, tile)
  return tile
}

/** Gives a shader `noiseAt(place)`: three smooth noises from -1 to 1, with one value for each whole place. */
export const noiseText = `
uniform sampler2D chances;
vec3 noiseAt(vec2 place) {
  vec2 cell = floor(place); vec2 f = place - cell;
  return texture(chances, (cell + f * f * (3.0 - 2.0 * f) + 0.5) / ${noiseSide}.0).rgb * 2.0 - 1.0;
}`
