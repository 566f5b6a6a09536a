/*
 * Erases a drawn logo from a darkening wall and compares the result with the bare wall's
 * brightness, at moments where the light differs.
 */
import { emptyPicture, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { erasedFrame, erasingOf } from '@server/generator/video/erasing'
import { expect, it } from 'vitest'

const [width, height] = [240, 160]
const isLogo = (at: number) => Math.abs((at % width) - 190) < 20 && Math.abs(Math.floor(at / width) - 30) < 10

/** Evening falls on a wall with a logo in its corner. */
function frameAt(seconds: number): Picture {
  const picture = emptyPicture(width, height)
  for (const plane of planesOf(picture))
    for (let at = 0; at < plane.length; at++) plane[at] = isLogo(at) ? 1 : dusk(seconds)
  return picture
}
const dusk = (seconds: number) => 0.7 - seconds * 0.2

it('takes a logo out of every frame, in the light of that frame, and leaves the rest alone', async () => {
  // The logo covers columns 171 to 209 and rows 21 to 39, so 39 × 19 pixels are masked.
  const mask: Values = new Float32Array(width * height).map((_, at) => (isLogo(at) ? 1 : 0))
  const erasing = await erasingOf(async (seconds) => frameAt(seconds), mask, [0, 1])
  for (const seconds of [0, 0.3, 0.95]) {
    const { red } = erasedFrame(frameAt(seconds), erasing, seconds)
    const off = red.map((value) => Math.abs(value - dusk(seconds)))
    expect(Math.max(...off)).toBeLessThan(0.04)
    // Row 100, column 60 lies far from the logo, so it must stay nearly exact, not just within
    // 0.04.
    expect(off[100 * width + 60]).toBeLessThan(1e-6)
  }
})
