/*
 * Checks the rules about hair on drawn planes of 200 by 200 pixels, where every edge is known
 * exactly and no model or photo is needed. `plane` paints a value per pixel, `headWith` wraps such
 * planes in a head with fixed measures, and each test then reads single pixels, or one score, from
 * the function it tries. An index is always row times `side` plus column.
 */
import { withoutCrumbs } from '@server/generator/hair/ends'
import { type Head, leastStraight, straightness } from '@server/generator/hair/head'
import { hiddenByHair, withCollar } from '@server/generator/hair/hidden'
import type { Values } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const side = 200
const plane = (valueAt: (x: number, y: number) => number): Values =>
  Float32Array.from({ length: side * side }, (_, at) => valueAt(at % side, Math.floor(at / side)))
const none = plane(() => 0)

/** A face of 100 pixels, whose chin is in the middle of the picture. */
function headWith(light: Values, parts: Partial<Head['parts']>): Head {
  const picture = { width: side, height: side, red: light, green: light, blue: light }
  // Built by hand, not by `headOf`, so the hair stays exactly as drawn. The face has just the
  // fields given here; code that asks it for landmarks would fail.
  return {
    picture,
    light,
    face: { size: 100, centre: { x: 100, y: 50 }, right: { x: 1, y: 0 }, down: { x: 0, y: 1 } } as Head['face'],
    parts: {
      hair: none,
      allHair: none,
      face: none,
      facial: none,
      allSkin: none,
      clothes: none,
      things: none,
      ...parts,
    },
    across: plane((x) => (x - 100) / 100),
    down: plane((_, y) => (y - 50) / 100),
    at: (across, down) => ({ x: 100 + across * 100, y: 50 + down * 100 }),
    chin: 0.5,
    brows: -0.2,
    eyes: -0.1,
    sides: [0.4, 0.4],
  }
}

test('a dark collar that passes for skin is cloth, the shade on a bare neck is not', () => {
  const isBody = (x: number, y: number) => y > 100 && Math.abs(x - 100) < 30
  const clothes = plane((x, y) => (y > 150 && Math.abs(x - 100) > 50 ? 1 : 0))
  const allSkin = plane((x, y) => (isBody(x, y) ? 1 : 0))
  const person = plane((_, y) => (y > 100 ? 1 : 0))
  const clothAt = (darkUntil: number) => {
    const light = plane((_, y) => (y > 140 && y < darkUntil ? 0.2 : 0.6))
    const { parts } = withCollar(headWith(light, { clothes, allSkin }), person)
    return [parts.clothes[160 * side + 100], parts.allSkin[120 * side + 100]]
  }
  // The probe at row 160 is dark in both cases. What differs is where the dark ends: it runs to
  // the bottom edge like a garment, or stops at row 170 with lit skin below it. Row 120 lies above
  // the dark and stays skin.
  expect(clothAt(side)).toEqual([1, 1])
  expect(clothAt(170)).toEqual([0, 1])
})

test('what is seen between two locks goes with them, what lies beside them stays', () => {
  const isHair = (x: number, y: number) => y < 160 && ((x > 20 && x < 30) || (x > 38 && x < 48))
  // The two bridges close the gap between the locks above and below, from row 96 to 130. Column 34
  // at row 115 lies inside it, column 80 outside both locks.
  const isBridge = (x: number, y: number) => x > 20 && x < 48 && (y < 96 || (y > 130 && y < 140))
  const hair = plane((x, y) => (isHair(x, y) || isBridge(x, y) ? 1 : 0))
  const light = plane((x, y) => (hair[y * side + x] ? 0.1 : 0.9))
  const hole = hiddenByHair(headWith(light, { hair, allHair: hair }))
  expect([hole[115 * side + 34], hole[115 * side + 80]]).toEqual([1, 0])
})

test('single hairs on a shirt go with the hair above them, its own stripes stay', () => {
  const hair = plane((x, y) => (x < 40 && y < 120 ? 1 : 0))
  const clothes = plane((x, y) => (!hair[y * side + x] && y > 60 ? 1 : 0))
  const goes = (isDark: (x: number) => boolean) => {
    const light = plane((x, y) => (hair[y * side + x] || isDark(x) ? 0.1 : 0.9))
    return hiddenByHair(headWith(light, { hair, allHair: hair, clothes }))[130 * side + 66]
  }
  expect(goes((x) => x === 66)).toBe(1)
  // 66 is a multiple of 11, so the probed pixel is just as dark as before; only the repetition
  // across the shirt tells a stripe from a hair.
  expect(goes((x) => x % 11 === 0)).toBe(0)
})

test.each([
  ['smooth strands', 0.3, 0.05, true],
  ['locks with dark gaps', 0.3, 0.28, false],
  ['black strands', 0.05, 0.05, true],
])('%s can carry a straight cut', (_, mean, depth, expected) => {
  // Light changes only sideways, so the strands are perfectly even and roughness decides. Before
  // smoothing it is about 0.05, 0.27 and 0.21 for the three rows, against a limit of 0.22. Without
  // the least light of 0.07 the black strands would reach 0.29 and fail.
  const light = plane((x) => mean + depth * Math.sin(x / 1.5))
  const hair = plane((x) => (x < 150 ? 1 : 0))
  expect(straightness(headWith(light, { hair, allHair: hair })) > leastStraight).toBe(expected)
})

test('a lock that is tucked behind an ear stays, one that hangs in the air goes', () => {
  const isEar = (x: number, y: number) => x > 40 && x < 56 && y >= 40 && y < 60
  // Both locks start 20 rows below the cap of hair. On the left the ear fills that gap, on the
  // right nothing does.
  const isLock = (x: number, y: number) => Math.abs(Math.abs(x - 100) - 52) < 8 && y >= 60 && y < 95
  const hair = plane((x, y) => ((y < 40 && Math.abs(x - 100) < 60) || isLock(x, y) ? 1 : 0))
  const ears = plane((x, y) => (isEar(x, y) ? 1 : 0))
  const kept = withoutCrumbs(headWith(none, {}), hair, ears)
  expect([kept[80 * side + 48], kept[80 * side + 152]]).toEqual([1, 0])
})
