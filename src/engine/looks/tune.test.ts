/*
 * Applies `tuneMatrix` to single colours and compares the results with values worked out by hand.
 */
import { expect, test } from 'vitest'
import { tuneMatrix } from '@/engine/looks/tune'

const tuned = (values: Parameters<typeof tuneMatrix>[0], color: readonly number[]) =>
  tuneMatrix(values).map((row) => row[0] * color[0]! + row[1] * color[1]! + row[2] * color[2]!)

const color = [0.8, 0.4, 0.2]
const grey = 0.8 * 0.2126 + 0.4 * 0.7152 + 0.2 * 0.0722

test.each([
  ['nothing', {}, color],
  ['no colour', { saturation: -50 }, [grey, grey, grey]],
  ['a whole turn of the hues', { hue: 100 }, color],
  ['a warmer picture', { warmth: 25 }, [0.88, 0.4, 0.18]],
  ['no red', { colorRed: -100 }, [0, 0.4, 0.2]],
  ['warmth before balance', { warmth: 25, colorBlue: -100 }, [0.88, 0.4, 0]],
])('%s', (_, values, expected) => {
  tuned(values, color).forEach((value, at) => {
    expect(value).toBeCloseTo(expected[at]!, 5)
  })
})

// Holds because each row of the matrix sums to 1.
test('grey stays grey, whatever the hue', () => {
  for (const value of tuned({ hue: 37 }, [0.5, 0.5, 0.5])) expect(value).toBeCloseTo(0.5, 2)
})
