/*
 * Pins down when checkTaken refuses a face by itself and when checkWearer refuses to put it onto a
 * certain head. A refusal is a rejected promise with an errorCode, and consent resolves to
 * undefined. The people are partial objects built on the same landmarks. Tests mostly pair a
 * refused case with a near neighbour that passes, so that the one changed property must be the
 * cause.
 */
import { canon } from '@server/generator/characters/face'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { faceStudy } from '@server/generator/faces/study'
import { checkTaken, checkWearer } from '@server/generator/faces/swap/suited'
import { expect, it } from 'vitest'

/**
 * Three numbers for each landmark: x is at index * 3 and y at index * 3 + 1, which the tests below
 * use to move points.
 */
const landmarks = Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 12, 200 - y * 12, -z * 12]))
/** Lines of two pixels, as sharp as lashes, or so pale that they are a blur. */
const linesOf = (depth: number) => Float32Array.from({ length: 400 * 400 }, (_, at) => (at % 4 < 2 ? 0.7 : 0.7 - depth))
/**
 * Clear by default: the stripes are 0.7 and 0.4, and the facial mask is full, so nothing covers
 * the face. Null means no beard or glasses, and an empty object is enough for one that is there.
 */
const personWith = (lips: number, beard: object | null, depth = 0.3) =>
  ({
    face: faceStudy(landmarks, { left: 0.9, right: 0.9, lips }),
    photoSize: 200,
    appearance: async () => ({ eyeWear: null, beard }),
    impression: async () => ({ age: 30, male: 0 }),
    study: { light: linesOf(depth), picture: { width: 400, height: 400 } },
    parts: async () => ({ facial: new Float32Array(400 * 400).fill(1) }),
  }) as unknown as KnownPerson

// Without a beard, the limit for the clearness of the lips lies between 0.55 and 0.7.
it('takes no face with a blurred mouth, unless it is a beard that hides it', async () => {
  await expect(checkTaken(personWith(0.55, null))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkTaken(personWith(0.55, {}))).resolves.toBeUndefined()
  await expect(checkTaken(personWith(0.7, null))).resolves.toBeUndefined()
})

it('takes no face whose eyes are a blur, and tells when that is for its size', async () => {
  // Stripes of 0.7 and 0.67 are left. The lips stay clear at 0.9, so they can't be what is
  // refused.
  const blurred = personWith(0.9, null, 0.03)
  await expect(checkTaken(blurred)).rejects.toMatchObject({ errorCode: 'face_hidden' })
  // The same blur gets another code once the photo size falls from 200 to 90.
  const small = { ...blurred, photoSize: 90 } as KnownPerson
  await expect(checkTaken(small)).rejects.toMatchObject({ errorCode: 'face_small' })
})

it('takes no face with a hand or a lock over one eye, but one with a strand beside it', async () => {
  const coveredFrom = (x: number) => {
    // The face is seen up to column x and covered from there on.
    const facial = Float32Array.from({ length: 400 * 400 }, (_, at) => (at % 400 > x ? 0 : 1))
    return { ...personWith(0.9, null), parts: async () => ({ facial }) } as unknown as KnownPerson
  }
  // Both corners belong to one eye. Cover that starts at the inner one hides all of it, and cover
  // that starts at the outer one leaves it free.
  const { outer, inner } = { outer: landmarks[263 * 3]!, inner: landmarks[362 * 3]! }
  await expect(checkTaken(coveredFrom(inner))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkTaken(coveredFrom(outer))).resolves.toBeUndefined()
})

it('takes no face with one eye far less clear than the other, unless glasses mirror something', async () => {
  const seeing = (left: number, right: number, eyeWear: object | null = null) =>
    ({
      ...personWith(0.9, null),
      face: faceStudy(landmarks, { left, right, lips: 0.9 }),
      appearance: async () => ({ eyeWear, beard: null }),
    }) as unknown as KnownPerson
  // The eyes are 0.33 apart here and 0.2 in the next case, which passes. The third repeats the
  // first pair with glasses on.
  await expect(checkTaken(seeing(0.85, 0.52))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkTaken(seeing(0.62, 0.82))).resolves.toBeUndefined()
  await expect(checkTaken(seeing(0.85, 0.52, {}))).resolves.toBeUndefined()
})

/**
 * A person with nothing to object to but the direction of the head: even light, skin everywhere,
 * no beard and no glasses. `turn` has to follow the yaw, as with 18 degrees, which give 0.3.
 */
const headWith = (yaw: number, pitch: number) =>
  ({
    face: faceStudy(landmarks),
    turn: yaw / 60,
    photoSize: 200,
    appearance: async () => ({ eyeWear: null, beard: null }),
    headTurn: () => ({ yaw, pitch, roll: 0 }),
    study: { light: new Float32Array(9).fill(0.7) },
    parts: async () => ({ skin: new Float32Array(9).fill(1) }),
    impression: async () => ({ age: 30, male: 0 }),
  }) as unknown as KnownPerson

// Each row holds yaw and pitch of the face, then those of the head. Yaws of 18 and -20 fit
// although they are 38 degrees apart, while 2 and 32 do not: turns to opposite sides count as
// alike.
it.each([
  ['both look into the camera', [4, -8], [-3, 2], undefined],
  ['they look to different sides', [18, 0], [-20, 0], undefined],
  ['the face is a little turned', [18, -5], [2, -6], undefined],
  ['the face is turned and seen from above', [22, -10], [-2, 3], undefined],
  ['the head is turned farther than the face', [2, 0], [25, 0], undefined],
  ['the face leans forward and aside', [13, -28], [1, -5], undefined],
  ['the face is seen from above and the head from below', [-1, -3], [9, 22], undefined],
  ['the head looks aside', [2, 0], [32, 0], 'head_turned'],
  ['the head looks aside and down', [2, 0], [24, -24], 'head_turned'],
  ['the head looks at the ceiling', [5, -10], [-1, 28], 'head_turned'],
  ['the face leans far forward and aside', [20, -38], [1, -2], 'face_hidden'],
  ['the face is seen from the side', [32, 0], [2, 0], 'face_hidden'],
  ['both are nearly profiles', [32, 0], [-32, 0], undefined],
] as const)('knows whom a face fits: %s', async (_name, from, to, errorCode) => {
  // The face that is taken comes first and the wearer second. The order decides the code: 2 onto
  // 32 is `head_turned`, and 32 onto 2 is `face_hidden`.
  const checked = checkWearer(headWith(from[0], from[1]), headWith(to[0], to[1]))
  await (errorCode ? expect(checked).rejects.toMatchObject({ errorCode }) : expect(checked).resolves.toBeUndefined())
})

it('takes the eyes of a face with glasses onto a turned head only where that wears some, too', async () => {
  const wearing = (yaw: number) =>
    ({ ...headWith(yaw, 0), appearance: async () => ({ eyeWear: {}, beard: null }) }) as unknown as KnownPerson
  // Without glasses a similar pair passes above, 2 onto 25, so it is the glasses that are refused
  // here.
  await expect(checkWearer(wearing(1), headWith(24, 0))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkWearer(wearing(1), wearing(24))).resolves.toBeUndefined()
})

it('leaves a long beard seen from the side to those who bring one', async () => {
  const bearded = (yaw: number, below: number) =>
    ({ ...headWith(yaw, 0), appearance: async () => ({ eyeWear: null, beard: { below } }) }) as unknown as KnownPerson
  await expect(checkWearer(headWith(0, 0), bearded(20, 0.4))).rejects.toMatchObject({ errorCode: 'head_turned' })
  // Each case changes one thing in the refused pair: a shorter beard, a head that looks ahead, or
  // a taken face with a beard of its own, however short.
  for (const [taken, person] of [
    [headWith(0, 0), bearded(20, 0.1)],
    [headWith(0, 0), bearded(2, 0.4)],
    [bearded(0, 0.1), bearded(20, 0.4)],
  ] as const)
    await expect(checkWearer(taken, person)).resolves.toBeUndefined()
})

// Both the ratio and the size itself count. 520 / 90 is about 5.8 and too much, while 640 / 150 is
// about 4.3 and passes. 200 / 60 is just 3.3, yet 60 is too small to start from.
it.each([
  ['a small face on a small head', 90, 150, undefined],
  ['a small face on a large head', 90, 520, 'face_small'],
  ['hardly anything of a face', 60, 200, 'face_small'],
  ['a middling face on a large head', 150, 640, undefined],
] as const)('knows how far a face can be enlarged: %s', async (_name, from, to, errorCode) => {
  const [taken, person] = [from, to].map((photoSize) => ({ ...headWith(0, 0), photoSize }) as KnownPerson)
  const checked = checkWearer(taken!, person!)
  await (errorCode ? expect(checked).rejects.toMatchObject({ errorCode }) : expect(checked).resolves.toBeUndefined())
})

it('puts no laugh on a serious head that is turned far, but on one that laughs', async () => {
  const laughing = landmarks.slice()
  // Moves the lower lip's inner edge 20 pixels down, which opens the mouth. The copy keeps the
  // landmarks that other tests share as they were.
  laughing[14 * 3 + 1]! += 20
  const headOf = (places: Float32Array, yaw: number) =>
    ({ ...headWith(yaw, 0), face: faceStudy(places) }) as KnownPerson
  await expect(checkWearer(headOf(laughing, 0), headOf(landmarks, 25))).rejects.toMatchObject({
    errorCode: 'head_turned',
  })
  // The turn of 25 degrees stays, and just the wearer's mouth differs from the refused case.
  await expect(checkWearer(headOf(laughing, 0), headOf(laughing, 25))).resolves.toBeUndefined()
})

it('leaves whoever laughs with closed eyes to those who laugh, too', async () => {
  const [squinting, laughing] = [landmarks.slice(), landmarks.slice()]
  // Upper and lower lid of each eye: the upper one is put half a pixel above the lower, so both
  // eyes are all but shut.
  for (const [upper, lower] of [
    [159, 145],
    [386, 374],
  ] as const)
    squinting[upper * 3 + 1] = squinting[lower * 3 + 1]! - 0.5
  laughing[14 * 3 + 1]! += 20
  const headOf = (places: Float32Array) => ({ ...headWith(0, 0), face: faceStudy(places) }) as KnownPerson
  const wearer = headOf(squinting)
  // The wearer is the same in both cases, so it is the open mouth of the taken face that makes the
  // closed eyes acceptable.
  await expect(checkWearer(headOf(landmarks), wearer)).rejects.toMatchObject({ errorCode: 'eyes_closed' })
  await expect(checkWearer(headOf(laughing), wearer)).resolves.toBeUndefined()
})

it('refuses a moustache with the black shadow of a nose in its middle, but no black one', async () => {
  const faceWith = (middle: number, sides: number) => {
    const person = personWith(0.9, {})
    const light = person.study.light.slice()
    const nose = person.face.at(164)
    // Paints a patch over the stripes around landmark 164: less than 50 pixels to either side and
    // 16 up and down, with a middle strip of less than 12 to either side that has its own light.
    for (let at = 0; at < light.length; at++) {
      const [aside, below] = [Math.abs((at % 400) - nose.x), Math.abs(Math.floor(at / 400) - nose.y)]
      if (below < 16 && aside < 50) light[at] = aside < 12 ? middle : sides
    }
    return { ...person, study: { ...person.study, light } } as KnownPerson
  }
  // The middle is equally black in both cases. What is refused is its contrast with the sides,
  // 0.08 against 0.4, and not its darkness.
  await expect(checkTaken(faceWith(0.08, 0.4))).rejects.toMatchObject({ errorCode: 'hard_shadow' })
  await expect(checkTaken(faceWith(0.08, 0.1))).resolves.toBeUndefined()
})

it('takes no turned face that looks aside for a head that looks ahead: it would squint', async () => {
  // Puts both irises off the middle towards the same side of the picture. The sign differs because
  // each eye is measured from its outer to its inner corner: with 0.3, one iris sits at 0.8 of
  // that way and the other at 0.2.
  const irises = (aside: number) =>
    [
      [33, 133, aside],
      [263, 362, -aside],
    ].flatMap(([outer, inner, way]) => {
      const [x, y] = [0, 1].map((axis) => {
        const [start, end] = [landmarks[outer! * 3 + axis]!, landmarks[inner! * 3 + axis]!]
        return start + (end - start) * (0.5 + way!)
      })
      // Each iris gets five points in one place, and they follow after all other landmarks.
      return Array.from({ length: 5 }, () => [x!, y!, 0]).flat()
    })
  const looking = (aside: number) =>
    ({ ...headWith(20, 0), face: faceStudy(Float32Array.from([...landmarks, ...irises(aside)])) }) as KnownPerson
  // The refusal takes both a strong look aside and a head turned otherwise: a head at the same 20
  // degrees passes, and so does a shift of 0.1.
  await expect(checkWearer(looking(0.3), headWith(0, 0))).rejects.toMatchObject({ errorCode: 'face_hidden' })
  await expect(checkWearer(looking(0.3), headWith(20, 0))).resolves.toBeUndefined()
  await expect(checkWearer(looking(0.1), headWith(0, 0))).resolves.toBeUndefined()
})
