import { likelyEyes } from '@server/generator/characters/colours'
import { hairs, type Person, someone } from '@server/generator/characters/person'
import { characterPicture } from '@server/generator/characters/scene'
import { personOf } from '@server/generator/faces/knownPerson'
import { mainFace, studied } from '@server/generator/faces/study'
import { dressOf } from '@server/generator/figures/dress'
import { longHair } from '@server/generator/heads/hairstyle'
import { type Looks, looksOf } from '@server/generator/heads/looks'
import { brightness } from '@server/generator/pixels/colour'
import { planesOf } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { hex } from '@server/generator/render/colour'
import { describe, expect, it } from 'vitest'

const person = (strong: number, changes: Partial<Person>): Person => ({
  ...someone(5, { age: 32, strong, skin: 2 }),
  ...{ glasses: null, earrings: null, beard: null, stubble: 0, freckles: 0 },
  turn: { yaw: -6, pitch: 0, roll: 3 },
  ...changes,
})
const coloured = (name: keyof typeof hairs, style: Person['hair']['style']): Person['hair'] => ({
  ...{ style, grey: 0 },
  ...{ dark: hairs[name][0], light: hairs[name][1] },
})
const ofBlue = (colour: string): number => hex(colour)[2] / (hex(colour)[0] + 0.001)

/** A hat with a brim is made anew, a cap is taken from the picture. */
const capOf = ({ own, hat }: Looks): 'wide' | 'close' | null =>
  own?.brimmed ? 'wide' : hat && own?.hat ? 'close' : null

describe('what is seen of somebody in a picture', () => {
  const man = person(0.9, {
    hair: coloured('black', 'side'),
    beard: 'full',
    glasses: { shape: 'square', colour: '#1d1a1c' },
    ...{ outfit: 'sweater', clothes: ['#2f5fb0', '#f3ede2'] },
  })
  const woman = person(0.05, { hair: coloured('blond', 'long'), outfit: 'tee', clothes: ['#c8453c', '#f3ede2'] })
  const capped = person(0.9, {
    ...{ skin: '#6b3d27', hair: coloured('black', 'fade'), beard: 'full' },
    headwear: { kind: 'beanie', colours: ['#f2c134', '#f2c134'] },
    ...{ outfit: 'sweater', clothes: ['#2f5fb0', '#f3ede2'] },
  })
  const [bearded, shaven] = [
    { beard: true, strong: true, long: false, blue: true },
    { beard: false, strong: false, long: true, blue: false },
  ]

  it.each([
    ['a bearded man with glasses in blue', man, { ...bearded, glasses: true, cap: null, dark: false }],
    ['a woman with long fair hair in red', woman, { ...shaven, glasses: false, cap: null, dark: false }],
    [
      'a woman under a wide black hat',
      {
        ...woman,
        headwear: { kind: 'hat', colours: ['#17151c', '#3a3338'] },
        turn: { yaw: 0, pitch: 9, roll: 0 },
      } as Person,
      { ...shaven, glasses: false, cap: 'wide', dark: false },
    ],
    ['a dark man with a yellow cap', capped, { ...bearded, glasses: false, cap: 'close', dark: true }],
  ])('reads %s', async (_, drawn, expected) => {
    const study = await studied(
      await characterPicture([drawn], { width: 480, height: 600, colours: ['#e6f2ea', '#9cc3ae'] }),
    )
    const sitter = personOf(study, mainFace(study)!)
    const read = await looksOf(sitter)
    const { clothes } = await dressOf(sitter, read, 1)
    expect({
      beard: read.beard !== null && read.beard.cover > 0.2,
      glasses: read.glasses !== null,
      strong: read.isMan,
      long: read.hair.length > longHair,
      blue: ofBlue(clothes[0]) > 1,
      cap: capOf(read),
      dark: brightness(read.colours.skin) < 0.6,
    }).toEqual(expected)
    expect(brightness(read.colours.hair) > 0.4).toBe(drawn.hair === woman.hair)
  })
})

it('gives fair skin to a fair man in a dim picture without colours, and brown skin to a dark one', async () => {
  const lightIn = async (skin: string) => {
    const drawn = person(0.9, { skin, hair: coloured('black', 'side') })
    const picture = await characterPicture([drawn], { width: 480, height: 600, colours: ['#f4f4f4', '#cfcfcf'] })
    const dim = luminanceOf(picture).map((value) => value * 0.55)
    const study = await studied({ ...picture, red: dim, green: dim, blue: dim })
    const colours = await personOf(study, mainFace(study)!).colours()
    return colours.skin[1]
  }
  expect(await lightIn('#eabb9a')).toBeGreaterThan(0.65)
  expect(await lightIn('#6b3d27')).toBeLessThan(0.55)
})

it('gives fair skin to a woman with brown hair in a dim room, and brown skin to one with black hair', async () => {
  const lightIn = async (skin: string, hair: keyof typeof hairs) => {
    const drawn = person(0.05, { skin, hair: coloured(hair, 'long') })
    const picture = await characterPicture([drawn], { width: 480, height: 600, colours: ['#8c8f94', '#5c5f64'] })
    const [red, green, blue] = planesOf(picture).map((plane) => plane.map((value) => value * 0.62))
    const study = await studied({ ...picture, red: red!, green: green!, blue: blue! })
    const colours = await personOf(study, mainFace(study)!).colours()
    return colours.skin[1]
  }
  expect(await lightIn('#eabb9a', 'brown')).toBeGreaterThan(0.65)
  expect(await lightIn('#8a5233', 'black')).toBeLessThan(0.55)
})

it.each([
  ['a hat', 'by the sea', ['#cfe3f2', '#9cbcd6']],
  ['no hat', 'among trees', ['#3f7f4a', '#2c5f38']],
] as const)('makes %s of something green on a head %s', async (expected, _, colours) => {
  const drawn = person(0.05, {
    hair: coloured('black', 'long'),
    headwear: { kind: 'hat', colours: ['#2c6138', '#2c6138'] },
    turn: { yaw: 0, pitch: 9, roll: 0 },
  })
  const study = await studied(await characterPicture([drawn], { width: 480, height: 600, colours }))
  const { hat } = await looksOf(personOf(study, mainFace(study)!))
  expect(hat ? 'a hat' : 'no hat').toBe(expected)
})

it.each([
  ['brown', 'a blue gleam in half-closed eyes below brown hair', '#5684a6', false, 0.8, '#82614e'],
  ['blue', 'open blue eyes below brown hair', '#5684a6', true, 0.8, '#82614e'],
  ['brown', 'blue in a brown face', '#5684a6', true, 0.4, '#3d332c'],
  ['blue', 'the eyes of a blond man behind glass', null, true, 0.8, '#d0a278'],
  ['blue', 'lashes in the half-closed eyes of a blond woman', '#47291a', false, 0.8, '#d0a278'],
  ['brown', 'open brown eyes below blond hair', '#47291a', true, 0.8, '#d0a278'],
  ['brown', 'glasses below black hair', null, true, 0.8, '#2b241f'],
] as const)('gives %s eyes for %s', (expected, _, seen, isSeen, skin, light) => {
  const eyes = likelyEyes(seen, isSeen, [skin, skin, skin], { dark: '#000000', light, grey: 0 })
  expect(ofBlue(eyes) > 1 ? 'blue' : 'brown').toBe(expected)
})

it('tells a scarf around the whole face from a hat', async () => {
  const scarfOf = async (headwear: Person['headwear']) => {
    const drawn = person(0.05, { hair: coloured('black', 'long'), headwear, clothes: ['#2f5fb0', '#f3ede2'] })
    const study = await studied(
      await characterPicture([drawn], { width: 480, height: 600, colours: ['#e6f2ea', '#9cc3ae'] }),
    )
    return (await looksOf(personOf(study, mainFace(study)!))).scarf
  }
  const scarf = await scarfOf({ kind: 'headscarf', colours: ['#b8404a', '#f3ede2'] })
  expect(scarf![0]).toBeGreaterThan(scarf![2] * 1.5)
  expect(await scarfOf({ kind: 'beanie', colours: ['#b8404a', '#b8404a'] })).toBeNull()
})
