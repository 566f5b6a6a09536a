import type { Role } from '@server/generator/characters/costumes'
import { place } from '@server/generator/faces/landmarks'
import { turnOf } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import type { Sitter } from '@server/generator/portraits/sitter'
import type { Stand } from '@server/generator/portraits/standing'
import type { Worn } from '@server/generator/portraits/worn'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Who plays what: of a king and a queen the man is the king, wherever he is named. */
export function castOf(roles: readonly Role[], isMan: readonly boolean[]): Role[] {
  const isCourt = roles.includes('king') && roles.includes('queen') && isMan[0] !== isMan[1]
  return isMan.map((man, index) => (isCourt ? (man ? 'king' : 'queen') : (roles[index] ?? roles[0]!)))
}

const hats: Partial<Record<Role, Worn>> = {
  king: 'crown',
  queen: 'tiara',
  wizard: 'wizard',
  pirate: 'pirate',
  cowboy: 'cowboy',
  viking: 'viking',
  chef: 'chef',
}
export const hatOf = ({ part }: Sitter): Worn | undefined => part && hats[part.role]

/** New bodies fill the frame, and two of them leave both faces free. */
export function standsInRole([first, second]: readonly Sitter[], tall: number, roomAbove: boolean): Stand[] {
  if (second)
    return [
      { face: 0.28, x: 0.29, y: roomAbove ? 0.52 : 0.47, beside: 'right' },
      { face: 0.27, x: 0.71, y: roomAbove ? 0.46 : 0.41, beside: 'left' },
    ]
  const { cut, face } = first!
  const hat = roomAbove && hatOf(first!)
  const isHigh = hat === 'wizard' || hat === 'chef'
  const y = isHigh ? 0.55 : roomAbove ? 0.48 : 0.42
  // Where the photo ends within the hair, the frame does so as well.
  const share = clamp(cut.top ? (face.size / face.centre.y) * y * tall : 0, isHigh ? 0.35 : 0.39, 0.5)
  // Of a turned head much lies behind the face.
  const turn = clamp(turnOf(face), -0.5, 0.5)
  return [{ face: share * (1 - 0.4 * Math.abs(turn)), x: 0.5 + 0.16 * turn, y }]
}

/** Whether the photo shows enough of a head to wear a costume: hair may end with the frame, a forehead may not. */
export const hasWholeFace = ({ cut, face }: Sitter): boolean => !cut.top || face.at(place.top).y > face.size * 0.08

/** How much closer a frame may come so that long hair ends with it. */
const closest = 1.15

/**
 * Somebody with a new body: no edge of the photo matters but where it ends within long hair. What would take the whole
 * frame to hide gets tips instead.
 */
export function withoutBody(sitter: Sitter, tall: number): Sitter {
  const { hair, face, cut, picture } = sitter
  const { width, height } = picture
  const ends = (length: number, place: (step: number) => number) => {
    let count = 0
    for (let step = 0; step < length; step++) if (hair[place(step)]! > 0.5) count++
    return count > face.size * 0.05
  }
  const [{ face: share, y }] = standsInRole([sitter], tall, false) as [Stand]
  const below = ((0.92 - y) * tall * face.size) / share
  const isLow = ends(width, (x) => (height - 3) * width + x)
  const bottom = isLow && below < (height - face.centre.y) * closest
  return {
    ...sitter,
    picture: isLow && !bottom ? { ...picture, alpha: tipped(sitter) } : picture,
    cut: {
      left: ends(height, (y) => y * width + 2),
      right: ends(height, (y) => y * width + width - 3),
      top: cut.top,
      bottom,
    },
  }
}

/** Hair that ends in locks with thin tips, each of its own length, and single hairs among them. */
function tipped({ face: { size }, hair, picture: { width, height, alpha } }: Sitter): Values {
  const noise = noiseFrom(9)
  /** How high above the end of the photo locks of a width end at a place. */
  const endOf = (x: number, wide: number, long: number) => {
    const [lock, aside] = [Math.floor(x / wide), (x / wide) % 1]
    return long * (noise(lock * 7.3, wide * 90) + 1.1 * Math.abs(aside * 2 - 1) ** 1.6)
  }
  return alpha!.map((value, at) => {
    const [x, up] = [(at % width) / size, (height - 1 - Math.floor(at / width)) / size]
    if (up > 0.6 || value < 0.003) return value
    const bent = x + 0.09 * noise(x * 4, up * 4) + 0.02 * noise(x * 14, up * 9)
    const end = 0.01 + endOf(bent, 0.16, 0.13) + endOf(bent + 0.1 * up, 0.045, 0.05) + endOf(bent, 0.011, 0.08)
    return value * mix(1, smoothStep(up, end, end + 0.07), smoothStep(hair[at]!, 0.3, 0.7))
  })
}
