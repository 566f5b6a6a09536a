/*
 * Puts one nearly black, faintly reddish colour through each film without `silver` and names those
 * whose channels end over 0.07 apart.
 */
import { expect, test } from 'vitest'
import { filmed } from './film'
import { films } from './films'

test('no colour film dyes black hair', () => {
  const dyed = Object.entries(films).flatMap(([id, film]) => {
    if (film.silver) return []
    const made = filmed([0.13, 0.11, 0.11], film)
    const colour = Math.max(...made) - Math.min(...made)
    return colour > 0.07 ? [`${id} ${made.map((value) => value.toFixed(2))}`] : []
  })
  expect(dyed).toEqual([])
})
