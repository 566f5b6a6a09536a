// Brows and tears that tell how a drawn animal feels.
import type { Mood } from '@server/generator/illustrated/sceneWords'

const stroke = (d: string, colour: string, wide: number) =>
  `<path fill="none" stroke="${colour}" stroke-width="${wide}" stroke-linecap="round" d="${d}"/>`
const drop = (x: number, y: number, size: number) =>
  `<path fill="#5db7ee" d="M${x} ${y}q${size} ${1.4 * size} 0 ${2.2 * size}q${-size} ${-0.8 * size} 0 ${-2.2 * size}Z"/>`

/** How far the inner end of a brow stands above the outer one, in shares of the way between the eyes. */
const slopes: Readonly<Record<Mood, number>> = { sad: 0.16, angry: -0.2, surprised: 0.02, laughing: 0 }

/** `y` is the height of the eyes, `far` the way between them. */
function browsAt(mood: Mood, x: number, y: number, far: number, colour: string): string {
  const up = y - far * (mood === 'surprised' ? 0.42 : 0.28)
  const tilt = (far * slopes[mood]) / 2
  return [-1, 1]
    .map((side) => {
      const [outer, inner] = [x + side * far * 0.68, x + side * far * 0.27]
      return stroke(
        `M${outer} ${up + tilt}Q${(outer + inner) / 2} ${up - far * 0.07} ${inner} ${up - tilt}`,
        colour,
        far * 0.1,
      )
    })
    .join('')
}

/** Animals and robots show it with their eyes alone; of who is seen from the side no sad brows can be told from angry ones. */
export function moodOver([x, y, width]: readonly [number, number, number], mood: Mood, isSideways: boolean): string {
  const far = width * 0.56
  const tear = mood === 'sad' ? drop(x - far * (isSideways ? 0.2 : 0.55), y + far * 0.2, far * 0.24) : ''
  const hasBrows = mood !== 'laughing' && !(isSideways && mood !== 'angry')
  return (hasBrows ? browsAt(mood, x, y + far * 0.04, far, '#3a2a2a') : '') + tear
}
