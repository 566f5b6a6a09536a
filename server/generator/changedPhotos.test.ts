import { generatorTrials, sizeOf, step } from '@server/test/generatorTrials'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const { prepare, close, at, made } = generatorTrials()
beforeAll(prepare)
afterAll(close)

describe('changed photos', () => {
  it('keep their size, and people are cut out with soft edges', async () => {
    const image = at('people.png')
    const cut = await made({ parameters: step('', ['image'], { model: 'rembg' }), inputs: { image } })
    expect(await sizeOf(cut.bytes)).toEqual(['png', 480, 320, true])
    const alpha = await sharp(cut.bytes).extractChannel(3).raw().toBuffer()
    const shares = [alpha.filter((value) => value > 250), alpha.filter((value) => value < 5)].map(
      (part) => part.length / alpha.length,
    )
    expect(shares.every((share) => share > 0.2)).toBe(true)
    const twice = await made({
      parameters: step('', ['image'], { model: 'topaz-upscale-image', params: { upscale_factor: 2 } }),
      inputs: { image },
    })
    expect(await sizeOf(twice.bytes)).toEqual(['png', 960, 640, false])
  })

  it('are refused, and so cost nothing, when there is nothing to cut out', async () => {
    const empty = { parameters: step('', ['image'], { model: 'rembg' }), inputs: { image: at('plain.png') } }
    await expect(made(empty)).rejects.toMatchObject({ status: 422, errorCode: 'nothing_found' })
  })

  it('are filled only where they are marked', async () => {
    const inputs = { image: at('people.png'), mask: at('mask.png') }
    const filled = await made({ route: '/image/inpaint', inputs })
    const [before, after] = await Promise.all(
      [inputs.image, filled.file].map((file) => sharp(file).removeAlpha().raw().toBuffer()),
    )
    const changed = (x: number, y: number) => {
      const from = (y * 480 + x) * 3
      return Math.abs(before![from]! - after![from]!) + Math.abs(before![from + 1]! - after![from + 1]!) > 4
    }
    const inside = Array.from({ length: 50 }, (_, index) => changed(25 + index, 40)).filter(Boolean).length
    const outside = Array.from({ length: 300 }, (_, index) => changed(150 + index, 200)).filter(Boolean).length
    expect([inside > 10, outside]).toEqual([true, 0])
  })

  it('keep what lies beside the hair when a brush went over both', async () => {
    const photo = 'tools/content/people/leyla/studio.jpg'
    await sharp(photo).resize(500).toFile(at('portrait.png'))
    await sharp({ create: { width: 500, height: 500, channels: 3, background: '#fff' } })
      .png()
      .toFile(at('all.png'))
    const inputs = { image: at('portrait.png'), mask: at('all.png') }
    const sent = step('a pink hair', ['image'])
    sent.steps[0]!.inputs.push({ source: 'user:mask', role: 'mask' })
    const { file } = await made({ parameters: { flow_id: 'editpaint', ...sent }, inputs })
    const [before, after] = await Promise.all(
      [inputs.image, file].map((one) => sharp(one).removeAlpha().raw().toBuffer()),
    )
    const changed = (x: number, y: number) => Math.abs(before![(y * 500 + x) * 3]! - after![(y * 500 + x) * 3]!)
    expect([changed(20, 20), changed(480, 250), changed(250, 480)].every((change) => change < 3)).toBe(true)
    expect(changed(250, 35)).toBeGreaterThan(20)
  })

  it('get colours where they were grey, and keep their light', async () => {
    await sharp(at('people.png')).greyscale().toFile(at('grey.png'))
    const { file } = await made({ parameters: { flow_id: 'colorize' }, inputs: { image: at('grey.png') } })
    const [before, after] = await Promise.all([at('grey.png'), file].map((one) => sharp(one).stats()))
    const light = (stats = after!) => stats.channels.slice(0, 3).reduce((sum, { mean }) => sum + mean / 3, 0)
    expect(Math.abs(light() - before!.channels[0]!.mean)).toBeLessThan(12)
    expect(after!.channels[0]!.mean - after!.channels[2]!.mean).toBeGreaterThan(2)
  })
})
