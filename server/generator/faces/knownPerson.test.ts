/*
 * Checks that a person is found in a photo, changed and laid back without traces, that findings
 * survive from job to job, and how man or woman is decided. The photo tests run the real search on
 * a group picture from an installed package. Planes are compared by their largest single
 * deviation, so one wrong pixel is enough to fail. The last tests need no photo and work with
 * stubs and a counter.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { closeUp, KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { Findings, Memories } from '@server/generator/faces/memory'
import { headsIn } from '@server/generator/faces/study'
import { copyOf, openPicture, type Values } from '@server/generator/pixels/picture'
import { describe, expect, it } from 'vitest'

const demo = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const group = join(demo, 'sample6.jpg')

const difference = (one: Values, other: Values) =>
  one.reduce((most, value, at) => Math.max(most, Math.abs(value - other[at]!)), 0)

describe('a known person', () => {
  it('is the largest face of a photo or the tapped one, and comes back into the photo at the same place', async () => {
    const photo = await openPicture(group)
    const largest = await personIn(photo)
    const { faces } = await headsIn(photo)
    // Sorted upwards, so this is the smallest face: the tap must lead away from the one chosen
    // without it.
    const { centre } = faces.sort((one, other) => one.size - other.size)[0]!
    const tap = { x: centre.x / photo.width, y: centre.y / photo.height }
    let size = 0
    const { picture } = await closeUp(photo, tap, 'bust', async ({ study, face, photoSize }) => {
      size = photoSize
      const changed = copyOf(study.picture)
      const { x, y } = face.at(1)
      for (let row = -9; row < 9; row++)
        changed.blue.fill(
          1,
          (Math.round(y) + row) * changed.width + Math.round(x) - 9,
          (Math.round(y) + row) * changed.width + Math.round(x) + 9,
        )
      return { picture: changed }
    })
    expect(largest.photoSize).toBeGreaterThan(size)
    const changed: [number, number][] = []
    for (let at = 0; at < photo.blue.length; at++)
      if (Math.abs(picture.blue[at]! - photo.blue[at]!) > 0.1)
        changed.push([(at % photo.width) / photo.width, Math.floor(at / photo.width) / photo.height])
    expect(changed.length).toBeGreaterThan(20)
    for (const [x, y] of changed) expect(Math.hypot(x - tap.x, y - tap.y)).toBeLessThan(0.08)
    // Exactly zero, because laying back skips each value that the change left as it was, channel
    // by channel.
    expect(difference(picture.red, photo.red)).toBe(0)
  })

  it('leaves no line in the photo where the frame ends', async () => {
    const photo = await openPicture(group)
    const { picture } = await closeUp(photo, undefined, 'head', async ({ study }) => {
      const changed = copyOf(study.picture)
      // An even change over the whole frame would show as a step of 0.01 at its border if it were
      // not faded out there.
      changed.blue = changed.blue.map((value) => value + 0.01)
      return { picture: changed }
    })
    const added = picture.blue.map((value, at) => value - photo.blue[at]!)
    // White can't get any lighter.
    const isOpen = (at: number) => photo.blue[at]! < 0.98 && at % photo.width > 0
    // Each pixel takes its right neighbour's change. Where either is nearly white, or the
    // neighbour already begins the next row, it keeps its own and counts as no difference.
    const next = added.map((value, at) => (isOpen(at) && isOpen(at + 1) ? added[at + 1]! : value))
    expect(difference(added, new Float32Array(added.length))).toBeGreaterThan(0.009)
    expect(difference(added, next)).toBeLessThan(0.003)
  })

  it('is the same for the next job, whatever the last one did to what it got', async () => {
    // One comes from the file and one from the opened picture; both lead to the same memory.
    const [first, untouched] = [await personIn(group), await personIn(await openPicture(group))]
    // The hair is copied before the damage, so the comparison can't be spoiled by a shared plane.
    const [{ hair, skinColour }, before] = [await first.parts(), (await untouched.parts()).hair.slice()]
    hair.fill(0)
    first.study.picture.red.fill(0)
    const next = await personIn(group)
    expect(difference((await next.parts()).hair, before)).toBe(0)
    expect((await next.parts()).skinColour).toEqual(skinColour)
    expect(difference(next.study.picture.red, untouched.study.picture.red)).toBe(0)
  })
})

it.each([
  ['an old woman whose face alone looks like a man', 77, 0.89, 0.07, false],
  ['an old man without a beard', 70, 0.99, 0.02, true],
  ['an old man with a beard', 70, 0.8, 0.4, true],
  ['a young man without a beard', 19, 0.91, 0, true],
  ['a young woman', 27, 0.04, 0.04, false],
  ['a woman with tied hair', 23, 0.62, 0.01, false],
  ['a man of soft features with some stubble', 17, 0.49, 0.11, true],
])('tells %s', async (_, age, male, cover, isMan) => {
  // Only these two methods exist on the stub, so `isMan` must get by without private fields. At 77
  // and 0.89 the beard decides, and 0.07 is not above 0.2: a woman. At 70 and 0.99 the face alone
  // is enough.
  const found = { impression: async () => ({ age, male }), beard: async () => ({ cover }) }
  expect(await KnownPerson.prototype.isMan.call(found as unknown as KnownPerson)).toBe(isMan)
})

it('keeps what was asked for last, and tries again what failed', async () => {
  const memories = new Memories(100)
  let found = 0
  // New findings each time, so only the shared memory can spare the work that `found` counts.
  const ask = (name: string, length: number) =>
    new Findings(memories.of(name)).get('plane', () => {
      found++
      return new Float32Array(length).fill(0.5)
    })
  for (const [name, length] of [
    ['old', 20],
    ['last', 30],
    ['old', 20],
    ['new', 15],
  ] as const)
    await ask(name, length)
  // The second request for the old one was answered from memory, which also made it more recent
  // than the last one.
  expect(found).toBe(3)
  await ask('old', 20)
  await ask('new', 15)
  expect(found).toBe(3)
  // This one had gone unasked the longest and made room for the new one, so it is worked out
  // again.
  await ask('last', 30)
  expect(found).toBe(4)

  // A kept rejection would come back on the second request instead of the 1.
  const findings = new Findings()
  await expect(findings.get('face', () => Promise.reject(new Error('no memory')))).rejects.toThrow()
  expect(await findings.get('face', () => 1)).toBe(1)
})
