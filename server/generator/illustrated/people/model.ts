// People in a drawing: their place is marked with what they are, and the painter puts the formed ones there.
import { armsOn, type Body, bodyOn, neckOf } from '@server/generator/illustrated/people/body'
import { castOf } from '@server/generator/illustrated/people/cast'
import { emptyClay, trimmed, turnedFrame } from '@server/generator/illustrated/people/clay'
import type { Face } from '@server/generator/illustrated/people/face'
import { headOn } from '@server/generator/illustrated/people/head'
import { type Pet, petOn, roomOf } from '@server/generator/illustrated/people/pets'
import sharp from 'sharp'

export interface Figure extends Body {
  /** Others have a drawn head. */
  face?: Face
  /** To the side and up, from -1 to 1. */
  turn?: number
  nod?: number
  /** Arms or hands are drawn once more over what they hold. */
  shown?: 'arm' | 'hand' | 'head'
  only?: 'left' | 'right'
}

export const headAbove = (child = false): number => (child ? 14 : 13)
export const headSize = (child = false): number => (child ? 16.5 : 15)

export const modelOf = (figure: Figure | Pet): string => `<image href='figure:${JSON.stringify(figure)}'/>`
const marks = /<image href='figure:(\{.*?\})'\/>/g

function formed(figure: Figure | Pet, detail: number) {
  if ('pet' in figure) {
    const clay = emptyClay(roomOf[figure.pose], detail)
    petOn(clay, figure)
    return trimmed(clay)
  }
  const { face, turn = 0, nod = 0, shown, pose, child } = figure
  const neck = neckOf(pose)
  const clay = emptyClay([-52, neck + 52, 52, shown === 'head' ? neck - 24 : pose === 'stand' ? -4 : -42], detail)
  if (shown === 'arm' || shown === 'hand') armsOn(clay, figure, shown, figure.only)
  else if (!shown) bodyOn(clay, figure)
  if (face && (!shown || shown === 'head')) {
    const lean = ((face.seed % 7) - 3) * 0.02
    headOn(clay, turnedFrame([0, neck + headAbove(child), 2], headSize(child), turn * 0.5, nod * 0.3, lean), face)
  }
  return trimmed(clay)
}

/** The same drawing three times: as it looks, with the ways in which its people face, and with them in black. */
export interface Modelled {
  colours: string
  facing: string
  black: string
}

export async function modelled(svg: string, detail: number): Promise<Modelled | undefined> {
  const found = new Map<string, Promise<Modelled>>()
  for (const [mark, figure] of svg.matchAll(marks))
    if (!found.has(mark)) found.set(mark, imagesOf(JSON.parse(figure!) as Figure | Pet, detail))
  if (!found.size) return undefined
  const images = new Map(await Promise.all([...found].map(async ([mark, made]) => [mark, await made] as const)))
  const shown = (which: keyof Modelled) => svg.replace(marks, (mark) => images.get(mark)![which])
  return { colours: shown('colours'), facing: shown('facing'), black: shown('black') }
}

async function imagesOf(figure: Figure | Pet, fineness: number): Promise<Modelled> {
  const clay = formed(figure, fineness)
  const { left, top, detail } = clay
  const { width, height, colour, facing } = castOf(clay)
  const black = facing.map((value, at) => (at % 4 === 3 ? value : 0))
  const [x, y] = [left.toFixed(2), (-top).toFixed(2)]
  const image = async (pixels: Uint8ClampedArray) => {
    const raw = { width, height, channels: 4 } as const
    const png = await sharp(Buffer.from(pixels.buffer), { raw }).png({ compressionLevel: 1 }).toBuffer()
    return `<image x="${x}" y="${y}" width="${width / detail}" height="${height / detail}" href="data:image/png;base64,${png.toString('base64')}"/>`
  }
  const [colours, ways, none] = await Promise.all([colour, facing, black].map(image))
  return { colours: colours!, facing: ways!, black: none! }
}
