/*
 * Runs subjectIn from the first look to the finished mask on a drawn ring, with a scripted network
 * and no people, and tries withSitters by itself on a single row. The network gives its answers in
 * the order of the calls and keeps count of them, so each test builds a finder of its own.
 */
import { expect, test } from 'vitest'
import { withSitters } from '@/engine/vision/subject/shape'
import { subjectIn } from '@/engine/vision/subject/subject'
import type { Sessions } from '@/engine/vision/trained/session'

const side = 320
/** A dark ring on a pale, calm ground. */
const isRing = (x: number, y: number) => {
  const away = Math.hypot(x - 0.5, y - 0.5)
  return away > 0.12 && away < 0.25
}
const picture = {
  width: side,
  height: side,
  data: Uint8ClampedArray.from({ length: side * side * 4 }, (_, at) => {
    const place = at >> 2
    const shade = isRing((place % side) / side, Math.floor(place / side) / side) ? 50 : 210
    return at % 4 === 3 ? 255 : shade
  }),
}
const people = { faces: async () => [], everybody: async () => new Uint8ClampedArray(side * side) }
/**
 * With no faces subjectIn skips the hair and the bodies, so a call that does come here rejects and
 * fails the test.
 */
const models = { findBodies: () => Promise.reject(new Error('Nobody asks for bodies')) }

/** A network that answers each look in turn, as a function of the place within what it looks at. */
function finder(...answers: ((x: number, y: number) => boolean)[]) {
  let looks = 0
  const network = async ({ picture }: Parameters<Awaited<ReturnType<Sessions>>>[0]) => {
    const size = picture!.shape[2]!
    // The last answer repeats once the list is used up, so further looks get it too.
    const answer = answers[Math.min(looks++, answers.length - 1)]!
    // The row is not rounded down, so y drifts by less than one row: at size 4, place 6 gives x
    // 0.5 and y 0.375 instead of 0.25.
    return [Float32Array.from({ length: size ** 2 }, (_, at) => Number(answer((at % size) / size, at / size ** 2)))]
  }
  // A small finder keeps subjectIn away from withWholeParts and withStrands, which would ask these
  // sessions for other networks.
  return { sessions: async () => network, size: 'small' } as const
}

test.each([
  ['is followed to its edges, which the network only knows roughly', (x: number, y: number) => isRing(x, y)],
  ['is not lost to a closer look that sees something else', () => false],
])('a subject %s', async (_name, closer) => {
  // The closer look takes in the ring and a tenth around it.
  const within = (x: number, y: number) => closer(0.2 + x * 0.6, 0.2 + y * 0.6)
  const mask = await subjectIn(picture, people, models, finder(isRing, within))
  const at = (x: number, y: number) => mask![Math.round(y * side) * side + Math.round(x * side)]
  // The first two places lie 0.18 from the middle, inside the ring's 0.12 to 0.25; the others are
  // its hole, a corner and, at 0.3, just outside.
  expect([at(0.32, 0.5), at(0.5, 0.68), at(0.5, 0.5), at(0.1, 0.1), at(0.5, 0.8)]).toEqual([255, 255, 0, 0, 0])
})

test('where the network believes in nothing there is no subject', async () => {
  expect(
    await subjectIn(
      picture,
      people,
      models,
      finder(() => false),
    ),
  ).toBeNull()
})

test('somebody of a group who sits apart comes along, and a passer-by without a face does not', () => {
  const [width, height] = [12, 1]
  const row = (...places: number[]) => Float32Array.from({ length: width }, (_, at) => (places.includes(at) ? 1 : 0))
  const people = row(0, 1, 2, 5, 6, 7, 10)
  // The face at 6 brings its whole run from 5 to 7, while 10 has no face and stays out.
  const group = withSitters({ width, height, data: row(0, 1, 2) }, people, Uint8Array.from(row(6)))
  expect(group.data).toEqual(row(0, 1, 2, 5, 6, 7))
})
