/*
 * Hides an upright hole in a grainy drawing, lets `withLines` fill it, and checks how many hidden
 * places became known, where they lie and how far they are from the drawing without grain.
 */
import { expect, test } from 'vitest'
import { withLines } from '@/engine/vision/fill/lines'
import { seenSide } from '@/engine/vision/fill/material'
import { randomIntegers } from '@/engine/vision/randomIntegers'

const isHole = (x: number, y: number) => Math.abs(x - 250) < 60 && y > 120 && y < 420
const random = randomIntegers()
const grains = Float32Array.from({ length: seenSide ** 2 }, () => random(100) / 2000)
const grain = (x: number, y: number) => grains[y * seenSide + x]!

function drawn(lightAt: (x: number, y: number) => number) {
  const places = Array.from({ length: seenSide ** 2 }, (_, at) => [at % seenSide, Math.floor(at / seenSide)] as const)
  const wanted = Uint8Array.from(places, ([x, y]) => (isHole(x, y) ? 1 : 0))
  const plane = Float32Array.from(places, ([x, y]) => (isHole(x, y) ? 0 : lightAt(x, y) + grain(x, y)))
  const result = withLines({ colours: [plane, plane, plane], known: wanted.map((value) => 1 - value) }, wanted)
  const found = places.filter((_, at) => wanted[at] && result.known[at])
  const away = found.map(([x, y]) => Math.abs(result.colours[0]![y * seenSide + x]! - lightAt(x, y)))
  return { found, away: away.reduce((sum, value) => sum + value, 0) / away.length }
}

// A slope of 0.6 is more than the 0.35 an end may lean, so the roof is found once the columns are
// moved by 0.7, where it leans by −0.1.
test.each([
  ['a leaning horizon', 0.1],
  ['the edge of a roof', 0.6],
])('%s goes on behind whoever stood before it, and nothing else is known there', (_, slope) => {
  const edge = (x: number) => 260 + Math.round(slope * (x - 250))
  const { found, away } = drawn((x, y) => (y < edge(x) ? 0.8 : 0.5))
  // The hole is 119 columns wide, and a line fills up to nine rows in each.
  expect(found.length).toBeGreaterThan(119 * 7)
  expect(found.every(([x, y]) => Math.abs(y - edge(x)) < 8)).toBe(true)
  expect(away).toBeLessThan(0.06)
})

// The second picture also has an upright border at x = 250 on both sides of the hole: 0.8 beside
// 0.2 above it, 0.5 beside 0.9 below, too unlike to be joined.
test.each([
  ['an even wall', () => 0.6],
  ['edges that end at the hole', (x: number, y: number) => (x < 250 ? (y < 200 ? 0.8 : 0.5) : y < 350 ? 0.2 : 0.9)],
  ['waves', (x: number, y: number) => 0.5 + 0.1 * Math.sin(y / 5 + 4 * Math.sin(x / 9))],
])('%s: no line', (_, lightAt) => {
  expect(drawn(lightAt).found.length).toBe(0)
})
