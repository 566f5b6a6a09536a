/*
 * Draws small pictures through the real worker and GPU and checks colours at single points. Each
 * test gets a compositor of its own, mounted in one shared host element. Setters only change what
 * the next drawing uses, so `shows` asks for a drawing first and then looks at the canvas until
 * the colours fit or 20 seconds are over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStillCompositor } from '@/engine/compositor/stillCompositor'
import type { StillCompositor } from '@/engine/compositor/types'

type Color = [red: number, green: number, blue: number]
const red: Color = [200, 40, 40]
const blue: Color = [40, 40, 200]
const grey: Color = [100, 100, 100]
const white: Color = [255, 255, 255]
const black: Color = [0, 0, 0]

let still: StillCompositor
const host = document.createElement('div')

beforeEach(async () => {
  document.body.append(host)
  still = await createStillCompositor()
  still.mount(host)
})
afterEach(() => still.destroy())

/** A picture of 40 × 40 with two halves. */
const halves = (top: Color, bottom: Color) => {
  const data = new Uint8ClampedArray(40 * 40 * 4)
  // The first 800 pixels are rows 0 to 19, so y = 5 lies in the top half and y = 35 in the bottom
  // one.
  for (let at = 0; at < 40 * 40; at++) data.set([...(at < 800 ? top : bottom), 255], at * 4)
  return { width: 40, height: 40, data }
}

async function png({ width, height, data }: ReturnType<typeof halves>): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')!.putImageData(new ImageData(data, width), 0, 0)
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
}

/** Draws and waits until the places show these colours. */
async function shows(...places: [x: number, y: number, color: Color][]): Promise<void> {
  still.process()
  // The worker draws later and on its own, so the canvas is read again and again instead of once.
  await vi.waitFor(() => {
    const context = new OffscreenCanvas(40, 40).getContext('2d')!
    context.drawImage(host.querySelector('canvas')!, 0, 0, 40, 40)
    for (const [x, y, color] of places)
      context
        .getImageData(x, y, 1, 1)
        .data.slice(0, 3)
        .forEach((value, at) => {
          expect(Math.abs(value - color[at]!), `${x}, ${y}: channel ${at} is ${value}`).toBeLessThanOrEqual(3)
        })
  }, 20_000)
}

const kernel = (line: string) => `#version 310 es
layout(local_size_x = 8, local_size_y = 8) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
precision highp sampler3D;
uniform sampler3D uLut;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec4 color = imageLoad(inputImage, at);
  ${line}
  imageStore(outputImage, at, color);
}`

test('a filter by its table and its strength, then the tune; a broken effect is left out', async () => {
  still.setSource(halves(red, blue))
  await shows([20, 5, red], [20, 35, blue])

  still.addEffect(kernel('color.rgb = mix(color.rgb, texture(uLut, color.rgb).rgb, uIntensity);'), 'lut_filter')
  // Red runs fastest, then green, then blue. The eight corners of the cube each hold their
  // opposite, so black, the first, becomes white.
  const negative = [0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].flatMap((r) => [1 - r, 1 - g, 1 - b])))
  still.setEffectLut('lut_filter', new Float32Array(negative), 2)
  // The negative of 200, 40, 40 is 55, 215, 215; at half strength below, both 200 with 55 and 40
  // with 215 meet at 127.5.
  await shows([20, 5, [55, 215, 215]])
  still.configureEffect('lut_filter', { intensity: 0.5 })
  await shows([20, 5, [128, 128, 128]])
  still.configureEffect('lut_filter', { intensity: 0 })

  still.addEffect(kernel('this is no shader'), 'image_effect')
  still.setTune({ colorRed: -50 })
  // The tune halves red, from 200 to 100, and leaves green and blue alone. That this shows at all
  // proves that the broken shader did not stop the drawing.
  await shows([20, 5, [100, 40, 40]])

  // The same name replaces the broken effect. Only the top turns black, while the tune still
  // halves the red of the blue half, from 40 to 20.
  still.addEffect(kernel('if (at.y < 20) color.rgb = vec3(0.0);'), 'image_effect')
  await shows([20, 5, black], [20, 35, [20, 40, 200]])

  still.clearEffects()
  still.setTune({})
  await shows([20, 5, red], [20, 35, blue])
})

test('the background blurs, what the mask marks stays', async () => {
  const stripes = halves(grey, grey)
  // The width is even, so odd and even pixels form upright stripes. Their mean is 100, the grey
  // that a wide blur must give.
  for (let at = 0; at < 1600; at++) stripes.data.set(at % 2 ? [120, 120, 120] : [80, 80, 80], at * 4)
  still.setSource(stripes)
  still.setBokeh({ shape: 0, radius: 100, intensity: 1 })
  still.setBokehMaskPng(await png(halves(white, black)))
  await shows([20, 5, [80, 80, 80]], [21, 5, [120, 120, 120]], [20, 35, grey], [21, 35, grey])
  still.removeBokeh()
  await shows([20, 35, [80, 80, 80]], [21, 35, [120, 120, 120]])
})

test('a bent picture shows what lies elsewhere, until it is straight again', async () => {
  still.setSource(halves(red, blue))
  // Everywhere what lies half a picture further down.
  still.setMoves({ columns: 2, rows: 2, values: new Float32Array([0, 0.5, 0, 0.5, 0, 0.5, 0, 0.5]) })
  // The top now shows row 25. The bottom would read past the last row and is expected to stay
  // blue.
  await shows([20, 5, blue], [20, 35, blue])
  still.setMoves(null)
  await shows([20, 5, red], [20, 35, blue])
})
