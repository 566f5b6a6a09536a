import { type Changes, changed, type Person } from '@server/generator/characters/person'
import { mix, smoothStep } from '@/platform/numbers'
import { cast, type Name } from '../../cast'
import { ground } from '../../grounds'
import { childOfCast } from '../../photograph'
import { faded, type Plate, stacked } from '../../plate'
import { pictured } from '../../scene'
import { near } from './kit'

/** The portrait of their child fills a tall picture; beside a title it hangs in a frame. */
async function portrait(
  who: readonly [Name, Name],
  size: { width: number; height: number },
  middle: number,
  wall: Plate,
): Promise<Plate> {
  if (size.height > size.width) return childOfCast(who, size)
  const [height, edge] = [Math.round(size.height * 0.9), 6]
  const child = await childOfCast(who, { width: Math.round(height * 0.86), height })
  const [left, top] = [Math.round(middle - child.width / 2), Math.round((size.height - height) / 2)]
  const frame = `<rect x="${left - edge}" y="${top - edge}" width="${child.width + edge * 2}" height="${height + edge * 2}" rx="${edge}" fill="#fff"/>`
  return stacked(wall, [frame, { input: child.data, raw: { width: child.width, height, channels: 3 }, left, top }])
}

/** Two parents come together, and their child appears. */
export async function family([one, other]: readonly [Name, Name], size: { width: number; height: number }) {
  const { width, height } = size
  const colours = ['#ffd3dc', '#e0607e'] as const
  const lying = width > height
  const middle = lying ? width * 0.68 : width / 2
  const round = Math.round((lying ? height * 0.62 : width * 0.5) / 2) * 2
  const face = async (person: Person, tones: readonly [string, string]) =>
    pictured(changed(person, { turn: { yaw: 0, pitch: 1, roll: 0 } }), {
      width: round,
      height: round,
      colours: tones,
      form: 'plain',
      camera: near(1.15, 2),
    })
  const png = async (plate: Plate) =>
    `data:image/png;base64,${(
      await (await import('sharp'))
        .default(plate.data, { raw: { width: plate.width, height: plate.height, channels: 3 } })
        .png()
        .toBuffer()
    ).toString('base64')}`
  const parents = await Promise.all([
    face(cast[one], ['#ffe6b8', '#f0a24a']).then(png),
    face(cast[other], ['#c9e4ff', '#5a8fd8']).then(png),
  ])
  const plain = await ground(colours, width, height, 'plain')
  const young = await portrait([one, other], size, lying ? middle : width / 2, plain)
  return async (share: number): Promise<Plate> => {
    const meet = smoothStep(share, 0.08, 0.4) - smoothStep(share, 0.94, 1)
    const born = smoothStep(share, 0.42, 0.54) * (1 - smoothStep(share, 0.9, 0.99))
    const r = round / 2
    const places = lying
      ? [
          [mix(width * 0.46, middle - r * 0.42, meet), height / 2],
          [mix(width * 0.9, middle + r * 0.42, meet), height / 2],
        ]
      : [
          [mix(width * 0.34, width / 2, meet), mix(height * 0.26, height * 0.42, meet)],
          [mix(width * 0.66, width / 2, meet), mix(height * 0.72, height * 0.58, meet)],
        ]
    const circles = places
      .map(
        ([x, y], index) =>
          `<clipPath id="c${index}"><circle cx="${x}" cy="${y}" r="${r}"/></clipPath><circle cx="${x}" cy="${y}" r="${r + 6}" fill="#fff"/><image href="${parents[index]}" x="${x! - r}" y="${y! - r}" width="${round}" height="${round}" clip-path="url(#c${index})"/>`,
      )
      .join('')
    const beat = 1 + 0.12 * Math.sin(share * 25)
    const heart = `<path transform="translate(${middle} ${height / 2}) scale(${beat * (1 - meet * 0.4) * 1.5})" d="M0 16C-26 0-18-18-8-17C-3-17 0-12 0-10C0-12 3-17 8-17C18-18 26 0 0 16z" fill="#fff" stroke="#e0607e" stroke-width="3"/>`
    return faded(await stacked(plain, [circles, heart]), young, born)
  }
}

/** Two people whose faces change places; hair, clothes and light stay. */
export async function swapped(one: Person, other: Person, size: { width: number; height: number }) {
  const lying = size.width > size.height
  const half = lying ? { width: 194, height: size.height } : { width: size.width, height: size.height / 2 }
  const start = lying ? size.width - half.width * 2 : 0
  const face = ({ shape, skin, eyes, brows, freckles, makeup, beard, stubble }: Person): Changes => ({
    shape,
    skin,
    eyes,
    brows,
    freckles,
    makeup,
    beard,
    stubble,
  })
  const tones = [
    ['#ffdca8', '#ee8a4a'],
    ['#c4d8ff', '#5f7fe0'],
  ] as const
  const picture = (person: Person, index: number) =>
    pictured(changed(person, { turn: { yaw: lying ? 6 - index * 12 : 0, pitch: 1, roll: 0 } }), {
      ...half,
      colours: tones[index]!,
      form: 'disc',
      camera: near(lying ? 1.05 : 1.25, 3),
    })
  const joined = async (first: Plate, second: Plate) =>
    stacked(
      await ground(tones[0], size.width, size.height, 'plain'),
      [first, second].map((plate, index) => ({
        input: plate.data,
        raw: { width: half.width, height: half.height, channels: 3 as const },
        left: lying ? start + index * half.width : 0,
        top: lying ? 0 : index * half.height,
      })),
    )
  const before = await joined(await picture(one, 0), await picture(other, 1))
  const after = await joined(await picture(changed(one, face(other)), 0), await picture(changed(other, face(one)), 1))
  return (share: number) => {
    const way = smoothStep(share, 0.3, 0.46) - smoothStep(share, 0.86, 1)
    const spin = smoothStep(share, 0.24, 0.52) * 180 + smoothStep(share, 0.8, 1) * 180
    const [x, y] = [lying ? start + half.width : size.width / 2, size.height / 2]
    const arrows = `<circle cx="${x}" cy="${y}" r="33" fill="#fff"/><g transform="translate(${x} ${y}) rotate(${spin + (lying ? 0 : 90)})" fill="none" stroke="#e8792b" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"><path d="M-15 -7H13l-7 -7M15 7H-13l7 7"/></g>`
    return stacked(faded(before, after, way), [arrows])
  }
}
