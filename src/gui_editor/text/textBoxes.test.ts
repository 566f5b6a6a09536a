/*
 * Checks the geometry of text boxes on a picture that is wider than high, where a mix-up of the
 * two sides would show: keeping inside, dragging a corner, snapping to slanting lines and adding a
 * box.
 */
import { describe, expect, it } from 'vitest'
import { inside, shapedBox, slanted, TextItemsModel } from '@/gui_editor/text/textBoxes'

const picture = { width: 400, height: 300 }
/**
 * Both sides are shares of the longer side, so this box measures 200 by 100 pixels.
 */
const box = { x: 0.5, y: 0.5, width: 0.5, height: 0.25, angle: 0 }

describe('a text box', () => {
  it.each([
    ['slides along the edge', { ...box, x: 0.9, y: 0.6 }, { x: 0.75, y: 0.6, width: 0.5 }],
    ['reaches the edge upright, too', { ...box, x: 0, angle: Math.PI / 2 }, { x: 0.125, y: 0.5, width: 0.5 }],
    ['grows no larger than the picture', { ...box, width: 2, height: 1 }, { x: 0.5, y: 0.5, width: 1, height: 0.5 }],
  ])('%s', (_, place, expected) => {
    const kept = inside(place, picture)
    for (const [key, value] of Object.entries(expected)) expect(kept[key as keyof typeof kept]).toBeCloseTo(value, 3)
  })

  it.each([0, 0.3, -1.2])('keeps its lower left corner while the other one is dragged, turned by %d', (angle) => {
    const from = { ...box, angle }
    // The lower left corner in pixels, worked out apart from the tested code. At angle 0 it lies
    // at 100, 200.
    const corner = ({ x, y, width, height }: typeof box) => [
      x * 400 - (width * Math.cos(angle) + height * Math.sin(angle)) * 200,
      y * 300 - (width * Math.sin(angle) - height * Math.cos(angle)) * 200,
    ]
    for (const [width, height] of [
      [0.2, 0.1],
      [3, 3],
    ] as const) {
      // The first size shrinks the box; the second asks for more than the picture holds and has to
      // stop at its edge.
      const next = shapedBox(from, width, height, picture)
      expect(corner(next)[0]).toBeCloseTo(corner(from)[0]!, 3)
      expect(corner(next)[1]).toBeCloseTo(corner(from)[1]!, 3)
      expect(inside(next, picture).x).toBeCloseTo(next.x, 3)
    }
  })

  it.each([
    [0.8, Math.PI / 4],
    [-2.3, (-3 * Math.PI) / 4],
    [0.5, 0.5],
  ])('that is turned by %d stands at %d', (angle, expected) => {
    expect(slanted({ ...box, angle }).angle).toBeCloseTo(expected, 9)
  })

  it('stands in the picture as a whole when it is added beside a large one', () => {
    const model = new TextItemsModel(null, picture)
    model.change({ text: 'one', place: { ...box, width: 0.9, height: 0.6 } })
    model.addAfterSelected()
    // One step of 240 pixels would put the middle at 1.3 below or -0.3 above, so the new box is
    // pushed back to 0.4.
    const { place } = model.selected!
    expect(inside(place, picture)).toEqual(place)
  })
})
