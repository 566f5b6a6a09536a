/*
 * Checks the film's arithmetic without a browser: where clips start, how film seconds and source
 * seconds map to each other, and how keyframes are placed and read. The tests share a small clip
 * builder and one list of speeds, and most are tables of input and result worked out by hand.
 */
import { expect, test } from 'vitest'
import { type Keyframes, keyframeEasings, newItem, type SpeedSegment } from '@/engine/film/film'
import { ease, putKeyframe, valueAt } from '@/engine/film/keyframes'
import { laidOut, secondsUntil, sourceAfter, speedsBetween } from '@/engine/film/times'

const clip = (clipId: string, durationSec: number, transition = 0) =>
  newItem({
    clipId,
    label: '',
    startSec: 0,
    durationSec,
    fps: 30,
    ...(transition && { transition: { shaderPath: 'fade.glsl', durationSec: transition, uniforms: {} } }),
  })

// A transition pulls the next clip forward by its length: 2 - 0.5 = 1.5. It is cut to the shorter
// neighbour, so 3 becomes 1 and the second clip starts at 3. In the fourth row the first
// transition uses 2 of the middle clip's 3 seconds, which leaves 1 for the second: 2 + 3 - 1 = 4.
test.each<[string, length: [seconds: number, transition?: number][], starts: number[]]>([
  ['one after the other', [[2], [3], [1]], [0, 2, 5]],
  ['over each other while one becomes the next', [[2, 0.5], [2]], [0, 1.5]],
  ['never longer than the shorter one', [[4, 3], [1], [2]], [0, 3, 4]],
  ['the two of a clip one after the other', [[4, 2], [3, 2], [4]], [0, 2, 4]],
  ['none behind the last', [[2, 1]], [0]],
])('clips lie %s', (_, clips, starts) => {
  expect(
    laidOut(clips.map(([seconds, transition]) => clip('', seconds, transition))).map((one) => one.startSec),
  ).toEqual(starts)
})

/**
 * The first two source seconds take two film seconds, the next four take two more, so film second
 * 4 is source second 6.
 */
const speeds: readonly SpeedSegment[] = [
  { sourceEndSec: 2, speed: 1 },
  { sourceEndSec: 6, speed: 2 },
]

test('seconds of the film and of the source tell each other, also outside of the speeds', () => {
  const timed = { durationSec: 9, speedFactor: 1, speedSegments: speeds }
  for (const [seconds, source] of [
    [-1, -1],
    [1, 1],
    [3, 4],
    [4, 6],
    [5, 8],
  ] as const)
    expect([sourceAfter(timed, seconds), secondsUntil(timed, source)]).toEqual([source, seconds])
})

// Ends are counted anew from `from`: between 4 and 9 the segment that ended at 6 ends at 2, and
// its speed goes on behind that. A part wholly behind the last segment still needs its speed, so
// it gets one that ends at 0.
test.each<[from: number, to: number, part: [end: number, speed: number][]]>([
  [
    0,
    4,
    [
      [2, 1],
      [4, 2],
    ],
  ],
  [4, 9, [[2, 2]]],
  [-1, 1, [[2, 1]]],
  [7, 9, [[0, 2]]],
])('the speeds from %s to %s', (from, to, part) => {
  expect(speedsBetween(speeds, from, to)).toEqual(part.map(([sourceEndSec, speed]) => ({ sourceEndSec, speed })))
})

test('a keyframe joins the first that is near, else its place in time', () => {
  const frames = [1, 1.02, 3].map((time) => ({ time, value: 0, easing: 'linear' as const }))
  const timesWith = (time: number, tolerance?: number) =>
    putKeyframe(frames, { time, value: 1, easing: 'linear' }, tolerance).map((frame) => [frame.time, frame.value])
  // Both 1 and 1.02 are within the tolerance; the first is replaced and takes the new time, the
  // second stays.
  expect(timesWith(1.01, 0.034)).toEqual([
    [1.01, 1],
    [1.02, 0],
    [3, 0],
  ])
  expect(timesWith(2)).toEqual([
    [1, 0],
    [1.02, 0],
    [2, 1],
    [3, 0],
  ])
  expect(timesWith(4).at(-1)).toEqual([4, 1])
})

test('every easing leads from one value to the other, and the outward ones are the inward ones turned round', () => {
  for (const easing of keyframeEasings) {
    expect([ease(easing, 0), ease(easing, 1)]).toEqual([0, 1])
    // Just inside the ends the curve must already be near them, so a formula that is right only at
    // exactly 0 and 1 fails.
    expect(ease(easing, 1e-6)).toBeCloseTo(0, 2)
    expect(ease(easing, 1 - 1e-6)).toBeCloseTo(1, 2)
    if (easing.startsWith('easeInOut')) expect(ease(easing, 0.5)).toBeCloseTo(0.5)
  }
  expect(ease('easeInQuad', 0.5)).toBe(0.25)
  expect(ease('easeOutQuad', 0.5)).toBe(0.75)
  expect(ease('easeOutBounce', 0.5)).toBeCloseTo(0.765625)
})

test('values hold outside of their keyframes, and no swing makes an impossible one', () => {
  const opacity: Keyframes = [
    { time: 1, value: 100, easing: 'easeInBack' },
    { time: 3, value: 0, easing: 'linear' },
  ]
  const item = { ...clip('', 5), opacity: 70, keyframes: { opacity } }
  // The keyframes win over the item's own 70. At 1.5 the easing is a quarter through and swings
  // below 0, which would give about 106, so the value is held at 100.
  expect([0, 1, 1.5, 3, 5].map((seconds) => valueAt(item, 'opacity', seconds))).toEqual([100, 100, 100, 0, 0])
  expect(valueAt(item, 'canvasScale', 2)).toBe(1)
  // The stored tune is called `warmness`, the parameter `warmth`; the value has to be found across
  // the two names.
  expect(valueAt({ ...item, tuneValues: { warmness: 20 } }, 'warmth', 2)).toBe(20)
})
