/*
 * Checks the arithmetic behind the moving widgets without drawing anything. The functions under
 * test take a time, a share or a position and return plain values, so the tests pick moments at
 * the borders of a phase and compare numbers. Where a function wants a share, the tests divide
 * milliseconds by the length of the whole run. Exact values stand where a curve or clamp hits its
 * end, and `near` stands where rounding comes in.
 */
import { describe, expect, it, test } from 'vitest'
import { slotFade, slotSplit, sweepSplit, sweepStartMs } from '@/gui_widgets/animated/AppBeforeAfter'
import { bubble, freeParticle } from '@/gui_widgets/animated/ambient'
import { type CellGridProps, cellAt, cellRandom, gridCells } from '@/gui_widgets/animated/CellGrid'
import { collapseAt } from '@/gui_widgets/animated/Collapse'
import { countedSteps, countedText } from '@/gui_widgets/animated/CountText'
import { coverflowCard } from '@/gui_widgets/animated/Coverflow'
import { clockValue } from '@/gui_widgets/animated/clock'
import { ease, easeInOut, inverse } from '@/gui_widgets/animated/curves'
import { withPoint } from '@/gui_widgets/animated/EraseReveal'
import { popInLook, tapPulseScale } from '@/gui_widgets/animated/entrances'
import { peaksAfter, pulseAt, splitShare, wipeShare } from '@/gui_widgets/animated/examplePreviewTimes'
import { reelTexts } from '@/gui_widgets/animated/FeatureReel'
import { entranceMs, tileEntrance } from '@/gui_widgets/animated/MultiSelect'
import { pulseLook } from '@/gui_widgets/animated/PulseGradientButton'
import { slideshowOpacities } from '@/gui_widgets/animated/Slideshow'
import { hasPlayedThrough } from '@/gui_widgets/animated/slideMedia'
import { nearestTurn, restAfterDrag, wheelOffset } from '@/gui_widgets/animated/wheel'

/**
 * Within 0.0005, and usable inside arrays and objects, where `toBeCloseTo` cannot go.
 */
const near = (value: number) => expect.closeTo(value, 3)

// Each last entry maps elapsed milliseconds to the expected value. With a delay of 500 and a
// length of 400, 700 ms is 200 / 400 = 0.5. In the reversing clock, 1250 lies in the second run
// and gives 1 - 0.25.
test.each([
  ['waits for its delay, then runs once', { durationMs: 400, delayMs: 500 }, { 0: 0, 500: 0, 700: 0.5, 5000: 1 }],
  ['starts over', { durationMs: 1000, repeat: true }, { 250: 0.25, 1250: 0.25, 2000: 0 }],
  [
    'goes back every second time',
    { durationMs: 1000, repeat: true, reverse: true },
    { 250: 0.25, 1250: 0.75, 2250: 0.25 },
  ],
  ['jumps when it has no length', { durationMs: 0, delayMs: 800 }, { 799: 0, 800: 1 }],
])('a clock %s', (_, times, values) => {
  for (const [elapsed, value] of Object.entries(values)) expect(clockValue(Number(elapsed), times)).toBeCloseTo(value)
})

test('curves keep their ends and can be read backwards', () => {
  // The ends are exact because `cubic` returns them without searching; values between come from
  // repeated halving.
  expect([ease(0), ease(1), easeInOut(0.5)]).toEqual([0, 1, near(0.5)])
  expect(easeInOut(inverse(easeInOut, 0.3))).toBeCloseTo(0.3, 4)
})

describe('before and after', () => {
  it('sweeps a single pair between 8 and 92 percent, out of step by its delay', () => {
    expect([sweepSplit(0), sweepSplit(0.5), sweepSplit(1)]).toEqual([near(0.08), near(0.5), near(0.92)])
    // 0.28 of 2500 ms, half of the 5000 given, is the delay of 700 ms.
    expect(sweepStartMs(700, 5000) / 2500).toBeCloseTo(0.28)
  })

  it('rests, sweeps left, rests and sweeps back within the slot of each pair, then fades', () => {
    // Slots of 5000 ms, of which the last 500 belong to the fade; the sweeps must therefore be
    // over by 4500.
    const at = (ms: number) => slotSplit(ms / 5000, 5000, 500)
    expect([at(0), at(280), at(1407), at(3370), at(4499)]).toEqual([0.92, 0.92, near(0.08), near(0.08), near(0.92)])
    expect([4500, 4750, 5000].map((ms) => slotFade(ms / 5000, 5000, 500))).toEqual([0, near(0.5), 1])
  })
})

describe('example previews', () => {
  it('holds a video twice as long as a picture', () => {
    // Each move weighs 40 and each hold 15, or 30 for a video. Two pictures make 110 and hold from
    // 40 to 55; a video first makes 125 and holds from 40 to 70.
    const hold = (firstIsVideo: boolean, t: number) => wipeShare(t, false, firstIsVideo, false)
    expect([hold(false, 40 / 110), hold(false, 55 / 110), hold(true, 70 / 125)]).toEqual([
      near(0.8),
      near(0.8),
      near(0.8),
    ])
    // The contrast to the video above: with a picture, 70 is already 15 into the way back.
    expect(hold(false, 70 / 110)).toBeLessThan(0.8)
    expect([wipeShare(0, true, false, false), wipeShare(0.4, true, false, false)]).toEqual([1, near(0.2)])
  })

  it('splits for 1200 ms, holds for 150 and closes for 1200', () => {
    // The weights 40, 5, 40 and 15 add up to 100, so one unit is 30 ms: the borders lie at 1200,
    // 1350 and 2550.
    expect([0, 1200, 1350, 2550, 2999].map((ms) => splitShare(ms / 3000))).toEqual([0, 0.7, near(0.7), near(0), 0])
  })

  it('changes the picture under the white peak of each pulse', () => {
    // The first peak is at 800 ms and the next 1600 later: (2399 + 800) / 1600 is just below 2,
    // and 2400 reaches it.
    expect([799, 800, 2399, 2400].map(peaksAfter)).toEqual([0, 1, 1, 2])
    // Halfway, the zoom is still below 1.17, where the clamp keeps the flash at exactly 0.
    expect([pulseAt(0.5).flash, pulseAt(1).flash]).toEqual([0, near(1)])
  })
})

test('the pop-in stands 3 px too high at 60 %, and in place at the end', () => {
  expect(popInLook(0.6)).toEqual({ opacity: 1, transform: 'translateY(-3px) scale(1.012)' })
  expect(popInLook(1)).toEqual({})
})

test('a tap pulse dips, comes back and rests; without its two times it never moves', () => {
  const times = { delayMs: 0, scale: 0.94, pressMs: 240, releaseMs: 300 }
  // 240 is the end of the press and 540 the end of the release; 6240 is 240 again, one period
  // later.
  expect([0, 240, 540, 6240].map((ms) => tapPulseScale(ms, 6000, times))).toEqual([1, near(0.94), 1, near(0.94)])
  expect(tapPulseScale(100, 6000, { ...times, pressMs: 0, releaseMs: 0 })).toBe(1)
  expect(pulseLook(0.5)).toEqual({ glow: 1, ringScale: near(1.151), ringOpacity: near(0.275) })
})

describe('a wheel of cards', () => {
  it('places every card the short way round', () => {
    // Card 3 is three steps ahead but only two back in a ring of five, hence -2.
    expect([0, 1, 2, 3, 4].map((index) => wheelOffset(index, 0, 5))).toEqual([0, 1, 2, -2, -1])
    // With two cards both ways are equally long, and the tie goes to the positive side whichever
    // card is in front.
    expect(wheelOffset(1, 0, 2)).toBe(1)
    expect(wheelOffset(0, 1, 2)).toBe(1)
  })

  it('travels the short way to a chosen card, over the end of the ring', () => {
    // The answer is a position that is not wrapped into the ring: -1 stands for card 4, and 5 for
    // card 0. Wrapping it would send the wheel the long way.
    expect(nearestTurn(4, 1, 5)).toBe(-1)
    expect(nearestTurn(0, 4, 5)).toBe(5)
  })

  // A negative speed is a drag to the left and leads to higher positions. At 400 px/s the wheel
  // goes on in that direction, while at 100 it falls back to the nearest card.
  it.each([
    [2.2, -400, 3],
    [2.2, -100, 2],
    [1.8, 400, 1],
    [2.6, 0, 3],
  ])('released at %d with %d px/s it rests at %d', (position, velocity, rest) => {
    expect(restAfterDrag(position, velocity)).toBe(rest)
  })

  it('shrinks, turns and fades with the distance', () => {
    const shape = {
      sideScale: 0.84,
      sideRotationDeg: 4,
      sideOpacity: 0.55,
      overlap: 0.65,
      farScale: 0.7,
      farOpacity: 0,
    }
    // The card to the left mirrors the turn and the shift; scale and opacity depend on the
    // distance alone.
    expect(coverflowCard(-1, 5, shape)).toMatchObject({
      scale: 0.84,
      turnDeg: -4,
      shift: -0.65,
      opacity: 0.55,
      blurred: false,
    })
    expect(coverflowCard(2, 5, shape)).toMatchObject({ scale: near(0.7), opacity: 0, blurred: true })
  })
})

test('texts of a reel cross: the old one leaves to the left while the next one comes from the right', () => {
  expect(reelTexts(0, 1)).toMatchObject({ outgoing: { opacity: 1 }, incoming: { shift: 1, opacity: 0 } })
  expect(reelTexts(1, 1)).toMatchObject({ outgoing: { shift: -1, opacity: 0 }, incoming: { opacity: 1 } })
  // A direction of -1 turns the sides round, so the old text leaves to the right.
  expect(reelTexts(1, -1).outgoing.shift).toBe(1)
})

test('tiles come in 60 ms apart and the last one ends with the entrance', () => {
  const total = entranceMs(3)
  // Tile 1 starts at 60 ms, where its share is still 0; one millisecond later it has begun.
  expect([59, 60, 61].map((ms) => tileEntrance(ms / total, 1, 3) > 0)).toEqual([false, false, true])
  expect([tileEntrance(510 / total, 0, 3), tileEntrance(1, 2, 3)]).toEqual([1, 1])
})

test('a number counts in steps to what its text says', () => {
  const times = { steps: 3, delayMs: 500, stepMs: 400 }
  // Three steps from 0 to 300 are 100 each. The first shows one whole step after the delay, at 500
  // + 400 = 900 ms.
  const at = (ms: number) => countedText('Over 300 styles', 0, countedSteps(ms, times), 3)
  expect([0, 500, 900, 1300].map(at)).toEqual([
    'Over 0 styles',
    'Over 100 styles',
    'Over 200 styles',
    'Over 300 styles',
  ])
  expect(countedText('No digits', 0, 0, 3)).toBe('No digits')
  // Halfway from 4 down to 1 is 2.5, which is shown as 2.
  expect(countedText('Down to 1', 4, 1, 2)).toBe('Down to 2')
  // Steps without length are all done as soon as the delay is over.
  expect(countedSteps(801, { steps: 5, delayMs: 800, stepMs: 0 })).toBe(5)
})

test('a collapsing child keeps at least one share until it is gone', () => {
  expect(collapseAt(0, 1000)).toBeNull()
  // `inverse` finds the time at which `ease` gives 0.5, so that half of the 1000 shares can be
  // expected.
  expect(collapseAt(inverse(ease, 0.5), 1000)).toEqual({ flex: 500, opacity: near(0.571) })
  // So early the eased part of 2 shares is far below 1, and the lower limit takes over.
  expect(collapseAt(0.001, 2)?.flex).toBe(1)
})

describe('the cell grid', () => {
  const grid = (cells: string[], more: Partial<CellGridProps> = {}) =>
    gridCells({
      ...{ cells, seed: 7, baseDelayMs: 0, revealWindowMs: 2000, cycleMs: 4000, jitterMs: 100 },
      ...{ shimmerMinMs: 3000, shimmerMaxMs: 5000, shimmerDelayMs: 4000 },
      ...more,
    } as CellGridProps).filter((cell) => !cell.blank)

  it('moves the same way for the same seed, whatever empty cells stand between', () => {
    // The green cell must come out the same with or without the empty one before it.
    expect(grid(['#ff0000', 'transparent', '#00ff00'])).toEqual(grid(['#ff0000', '#00ff00']))
    // Seeds that differ by 2 ** 32 start the same row of numbers.
    expect(cellRandom(2 ** 32)()).toBe(cellRandom(0)())
    const pace = (jitterMs: number) => grid(['#1', '#2', '#3'], { jitterMs }).map((cell) => cell.cyclesPerMinute)
    expect(pace(0)).toEqual(pace(900))
  })

  it('colours a cell in its second quarter and then lets it breathe down to 72 %', () => {
    const cell = { color: '#fff', blank: false, revealDelay: 0, shimmerStart: 4000, cyclesPerMinute: 15 }
    // The second quarter of 4000 ms runs from 1000 to 2000, so 800 lies before it and 2200 after
    // it.
    expect(cellAt(cell, 800, 0, 4000).colored).toBe(0)
    expect(cellAt(cell, 2200, 0, 4000)).toEqual({ colored: 1, opacity: 1 })
    // Fifteen cycles a minute take 4000 ms each, and 6000 is 2000 past `shimmerStart`: half a
    // cycle.
    expect(cellAt(cell, 8000, 6000, 4000).opacity).toBeCloseTo(0.72)
  })
})

test('bubbles with a delay are on their way from the first frame', () => {
  // At time 0 a delay of 2000 counts back from the end of the 7000 ms, which leaves 5000 of them
  // risen.
  expect(bubble({ x: 0, bottom: 0, dur: 7000, delay: 2000, size: 5 }, 0).risen).toBeCloseTo(5 / 7)
  expect(freeParticle(0, 6, 3500)).toMatchObject({ y: near(0.5), opacity: near(0.85) })
})

test('a slideshow fades into the next picture at the end of each interval', () => {
  // Two intervals of 1000 ms make the round 2000, so 0.3 is 600 ms. The fade runs from 200 to 1000
  // and is halfway there.
  expect(slideshowOpacities(0.5 - 0.2, 2, 1000, 800)).toEqual([near(0.5), near(0.5)])
  expect(slideshowOpacities(0, 3, 2500, 800)).toEqual([1, 0, 0])
})

test('a page video is through shortly before its end, or when it starts over', () => {
  // The last argument is the position before: falling from 9.5 to 0.2 means a new start, while 4.9
  // to 5 is ordinary playing.
  expect([hasPlayedThrough(9.76, 10, 9.7), hasPlayedThrough(0.2, 10, 9.5), hasPlayedThrough(5, 10, 4.9)]).toEqual([
    true,
    true,
    false,
  ])
})

test('rubbing keeps points that lie apart, and forgets the oldest', () => {
  const area = { width: 100, height: 200 }
  const limits = { minStep: 0.03, maxPoints: 2 }
  const start = withPoint([], { x: 0.5, y: 0.5 }, area, limits)
  // A step of 0.02 is below `minStep`. `toBe` asks for the very same array, not an equal copy.
  expect(withPoint(start, { x: 0.52, y: 0.5 }, area, limits)).toBe(start)
  // Both steps are long enough, but only two points are kept, so the first one at 0.5 drops out.
  const trail = [0.6, 0.7].reduce((all, x) => withPoint(all, { x, y: 0.5 }, area, limits), start)
  expect(trail.map(({ x }) => x)).toEqual([0.6, 0.7])
})
