import { nailLooks } from '@server/generator/nails/looks'
import { polished } from '@server/generator/nails/polish'
import type { Nail } from '@server/generator/nails/shape'
import { openPicture, pngBytes } from '@server/generator/pixels/picture'
import sharp from 'sharp'

const side = 900

/** Four fingers that come in from below: the middle of each nail, half its length and width, and how it leans. */
const fingers = [
  { x: 205, y: 420, long: 84, wide: 50, lean: -0.16 },
  { x: 375, y: 300, long: 92, wide: 55, lean: -0.05 },
  { x: 555, y: 318, long: 90, wide: 54, lean: 0.06 },
  { x: 722, y: 452, long: 76, wide: 45, lean: 0.17 },
] as const

/** Straight at the sides, round at the tip and at the bed. */
function nailEdge(): Float32Array {
  return Float32Array.from({ length: 64 }, (_, ray) => {
    const turn = (ray / 64) * 2 * Math.PI
    const [across, along] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))]
    return 1 / (across ** 2.7 + along ** 2.7) ** (1 / 2.7)
  })
}

const hand = (): string => {
  const parts = fingers.map(({ x, y, long, wide, lean }) => {
    const [half, top] = [wide * 1.42, -long * 0.82]
    const finger = `M${-half} 900V${top + half}Q${-half} ${top} 0 ${top}T${half} ${top + half}V900Z`
    const fold = (down: number, deep: number) =>
      `<path d="M${-half * 0.62} ${down}Q0 ${down + 12} ${half * 0.62} ${down}" stroke="#8f5238" stroke-opacity="${deep}" stroke-width="5" fill="none" stroke-linecap="round" filter="url(#soft)"/>`
    const rim = `<ellipse cy="${long * 0.1}" rx="${wide * 1.12}" ry="${long * 1.04}" fill="#9c5a41" fill-opacity=".32" filter="url(#soft)"/>`
    return `<g transform="translate(${x} ${y}) rotate(${(lean * 180) / Math.PI})">
      <path d="${finger}" fill="#5d3626" fill-opacity=".35" transform="translate(10 12)" filter="url(#wide)"/>
      <path d="${finger}" fill="url(#skin)"/>${fold(long * 2.5, 0.4)}${fold(long * 2.72, 0.25)}${rim}
      <rect x="${-wide}" y="${-long}" width="${wide * 2}" height="${long * 2}" rx="${wide * 0.9}" fill="url(#nail)"/></g>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"><defs>
    <linearGradient id="ground" x2=".4" y2="1"><stop stop-color="#f3e9e2"/><stop offset="1" stop-color="#d5c0b4"/></linearGradient>
    <linearGradient id="skin"><stop stop-color="#d79c7c"/><stop offset=".34" stop-color="#e8b798"/><stop offset=".7" stop-color="#d39674"/><stop offset="1" stop-color="#a96a4c"/></linearGradient>
    <linearGradient id="nail"><stop stop-color="#e9b9a6"/><stop offset=".4" stop-color="#f1c8b8"/><stop offset="1" stop-color="#d39c88"/></linearGradient>
    <filter id="soft"><feGaussianBlur stdDeviation="5"/></filter><filter id="wide"><feGaussianBlur stdDeviation="16"/></filter></defs>
    <rect width="${side}" height="${side}" fill="url(#ground)"/>${parts.join('')}</svg>`
}

/** A drawn hand that wears the polish of an entry. */
export async function drawNails(id: string, path: string, size: number): Promise<void> {
  const picture = await openPicture(await sharp(Buffer.from(hand())).png().toBuffer())
  const nails = fingers.map(({ lean, ...place }): Nail => ({ ...place, angle: lean, edge: nailEdge(), worth: 1 }))
  const worn = await pngBytes(await polished(picture, nails, nailLooks[id]!))
  await sharp(worn).resize(size, size).webp({ quality: 80, effort: 6 }).toFile(path)
}
