/*
 * Fits a camera's way between two drawn frames of smooth noise, the second shifted and zoomed,
 * while a strip of other noise goes its own way. Two places are carried along that way and
 * compared in pixels.
 */
import { lightsOf } from '@server/generator/motion/lights'
import { noiseFrom } from '@server/generator/pixels/random'
import { cameraBetween } from '@server/generator/video/cameraMotion'
import { expect, test } from 'vitest'

const [width, height] = [192, 108]
const noise = noiseFrom(3)

test('tells how the camera moved, whatever walks through the picture', () => {
  const filmed = (shift: number, zoom: number, walker: number) =>
    lightsOf({
      width,
      height,
      values: Float32Array.from({ length: width * height }, (_, at) => {
        const [x, y] = [at % width, Math.floor(at / width)]
        // The strip, 27 columns wide, goes 20 pixels right while the rest drifts left: the rounds
        // must drop it.
        if (Math.abs(x - walker) < 14 && y > 30) return noise((x - walker) / 5 + 90, y / 5)
        return noise((x * zoom + shift) / 9, (y * zoom) / 9)
      }),
    })
  const way = cameraBetween(filmed(0, 1, 60), filmed(4, 1.02, 80), new Float32Array(width * height).fill(1))
  // What lay at (x, y) lies at ((x − 4) ÷ 1.02, y ÷ 1.02) now.
  for (const [x, y] of [
    [20, 20],
    [150, 90],
  ] as const) {
    // Shifts are shares of the width, also down the picture.
    const place = [way[0] * x + way[1] * y + way[2] * width, way[3] * x + way[4] * y + way[5] * width]
    expect(Math.hypot(place[0]! - (x - 4) / 1.02, place[1]! - y / 1.02)).toBeLessThan(0.3)
  }
})
