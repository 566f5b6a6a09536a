import { readFile } from 'node:fs/promises'
import { generatorTrials, sizeOf, step } from '@server/test/generatorTrials'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const { prepare, close, at, made } = generatorTrials()
beforeAll(prepare)
afterAll(close)

describe('changed people', () => {
  it('get a face where it was asked for, and the other person stays as before', async () => {
    const swap = await made({
      route: '/image/faceswap_single',
      inputs: { image: at('face.png'), target: at('people.png') },
      parameters: { face_center_points: '62,207' },
    })
    const [before, after] = await Promise.all(
      [at('people.png'), swap.file].map((file) => sharp(file).removeAlpha().raw().toBuffer()),
    )
    const difference = (left: number, right: number) => {
      let sum = 0
      for (let y = 0; y < 320; y++)
        for (let x = left; x < right; x++) sum += Math.abs(before![(y * 480 + x) * 3]! - after![(y * 480 + x) * 3]!)
      return sum
    }
    expect([difference(0, 150) > 20_000, difference(200, 400)]).toEqual([true, 0])
  })

  it('stay the same where a sentence in the chat names something else, and what it could not do is told', async () => {
    const chat = (prompt: string) =>
      made({
        parameters: { kind: 'aiChatEdit', analytics: {}, ...step(prompt, ['image']) },
        inputs: { image: at('people.png') },
      })
    const beach = await chat('put them on a beach with parasols')
    expect([beach.missing, (await sizeOf(beach.bytes)).slice(0, 3)]).toEqual([['parasols'], ['png', 480, 320]])
    const [before, after] = await Promise.all(
      [at('people.png'), beach.file].map((file) => sharp(file).greyscale().raw().toBuffer()),
    )
    /** How alike two parts look, whatever light lies on them. */
    const likeness = (left: number, top: number, width: number, height: number) => {
      const pairs: [number, number][] = []
      for (let y = top; y < top + height; y++)
        for (let x = left; x < left + width; x++) pairs.push([before![y * 480 + x]!, after![y * 480 + x]!])
      const mean = (index: 0 | 1) => pairs.reduce((sum, pair) => sum + pair[index], 0) / pairs.length
      const [one, other] = [mean(0), mean(1)]
      const spread = (a: 0 | 1, b: 0 | 1) =>
        pairs.reduce((sum, pair) => sum + (pair[a] - [one, other][a]!) * (pair[b] - [one, other][b]!), 0)
      return spread(0, 1) / Math.sqrt(spread(0, 0) * spread(1, 1))
    }
    expect(likeness(250, 70, 70, 70)).toBeGreaterThan(0.9)
    expect(likeness(130, 0, 70, 55)).toBeLessThan(0.6)
  })

  it('are those of the photo that was just added to a chat, unless both are asked for together', async () => {
    const chat = async (prompt: string) => {
      const inputs = { image: at('people.png'), image2: at('face.png') }
      const { bytes } = await made({
        parameters: { kind: 'aiChatEdit', added_input: 'image2', ...step(prompt, ['image', 'image2']) },
        inputs,
      })
      return (await sizeOf(bytes)).slice(1, 3)
    }
    const added = await sizeOf(await readFile(at('face.png')))
    expect(await chat('put her on a beach')).toEqual(added.slice(1, 3))
    expect(await chat('put her face on the woman')).toEqual([480, 320])
    const told = await made({
      parameters: { kind: 'aiChatEdit', ...step('put the face of the second photo on the woman', ['image', 'image2']) },
      inputs: { image: at('people.png'), image2: at('face.png') },
    })
    expect(told.missing).toEqual([])
  })

  it('are others at each age', async () => {
    const aged = (prompt: string) =>
      made({ parameters: { flow_id: 'agechanger', ...step(prompt, ['image']) }, inputs: { image: at('face.png') } })
    const ages = [await aged('a child of about eight years'), await aged('at about eighty-five')]
    expect(new Set(ages.map(({ bytes }) => bytes.toString('base64'))).size).toBe(2)
    // A child is a picture of its own, all else stays the whole photo.
    const sizes = await Promise.all([...ages.map(({ bytes }) => bytes), await readFile(at('face.png'))].map(sizeOf))
    expect(sizes[0]!.slice(0, 3)).toEqual(['png', 1024, 1280])
    expect(sizes[1]!.slice(0, 3)).toEqual(sizes[2]!.slice(0, 3))
  })

  it('have another daughter than son, and none with only one parent', async () => {
    const child = (prompt: string, inputs: Record<string, string>) =>
      made({ parameters: { flow_id: 'couplechild', ...step(prompt, Object.keys(inputs)) }, inputs })
    const parents = { image: at('face.png'), image2: at('bust.png') }
    const [girl, boy] = [await child('the daughter of both', parents), await child('the son of both', parents)]
    expect(girl.bytes.equals(boy.bytes)).toBe(false)
    await expect(child('the son', { image: at('face.png') })).rejects.toMatchObject({ errorCode: 'missing_input' })
  })

  it('become another little figure each time the same is asked for again', async () => {
    const figure = async (attempt?: number) => {
      const { bytes } = await made({
        parameters: { flow_id: 'littlefigure', ...(attempt === undefined ? {} : { attempt }) },
        inputs: { image: at('face.png') },
      })
      return bytes.toString('base64')
    }
    const [first, again] = [await figure(), await figure(1)]
    expect(again).not.toBe(first)
  })
})
