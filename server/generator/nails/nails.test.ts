import { believable } from '@server/generator/nails/believable'
import type { Hand } from '@server/generator/nails/hands'
import { nailLooks } from '@server/generator/nails/looks'
import { nailsOn, nailsWith } from '@server/generator/nails/nails'
import { withAllPaint } from '@server/generator/nails/paint'
import { redNails } from '@server/generator/nails/painted'
import { polished } from '@server/generator/nails/polish'
import { type Nail, rays } from '@server/generator/nails/shape'
import { inOnePolish } from '@server/generator/nails/skin'
import { fromPixels, openPicture, toPixels } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { expect, test } from 'vitest'

/** A dark finger with a long yellow nail that shines. */
const finger = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="500">
  <rect width="300" height="500" fill="#cfc4ba"/><rect x="90" y="160" width="120" height="400" rx="60" fill="#5d3a2a"/>
  <rect x="110" y="40" width="80" height="240" rx="38" fill="#e8c63a"/><rect x="128" y="70" width="8" height="140" fill="#fff"/></svg>`

/** Only its tip was found. */
const tip: Nail = { x: 150, y: 80, long: 40, wide: 36, angle: 0, edge: new Float32Array(rays).fill(1), worth: 0.9 }

test('of a painted nail that was found by half, all gets the new polish, and the finger none', async () => {
  const picture = await openPicture(await sharp(Buffer.from(finger)).png().toBuffer())
  const nail = withAllPaint(toPixels(picture), tip)
  expect(Math.abs(nail.y - 160)).toBeLessThan(8)
  expect(Math.abs(nail.long - 120)).toBeLessThan(16)
  const { green } = await polished(picture, [nail], nailLooks['red-polish']!)
  const [top, bottom, skin] = [60, 255, 320].map((row) => green[row * picture.width + 160]!)
  expect([top! < 0.4, bottom! < 0.4, skin]).toEqual([true, true, picture.green[320 * picture.width + 160]])
})

test('in a photo without colours polish is grey', async () => {
  const picture = await openPicture(await sharp(Buffer.from(finger)).greyscale().png().toBuffer())
  const { red, green, blue } = await polished(picture, [tip], nailLooks['red-polish']!)
  const at = 80 * picture.width + 150
  expect(green[at]).not.toBeCloseTo(picture.green[at]!, 1)
  expect(Math.max(red[at]!, green[at]!, blue[at]!) - Math.min(red[at]!, green[at]!, blue[at]!)).toBeLessThan(0.01)
})

test('a tapped nail stays as it is, the next tap brings it back, and beside the nails there is none', async () => {
  const hand = await openPicture('public/packages/funnel_stylmo/assets/nails/chrome.webp')
  const nails = await nailsOn(hand)
  expect(nails).toHaveLength(4)
  const tap = { x: nails[0]!.x / hand.width, y: nails[0]!.y / hand.height }
  expect(await nailsWith(hand, [tap])).toEqual(nails.slice(1))
  expect(await nailsWith(hand, [tap, tap])).toEqual([...nails.slice(1), nails[0]])
  await expect(nailsWith(hand, [{ x: 0.02, y: 0.02 }])).rejects.toMatchObject({ errorCode: 'no_nail_there' })
})

test('red nails get any other colour, again and again, and the finger keeps its own', async () => {
  const hand = await openPicture('public/packages/funnel_stylmo/assets/nails/red-polish.webp')
  for (const _ of ['found', 'remembered']) {
    const nails = await nailsOn(hand)
    expect(nails).toHaveLength(4)
    const { red, green, width } = await polished(hand, nails, nailLooks.mint!)
    for (const { x, y, long, angle } of nails) {
      const at = Math.round(y) * width + Math.round(x)
      expect(green[at]! - red[at]!).toBeGreaterThan(0.05)
      const behind = Math.round(y + 2 * long * Math.cos(angle)) * width + Math.round(x - 2 * long * Math.sin(angle))
      expect(green[behind]).toBe(hand.green[behind])
    }
  }
})

test('a pen before a red nail stays black, and the shine on it white', async () => {
  const side = 120
  const inNail = (x: number, y: number) => Math.hypot((x - 60) / 20, (y - 60) / 32) < 1
  const isPen = (x: number, y: number) => Math.abs(x + y - 120) < 7
  const isShine = (x: number, y: number) => Math.hypot(x - 52, y - 44) < 4
  const data = new Uint8ClampedArray(side * side * 4)
  for (let at = 0; at < side * side; at++) {
    const place = [at % side, Math.floor(at / side)] as const
    const nail = isShine(...place) ? [250, 235, 235] : [180, 20, 40]
    data.set([...(isPen(...place) ? [18, 18, 20] : inNail(...place) ? nail : [220, 170, 150]), 255], at * 4)
  }
  const places = Float32Array.from({ length: side * side }, (_, at) =>
    inNail(at % side, Math.floor(at / side)) ? 1 : 0,
  )
  const paint = { left: 0, top: 0, width: side, height: side, scale: 1, places }
  const nail = { ...tip, x: 60, y: 60, long: 32, wide: 20, paint }
  const { red, green } = await polished(fromPixels({ width: side, height: side, data }), [nail], nailLooks.mint!)
  const [pen, shine, polish] = [
    [60, 60],
    [52, 44],
    [70, 75],
  ].map(([x, y]) => y! * side + x!)
  expect(Math.max(red[pen!]!, green[pen!]!)).toBeLessThan(0.15)
  expect(Math.min(red[shine!]!, green[shine!]!)).toBeGreaterThan(0.85)
  expect(green[polish!]! - red[polish!]!).toBeGreaterThan(0.08)
})

test('white polish is no brighter than the paper beside it', async () => {
  const [side, paper] = [120, 150]
  const data = new Uint8ClampedArray(side * side * 4)
  const places = new Float32Array(side * side)
  for (let at = 0; at < places.length; at++) {
    const [x, y] = [at % side, Math.floor(at / side)]
    places[at] = Math.hypot((x - 60) / 20, (y - 50) / 30) < 1 ? 1 : 0
    const isFinger = Math.abs(x - 60) < 26 && y > 30
    data.set([...(places[at] ? [120, 12, 28] : isFinger ? [120, 85, 72] : [paper, paper, paper]), 255], at * 4)
  }
  const nail = {
    ...tip,
    x: 60,
    y: 50,
    long: 30,
    wide: 20,
    paint: { ...{ left: 0, top: 0, scale: 1 }, width: side, height: side, places },
  }
  const { green } = await polished(fromPixels({ width: side, height: side, data }), [nail], {
    colour: [0.93, 0.915, 0.885],
  })
  const white = green[66 * side + 52]!
  expect(white).toBeGreaterThan((0.75 * paper) / 255)
  expect(white).toBeLessThan((1.03 * paper) / 255)
})

test('of red nails all is found, shine and all, but no red shade between the fingers and no berry on a plate; without polish none', async () => {
  const [width, height] = [400, 300]
  const tips = [60, 130, 200, 270, 340]
  const drawn = (polish: readonly number[]) => {
    const data = new Uint8ClampedArray(width * height * 4)
    for (let at = 0; at < width * height; at++) {
      const [x, y] = [at % width, Math.floor(at / width)]
      const tip = tips.find((one) => Math.hypot((x - one) / 9, (y - 80) / 14) < 1)
      const isShine = tip && x - tip > 4 && Math.abs(y - 80) < 4
      const shade = Math.max(0, 1 - Math.hypot((x - 165) / 14, (y - 150) / 30)) ** 0.5
      const skin = [220 - 150 * shade, 170 - 155 * shade, 150 - 140 * shade]
      if (x < 100 && y > 200) {
        const isBerry = Math.hypot((x - 50) / 9, (y - 250) / 12) < 1
        const isCake = Math.max(Math.abs(x - 50), Math.abs(y - 250)) < 18
        data.set([...(isBerry ? polish : isCake ? skin : [240, 240, 240]), 255], at * 4)
        continue
      }
      data.set([...(tip ? (isShine ? [250, 225, 225] : polish) : skin), 255], at * 4)
    }
    return { width, height, data }
  }
  const joints = Array.from({ length: 21 }, (_, index) => {
    const finger = Math.max(0, Math.ceil(index / 4) - 1)
    return index ? { x: tips[finger]!, y: 160 - ((index - 1) % 4) * 27, z: 0 } : { x: 200, y: 290, z: 0 }
  })
  const hand = { joints, score: 1, isRight: true, size: 140 }
  const nailsOf = (polish: readonly number[]) =>
    redNails(
      drawn(polish),
      [hand],
      () => true,
      async (oval) =>
        Math.abs(oval.y - 80) < 5 ? { ...oval, edge: new Float32Array(rays).fill(1), worth: 0.86 } : null,
    )
  const nails = (await nailsOf([180, 20, 40]))!
  expect(nails.map(({ x }) => Math.round(x / 10)).sort((a, b) => a - b)).toEqual(tips.map((x) => x / 10))
  for (const nail of nails) expect(Math.abs(nail.long - 14) + Math.abs(nail.wide - 9)).toBeLessThan(3)
  expect(await nailsOf([235, 190, 180])).toBeNull()
})

test('a thumb alone counts if its own hand shows no doubtful nails, whatever another hand shows', () => {
  const handAt = (left: number): Hand => ({
    joints: Array.from({ length: 21 }, (_, index) => ({
      x: left + 40 * Math.ceil(index / 4),
      y: 300 - 30 * (index && ((index - 1) % 4) + 1),
      z: 0,
    })),
    score: 1,
    isRight: true,
    size: 150,
  })
  const hands = [handAt(0), handAt(500)]
  const nailAt = (left: number, finger: number, worth: number): Nail => ({
    ...{ ...tip, x: left + 40 * finger, y: 185, long: 12, wide: 9 },
    worth,
  })
  const [clear, doubtful] = [nailAt(0, 1, 0.97), nailAt(500, 1, 0.88)]
  expect(believable([clear, doubtful], hands, [])).toEqual([clear])
  expect(believable([clear, nailAt(0, 4, 0.88), doubtful], [hands[0]!], [])).toEqual([])
})

test('beside nails in dark polish a bright spot is none, while one nail in the shade belongs to the others', () => {
  const nails = [60, 160, 260].map((x) => ({ ...tip, x, y: 60, long: 20, wide: 14 }))
  const keptOf = (lights: readonly number[]) => {
    const data = new Uint8ClampedArray(320 * 160 * 4).fill(170)
    for (const [index, { x, y }] of nails.entries())
      for (let row = y - 20; row < y + 20; row++)
        data.fill(lights[index]!, (row * 320 + x - 14) * 4, (row * 320 + x + 14) * 4)
    return inOnePolish({ width: 320, height: 160, data }, nails).map(({ x }) => x)
  }
  expect(keptOf([60, 70, 200])).toEqual([60, 160])
  expect(keptOf([180, 70, 200])).toEqual([60, 160, 260])
})
