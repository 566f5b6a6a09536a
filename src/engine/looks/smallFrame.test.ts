/*
 * Makes a 16 by 8 frame in either layout, reduces it to two pixels and checks their colours.
 * `small` joins the planes into one buffer and tells `planesIn` where each begins.
 */
import { expect, test } from 'vitest'
import { planesIn, smallFrame } from '@/engine/looks/smallFrame'

/** Red on the left, blue on the right, as cameras tell colours: light, and how blue and how red it is. */
const [red, blue] = [
  [81, 90, 240],
  [41, 240, 110],
] as const
const [width, height] = [16, 8]
const plane = (channels: readonly number[], size: number, rows: number) =>
  Array.from({ length: size * rows * channels.length }, (_, at) => {
    // With two channels, neighbouring bytes share a pixel: byte 9 is the red tint of column 4.
    const x = Math.floor(at / channels.length) % size
    return (x < size / 2 ? red : blue)[channels[at % channels.length]!]!
  })
const light = plane([0], width, height)
const frames = {
  I420: [light, plane([1], width / 2, height / 2), plane([2], width / 2, height / 2)],
  NV12: [light, plane([1, 2], width / 2, height / 2)],
}
/**
 * In bytes, not pixels: eight pairs of tints also fill 16.
 */
const strides = { I420: [16, 8, 8], NV12: [16, 16] }

function small(format: keyof typeof frames, correction: { mirrored: boolean; gain: number }) {
  const parts = frames[format]
  const places = parts.map((_, at) => ({ offset: parts.slice(0, at).flat().length, stride: strides[format][at]! }))
  const image = { data: new Uint8ClampedArray(2 * 4), width: 2, height: 1 } as ImageData
  // Columns 3 and 6 make the left pixel, 9 and 12 the right one, so neither mixes the halves.
  const part = { x: 2, y: 0, width: 12, height }
  smallFrame(new Uint8Array(parts.flat()), planesIn(format, places)!, {}, part, correction, image)
  const [left, right] = [image.data.slice(0, 3), image.data.slice(4, 7)]
  // Steps of 64 swallow rounding in the conversion; 255 becomes 256.
  return [left, right].map((colour) => [...colour].map((value) => Math.round(value / 64) * 64))
}

test.each(['I420', 'NV12'] as const)('a frame in %s becomes small in its colours, mirrored and darker', (format) => {
  expect(small(format, { mirrored: false, gain: 1 })).toEqual([
    [256, 0, 0],
    [0, 0, 256],
  ])
  expect(small(format, { mirrored: true, gain: 0.5 })).toEqual([
    [0, 0, 192],
    [192, 0, 0],
  ])
  // Null sends the worker's `reduce` back to the canvas way.
  expect(planesIn('RGBA', [{ offset: 0, stride: 64 }])).toBeNull()
})
