/*
 * Draws the same bytes twice, once through `drawLooks` from uploaded planes and once by the
 * browser from a `VideoFrame`, and compares the pixels. `frameOf` builds both from one list of
 * colours, so a difference comes from the conversion, not the input. The last test checks the
 * geometry and tuning by exact values instead. One `Passes` serves all tests.
 */
import { expect, test, vi } from 'vitest'
import { Gpu } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'
import { drawLooks } from '@/engine/looks/drawLooks'
import type { Planes } from '@/engine/looks/planes'

const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
const [width, height] = [64, 32]

/** Four fields of other colours, as brightness, blue and red with that many bits. */
function frameOf(bits: 8 | 10, colorSpace: Planes['colorSpace']) {
  const fields = [
    [60, 128, 128],
    [170, 118, 138],
    [140, 136, 118],
    [200, 128, 128],
  ] as const
  // Both tint planes have half the width and half the height, so a quarter of the values: 2048,
  // 512 and 512.
  const [sizes, bytes] = [[width * height, (width * height) / 4, (width * height) / 4], bits === 8 ? 1 : 2]
  const planes = sizes.map((size, plane) => {
    const across = plane ? width / 2 : width
    const values = Array.from({ length: size }, (_, at) => {
      // Column half plus twice the row half. In the light plane 1320 is column 40 of row 20, so 1
      // + 2 gives the fourth field.
      const field = (at % across < across / 2 ? 0 : 1) + (at < size / 2 ? 0 : 2)
      // Ten bits hold the same levels four times as large: 60 becomes 240.
      return fields[field]![plane]! << (bits - 8)
    })
    // Views the two-byte values as single bytes, the form that both the upload and the frame take.
    return new Uint8Array(bits === 8 ? values : Uint16Array.from(values).buffer)
  })
  const layers = planes.map((data, plane) =>
    passes.gpu.uploadPlane(data, plane ? width / 2 : width, plane ? height / 2 : height, undefined, bytes as 1 | 2),
  )
  const data = new Uint8Array(planes.reduce((sum, plane) => sum + plane.length, 0))
  // Carries the offset along: in eight bits the planes start at 0, 2048 and 2560, without gaps, as
  // I420 has them.
  planes.reduce((at, plane) => {
    data.set(plane, at)
    return at + plane.length
  }, 0)
  const format = (bits === 8 ? 'I420' : 'I420P10') as VideoPixelFormat
  const frame = new VideoFrame(data, { format, codedWidth: width, codedHeight: height, timestamp: 0, colorSpace })
  return { frame, planes: { planes: layers as unknown as Planes['planes'], width, height, bits, colorSpace } }
}

/** The middles of the four fields. */
const places = [8, 24].flatMap((y) => [16, 48].map((x) => (y * width + x) * 4))

test.each<[8 | 10, Planes['colorSpace']]>([
  [8, { matrix: 'bt709', fullRange: false, transfer: 'bt709' }],
  [8, { matrix: 'smpte170m', fullRange: false, transfer: 'smpte170m' }],
  [8, { matrix: 'bt709', fullRange: true, transfer: 'bt709' }],
  [10, { matrix: 'bt709', fullRange: false, transfer: 'bt709' }],
  [
    10,
    { matrix: 'bt2020-ncl', fullRange: false, transfer: 'pq', primaries: 'bt2020' } as unknown as Planes['colorSpace'],
  ],
  [
    10,
    { matrix: 'bt2020-ncl', fullRange: false, transfer: 'hlg', primaries: 'bt2020' } as unknown as Planes['colorSpace'],
  ],
])('a decoder’s planes of %i bits look as the browser shows that frame: %j', async (bits, colorSpace) => {
  const { frame, planes } = frameOf(bits, colorSpace)
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(frame, 0, 0)
  frame.close()
  const shown = context.getImageData(0, 0, width, height).data
  const drawn = passes.gpu.read(drawLooks(passes, planes, {}))
  // Only middles count, since tints blend where fields meet. Alpha is left out.
  const differences = places.flatMap((at) =>
    [0, 1, 2].map((channel) => Math.abs(drawn[at + channel]! - shown[at + channel]!)),
  )
  expect(Math.max(...differences)).toBeLessThanOrEqual(6)
})

test('a frame of a phone is turned upright, cut and tuned in the same pass', () => {
  const { frame, planes } = frameOf(8, { matrix: 'bt709', fullRange: true })
  frame.close()
  // The spy still calls the real `draw`; it only counts.
  const draw = vi.spyOn(passes.gpu, 'draw')
  const upright = {
    ...planes,
    width: 16,
    height: 32,
    part: { start: [0, 1], across: [0, -1], down: [0.5, 0] },
  } as const
  const drawn = passes.gpu.read(drawLooks(passes, upright, { tune: { colorRed: -100 } }))
  expect(draw).toHaveBeenCalledOnce()
  // The lower left field comes first, the upper left one beside it; the right half is cut off.
  const greenAt = (x: number, y: number) => drawn[(y * 16 + x) * 4 + 1]!
  // Full range leaves light as it is: the lower left green is 140 - 0.187 * 8 + 0.468 * 10, about
  // 143. The upper left one has neutral tints and stays 60.
  expect([greenAt(4, 4), greenAt(4, 28), greenAt(12, 4), greenAt(12, 28)]).toEqual([143, 143, 60, 60])
  expect(drawn[0]).toBe(0)
})
