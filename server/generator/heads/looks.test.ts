import { Bench } from '@server/generator/byWords/bench'
import { extrasIn } from '@server/generator/byWords/extras'
import { likelyEyes } from '@server/generator/characters/colours'
import { setContentFolder } from '@server/generator/contentFolder'
import { type KnownPerson, personOf } from '@server/generator/faces/knownPerson'
import { mainFace, type Study, studied } from '@server/generator/faces/study'
import { dressOf } from '@server/generator/figures/dress'
import { longHair } from '@server/generator/heads/hairstyle'
import { isLeaves } from '@server/generator/heads/hat'
import { headscarfIn } from '@server/generator/heads/headscarf'
import { type Looks, looksOf } from '@server/generator/heads/looks'
import { brightness } from '@server/generator/pixels/colour'
import { type Colour, openPicture } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import { hex } from '@server/generator/render/colour'
import { expect, it } from 'vitest'

setContentFolder('public')

const photoOf = (name: string) => openPicture(`tools/content/people/${name}.jpg`)
const whoIn = (study: Study): KnownPerson => personOf(study, mainFace(study)!)

/** A photo in which somebody was given a hat. */
async function hatted(name: string, hat: string): Promise<Study> {
  const bench = new Bench(await studied(await photoOf(name)), { seed: 1, others: [] }, 1)
  for (const extra of extrasIn(`give me ${hat}`)) await extra.put(bench)
  return studied(bench.study.picture)
}

/** A hat with a brim is made anew, a cap is taken from the picture. */
const hatOf = ({ own, hat }: Looks): 'wide' | 'close' | null =>
  own?.brimmed ? 'wide' : hat && own?.hat ? 'close' : null

const ofBlue = (colour: string): number => hex(colour)[2] / (hex(colour)[0] + 0.001)

it.each([
  ['a bearded man with his hair in a bun', 'marco/selfie', null, { beard: true, man: true, bun: true, fair: false }],
  ['a man with long fair hair', 'finn/selfie', null, { beard: false, man: true, long: true, fair: true }],
  ['a woman with long black hair', 'zoe/selfie', null, { beard: false, man: false, long: true, fair: false }],
  ['a cowboy hat over black curls', 'samira/selfie', 'a cowboy hat', { long: true, hat: 'wide' }],
  ['a woolly hat over long hair', 'zoe/selfie', 'a wool hat', { long: true, hat: 'close' }],
])('reads %s', async (_, photo, hat, expected) => {
  const sitter = whoIn(hat ? await hatted(photo, hat) : await studied(await photoOf(photo)))
  const read = await looksOf(sitter)
  expect({
    beard: read.beard !== null && read.beard.cover > 0.2,
    man: read.isMan,
    long: read.hair.length > longHair,
    bun: read.hair.style === 'bun',
    fair: brightness(read.colours.hair) > 0.4,
    hat: hatOf(read),
  }).toMatchObject({ hat: null, ...expected })
  if (photo === 'finn/selfie') expect(ofBlue((await dressOf(sitter, read, 1)).clothes[0])).toBeGreaterThan(1)
})

it('gives fair skin to a fair man in a dim picture without colours, and brown skin to a dark woman', async () => {
  const lightOf = async (photo: string) => {
    const picture = await photoOf(photo)
    const dim = luminanceOf(picture).map((value) => value * 0.55)
    const { skin } = await whoIn(await studied({ ...picture, red: dim, green: dim, blue: dim })).colours()
    return skin[1]
  }
  expect(await lightOf('finn/selfie')).toBeGreaterThan(0.65)
  expect(await lightOf('zoe/selfie')).toBeLessThan(0.45)
})

it('keeps people as light as they are in a dark room', async () => {
  const lightOf = async (photo: string) => {
    const picture = await photoOf(photo)
    const dim = (plane: Float32Array) => plane.map((value) => value * 0.42)
    const { red, green, blue } = picture
    const looks = await looksOf(whoIn(await studied({ ...picture, red: dim(red), green: dim(green), blue: dim(blue) })))
    return brightness(looks.colours.skin)
  }
  expect(await lightOf('finn/selfie')).toBeGreaterThan(0.66)
  expect(await lightOf('zoe/selfie')).toBeLessThan(0.6)
})

it('takes something green above a head for leaves among trees alone', async () => {
  const green: Colour = [0.17, 0.38, 0.22]
  const among = async (photo: string) => isLeaves(await studied(await photoOf(photo)), green)
  expect([await among('samira/selfie'), await among('zoe/studio')]).toEqual([true, false])
})

it('tells a scarf around the whole face from a hat', async () => {
  const study = await studied(await photoOf('zoe/studio'))
  const { landmarks, centre, size } = mainFace(study)!
  const { width, red, green, blue } = study.picture
  /** The colour of red cloth that covers all but the face, down to a height. */
  const scarfTo = (low: number) => {
    const isCloth = (at: number) => Math.floor(at / width) < low
    const painted = (plane: Float32Array, value: number) => plane.map((own, at) => (isCloth(at) ? value : own))
    const picture = { ...study.picture, red: painted(red, 0.7), green: painted(green, 0.2), blue: painted(blue, 0.2) }
    const allSkin = red.map((_, at) => Number(!isCloth(at)))
    return headscarfIn({ ...study, picture }, { landmarks, centre }, { allSkin, hair: red.map(() => 0) })
  }
  const scarf = scarfTo(centre.y + size)!
  expect(scarf[0]).toBeGreaterThan(scarf[2] * 1.5)
  expect(scarfTo(centre.y)).toBeNull()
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
