/*
 * Changes real photos and measures the mouth by its landmarks, in shares of the face's size. The
 * changed picture goes through headsIn again, so the numbers come from what it shows and not from
 * the points that steered the warp.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { checkExpression, type Expression, expressed, gapOf, hangingOf } from '@server/generator/faces/expressions'
import { type FaceStudy, headsIn, mainFace, type Study, studied } from '@server/generator/faces/study'
import { openPicture, within } from '@server/generator/pixels/picture'
import { describe, expect, it } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

async function personOn(name: string): Promise<{ study: Study; face: FaceStudy }> {
  const study = await studied(await within(await openPicture(join(photos, name)), 1000))
  return { study, face: mainFace(study)! }
}

describe('an expression', () => {
  it('closes lips that are apart and lifts their corners for a smile, and only that lifts them', async () => {
    const { study, face } = await personOn('sample5.jpg')
    const faceIn = async (mood: Expression) => mainFace(await headsIn(expressed(study, face, mood)))!
    const [smile, serious] = [await faceIn('smile'), await faceIn('serious')]
    // The lips must start apart, or the next check would pass without anything being closed.
    expect(gapOf(face)).toBeGreaterThan(0.05)
    for (const closed of [smile, serious]) expect(gapOf(closed)).toBeLessThan(0.02)
    // A lower value means higher corners, as hangingOf counts downwards.
    expect(hangingOf(smile)).toBeLessThan(hangingOf(serious) - 0.02)
  })

  it('is refused where it would look odd', async () => {
    const { face } = await personOn('sample1.jpg')
    expect(() => checkExpression(face, 'smile')).not.toThrow()
    // The same mouth passes for a smile because cheerful moods skip the test for wide open lips.
    expect(() => checkExpression(face, 'serious')).toThrow(expect.objectContaining({ errorCode: 'open_mouth' }))
  })
})
