/*
 * Checks collage geometry by its resulting numbers: layouts come from the catalogue file or from
 * small boxes built here, then pass through cells, photo fitting, gestures, dividers and matching.
 * The helpers turn boxes into layouts and back, so that a case can be written in plain shares of
 * the canvas. Without a ratio the canvas is a square of 360, which the expected positions and
 * areas count on. The catalogue is read once and shared, so no test may change it.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pinchPhoto } from '@/gui_collage/canvas/gestures'
import { cellsOf, fitFrameImage, frameIndexAt, offsetFor, turned } from '@/gui_collage/layout/cells'
import { type Collage, fitted, swapFrameImages, switchCollageLayout } from '@/gui_collage/layout/collage'
import {
  buildFreeLayout,
  type CollageLayout,
  type PolygonLayout,
  readCollageLayout,
  writeCollageLayout,
} from '@/gui_collage/layout/collageLayout'
import {
  canvasSizeFor,
  marginsOf,
  plainStyle,
  styleOfMargins,
  updateLayoutStyle,
} from '@/gui_collage/layout/collageStyle'
import { moveFrameSide } from '@/gui_collage/layout/dividers'
import { bestLayout, focusOf, getMatchingCollages } from '@/gui_collage/layout/matching'
import { boundsOf, contains, frameOutlinePath } from '@/gui_collage/layout/outlines'

/**
 * The path is relative: the tests must start in the folder that holds `public`, or the read below
 * throws before any test is registered.
 */
const file = 'public/packages/gui_collage/assets/collage/config.json'
const catalogue: CollageLayout[] = JSON.parse(readFileSync(file, 'utf8')).collages.map(readCollageLayout)

/** Frames from boxes [left, top, right, bottom] that share their corners. */
function layoutOf(...boxes: [number, number, number, number][]): PolygonLayout {
  // Boxes that meet must share the index of a corner, because dividers find neighbours by index
  // and not by position. The halves [0, 0, 0.5, 1] and [0.5, 0, 1, 1] need six vertices, and the
  // second frame gets the indices 1, 4, 5, 2.
  const vertices: [number, number][] = []
  const place = (x: number, y: number) => {
    const known = vertices.findIndex((one) => one[0] === x && one[1] === y)
    return known < 0 ? vertices.push([x, y]) - 1 : known
  }
  // The corners run with the clock from the top left, so side 0 is the top, 1 the right, 2 the
  // bottom and 3 the left. The side numbers in the table of moves depend on this.
  const frames = boxes.map(([left, top, right, bottom]) => ({
    indices: [place(left, top), place(right, top), place(right, bottom), place(left, bottom)],
  }))
  return readCollageLayout({ vertices, frames }) as PolygonLayout
}

const boxesOf = (layout: PolygonLayout) =>
  layout.frames.map((frame) => {
    // A canvas of 1 by 1 keeps the bounds in shares; rounding to thousandths hides the small error
    // that the search for a valid step leaves.
    const { left, top, right, bottom } = boundsOf(frameOutlinePath(frame, layout.vertices, 1, 1))
    return [left, top, right, bottom].map((value) => Math.round(value * 1000) / 1000)
  })

const photo = (width: number, height: number) => ({ file: `${width}x${height}.jpg`, width, height, ...fitted })
const collageOf = (layout: CollageLayout): Collage => ({
  layout,
  ratio: null,
  style: plainStyle,
  photos: layout.frames.map(() => photo(400, 300)),
})

test('the catalogue has layouts for every count, and its frames cover the canvas', () => {
  // The free layout is counted too, as it is appended for every count.
  for (let count = 1; count <= 12; count++) {
    const layouts = getMatchingCollages(catalogue, count)
    expect(layouts.length).toBeGreaterThan(count >= 2 && count <= 6 ? 10 : 2)
    expect(layouts.at(-1)).toMatchObject({ name: 'Free', isFree: true })
  }
  // Names have to be unique for a lookup by name, such as that of '4-15' below, to be definite.
  expect(new Set(catalogue.map(({ name }) => name)).size).toBe(catalogue.length)
  for (const layout of catalogue.filter(({ isComplex }) => !isComplex)) {
    // Frames that leave a hole or overlap shift the sum away from 360 * 360; the tolerance is
    // 0.00005 of the canvas.
    const area = cellsOf({ layout, ratio: null }).reduce((sum, { width, height }) => sum + width * height, 0)
    expect(area / 360 ** 2, layout.name).toBeCloseTo(1, 4)
  }
})

// A positive distance moves a side outwards from its own frame, so side 3 of the right-hand frame
// goes left, from 0.5 to 0.4. A step of 0.45 would leave the other frame 0.05 wide and is
// shortened to 0.4, where it keeps 0.1. A step of 0.7 ends at 1.2, outside of the canvas, and is
// refused as a whole. In the last case the moved frames get a new vertex in place of the centre
// one, so the lower frames stay put.
test.each<[string, PolygonLayout, frame: number, side: number, distance: number, (number[] | null)[]]>([
  [
    'two frames share the side',
    layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]),
    0,
    1,
    0.1,
    [
      [0, 0, 0.6, 1],
      [0.6, 0, 1, 1],
    ],
  ],
  [
    'a frame gets too narrow',
    layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]),
    0,
    1,
    0.45,
    [
      [0, 0, 0.9, 1],
      [0.9, 0, 1, 1],
    ],
  ],
  ['it would leave the canvas', layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]), 0, 1, 0.7, [[0, 0, 0.5, 1], null]],
  ['it is a border', layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]), 0, 3, -0.1, [[0, 0, 0.5, 1], null]],
  [
    'the divider runs past two frames',
    layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 0.5], [0.5, 0.5, 1, 1]),
    1,
    3,
    0.1,
    [
      [0, 0, 0.4, 1],
      [0.4, 0, 1, 0.5],
      [0.4, 0.5, 1, 1],
    ],
  ],
  [
    'others touch it at a corner',
    layoutOf([0, 0, 0.5, 0.5], [0.5, 0, 1, 0.5], [0, 0.5, 0.5, 1], [0.5, 0.5, 1, 1]),
    0,
    1,
    0.1,
    [
      [0, 0, 0.6, 0.5],
      [0.6, 0, 1, 0.5],
      [0, 0.5, 0.5, 1],
      [0.5, 0.5, 1, 1],
    ],
  ],
])('a side moves when %s', (_, layout, frame, side, distance, expected) => {
  const boxes = boxesOf(moveFrameSide(layout, frame, side, distance))
  // A null box is not compared.
  for (const [index, box] of expected.entries()) if (box) expect(boxes[index]).toEqual(box)
})

test('every layout is read as it was written, also after a side has moved', () => {
  const moved = moveFrameSide(layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]), 0, 1, 0.1)
  // Going through JSON text shows that the written form survives being stored.
  for (const layout of [...catalogue, moved, buildFreeLayout(5)])
    expect(readCollageLayout(JSON.parse(JSON.stringify(writeCollageLayout(layout))))).toEqual(layout)
})

test('arcs fit together: what one frame gains the next one loses', () => {
  const layout = catalogue.find(
    ({ isFree, frames }) =>
      !isFree && frames.length === 2 && frames.some((one) => 'edges' in one && one.edges[1]!.radius),
  ) as PolygonLayout
  const [left, right] = layout.frames.map((frame) => frameOutlinePath(frame, layout.vertices, 100, 200))
  // With four sides of which only the second is an arc, the slice leaves just the points of that
  // arc. They can match point for point because a negative radius walks the same arc backwards.
  for (const { x, y } of left!.slice(1, -2))
    expect(Math.min(...right!.map((point) => Math.hypot(point.x - x, point.y - y)))).toBeLessThan(1e-6)
})

test('gaps are equally wide where a curve meets the edge', () => {
  const curved = catalogue.find(({ name }) => name === '4-15')!
  const heights = cellsOf({ layout: curved, ratio: null }, 0.8).map(({ height }) => Math.round(height))
  expect(heights).toEqual([324, 324, 324, 324])
})

test('a photo covers its frame however it is turned, with its faces as near to the middle as it can', () => {
  const frame = { width: 100, height: 100 }
  // The shorter side, 300, has to fill 100, with 1% to spare.
  expect(fitFrameImage(frame, photo(400, 300))).toEqual({ x: 0, y: 0, scale: (100 / 300) * 1.01 })
  // A face at the left edge: the photo's left edge ends just outside of the frame.
  const { x, scale } = fitFrameImage(frame, photo(400, 300), { x: 0.05, y: 0.5 })
  // Positions count from the middle of the frame, whose left edge is at -50. Half the photo is 200
  // * 0.3367 = 67.33 wide, so x can be at most 17.33.
  expect(x - 200 * scale).toBeCloseTo(-50)
  // Seen along the axes of the photo, a square of 100 turned by 45 degrees spans 141.4, which the
  // side of 300 must cover.
  expect(fitFrameImage(frame, { ...photo(400, 300), rotation: Math.PI / 4 }).scale).toBeCloseTo(
    (Math.SQRT2 * 100 * 1.01) / 300,
  )
  const moved = { ...photo(400, 300), scale: 2, rotation: 1 }
  // `offsetFor` must undo `fitFrameImage`: the offset for a wanted position leads back to it,
  // provided both get the same focus.
  const offset = offsetFor(frame, moved, { x: 12, y: -7 }, { x: 0.2, y: 0.3 })
  expect(fitFrameImage(frame, { ...moved, offset }, { x: 0.2, y: 0.3 })).toMatchObject({
    x: expect.closeTo(12),
    y: expect.closeTo(-7),
  })
})

test('a tap finds the topmost frame, also in the gaps and under a zoom', () => {
  const collage = collageOf(layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]))
  const gaps = { ...collage, style: { ...plainStyle, cellScale: 0.7, canvasZoom: 0.5 } }
  expect([90, 270].map((x) => frameIndexAt(collage, { x, y: 180 }))).toEqual([0, 1])
  // At a zoom of 0.5 the canvas shrinks to 90 to 270, so 50 hits nothing, while 178 and 182 lie in
  // the gap around 180 and still find the nearer frame.
  expect([50, 178, 182].map((x) => frameIndexAt(gaps, { x, y: 180 }))).toEqual([null, 0, 1])
  const free = switchCollageLayout(collageOf(buildFreeLayout(2)), buildFreeLayout(2))
  expect(frameIndexAt(free, { x: 180, y: 180 })).toBe(1)
})

test('what lies under two fingers stays under them while they spread and turn', () => {
  const collage = collageOf(layoutOf([0, 0, 0.5, 1], [0.5, 0, 1, 1]))
  // Undoes the drawing in reverse order: takes off the position, turns back, then divides by the
  // scale. The result is in the photo's own pixels, from its middle.
  const under = ({ photos, layout, ratio }: Collage, point: { x: number; y: number }) => {
    const cell = cellsOf({ layout, ratio })[1]!
    const { x, y, scale } = fitFrameImage(cell, photos[1]!)
    const from = { x: point.x - cell.centre.x - x, y: point.y - cell.centre.y - y }
    const own = turned(from, -photos[1]!.rotation)
    return [own.x / scale, own.y / scale]
  }
  const fingers = { focus: { x: 250, y: 100 }, spread: 40, angle: 0 }
  const now = { focus: { x: 262, y: 130 }, spread: 60, angle: 0.3 }
  const after = pinchPhoto({ collage, fingers, frame: 1 }, now)
  expect(after.photos[1]).toMatchObject({ scale: 2, rotation: 0.3 })
  const [x, y] = under(collage, fingers.focus)
  expect(under(after, now.focus)).toEqual([expect.closeTo(x!), expect.closeTo(y!)])
})

test('photos change places and are fitted anew', () => {
  const collage = collageOf(buildFreeLayout(2))
  const photos = [{ ...photo(1, 2), scale: 3 }, photo(3, 4)]
  // The scale of 3 is gone after the swap.
  expect(swapFrameImages({ ...collage, photos }, 0, 1).photos).toEqual([photo(3, 4), photo(1, 2)])
})

test('the first layout suits the shapes of the photos', () => {
  // The cells come back in the order of the photos, as `bestLayout` reorders the frames; hence the
  // first cell below belongs to the wide photo.
  const best = (...photos: [number, number][]) => {
    const layouts = getMatchingCollages(catalogue, photos.length)
    return cellsOf({
      layout: bestLayout(
        layouts,
        photos.map(([w, h]) => photo(w, h)),
        null,
      ),
      ratio: null,
    })
  }
  for (const { width, height } of best([900, 1600], [900, 1600])) expect(height).toBeGreaterThan(width)
  for (const { width, height } of best([1600, 900], [1600, 900])) expect(width).toBeGreaterThan(height)
  const [wide, ...others] = best([1800, 900], [900, 900], [900, 900])
  expect(wide!.width).toBeGreaterThan(others[0]!.width)
})

test.each([
  ['one face in the middle', [{ x: 0.3, y: 0.25, width: 0.35, height: 0.45 }]],
  ['one face at the side', [{ x: 0.55, y: 0.2, width: 0.3, height: 0.4 }]],
  ['two faces', [0.12, 0.58].map((x) => ({ x, y: 0.3, width: 0.2, height: 0.28 }))],
])('the first layout of square photos cuts through no face: %s', (_, faces) => {
  for (const count of [2, 3, 5]) {
    const photos = Array.from({ length: count }, () => ({ ...photo(800, 800), faces }))
    const layout = bestLayout(getMatchingCollages(catalogue, count), photos, null)
    for (const cell of cellsOf({ layout, ratio: null })) {
      // All photos are alike, so the first one stands for each.
      const place = fitFrameImage(cell, photos[0]!, focusOf(faces)!)
      for (const { x, y, width, height } of faces)
        for (const [across, down] of [[0, 0.5] as const, [1, 0.5] as const, [0.5, 0] as const, [0.5, 1] as const]) {
          // Turns shares of the photo into canvas units from the middle of the frame, which is
          // also where the outline counts from. Only the middles of the four sides of a face are
          // tried.
          const at = [x + across * width - 0.5, y + down * height - 0.5].map((share) => share * 800 * place.scale)
          expect(contains(cell.outline, { x: place.x + at[0]!, y: place.y + at[1]! })).toBe(true)
        }
    }
  }
})

test('square photos share the room while nobody knows where their faces are', () => {
  // Without `faces`, a large assumed head is used for the cost, and uneven areas add to it.
  const layout = bestLayout(getMatchingCollages(catalogue, 2), [photo(800, 800), photo(800, 800)], null)
  const [one, other] = cellsOf({ layout, ratio: null })
  expect(one!.width * one!.height).toBeCloseTo(other!.width * other!.height)
})

test('the sliders of the margins show what they set, and a colour takes the place of a picture', () => {
  // Both ends of the range are included. For 45 the share is 0.95 and the zoom 0.98, which leads
  // back to 45 after rounding.
  for (const value of [-50, -20, 0, 45, 50]) {
    const margins = { outside: value, inside: value, radius: value }
    expect(marginsOf({ ...plainStyle, ...styleOfMargins(margins) })).toEqual(margins)
  }
  expect(styleOfMargins({ outside: 0, inside: 0, radius: 0 })).toEqual({
    canvasZoom: expect.closeTo(0.8),
    cellScale: expect.closeTo(0.85),
    cornerRadius: 25,
  })
  const pictured = updateLayoutStyle(plainStyle, { backgroundImagePath: 'a.svg', cellScale: 5 })
  expect(pictured).toMatchObject({ backgroundImagePath: 'a.svg', cellScale: 1 })
  expect(updateLayoutStyle(pictured, { backgroundColor: '#ff0000' }).backgroundImagePath).toBeNull()
  // The longer side stays 360, and 360 * 9 / 16 is 202.5.
  expect(canvasSizeFor('ratio9to16')).toEqual({ width: 202.5, height: 360 })
})
