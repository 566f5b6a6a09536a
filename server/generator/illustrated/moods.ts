// Faces that tell how somebody feels: another mouth and other brows on a drawn head.
import type { Mood } from '@server/generator/illustrated/sceneWords'

const eyesIn = /<g fill="#\w+"><ellipse cx="([\d.]+)" cy="([\d.]+)"[^>]*\/><ellipse cx="([\d.]+)" [^>]*\/><\/g>/
const shapes = /<path fill="(#\w+)" d="M([\d.]+) ([\d.]+)[^>]*\/>/g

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

function mouthAt(mood: Mood, x: number, y: number, far: number, colour: string): string {
  if (mood === 'laughing')
    return `<path fill="#7a2f38" d="M${x - far * 0.34} ${y - far * 0.06}h${far * 0.68}q${-far * 0.03} ${far * 0.4} ${-far * 0.34} ${far * 0.4}q${-far * 0.31} 0 ${-far * 0.34} ${-far * 0.4}Z"/><path fill="#fff" d="M${x - far * 0.3} ${y - far * 0.06}h${far * 0.6}l${-far * 0.03} ${far * 0.1}h${-far * 0.54}Z"/>`
  if (mood === 'surprised')
    return `<path fill="#7a2f38" d="M${x} ${y - far * 0.08}q${far * 0.14} 0 ${far * 0.14} ${far * 0.17}q0 ${far * 0.17} ${-far * 0.14} ${far * 0.17}q${-far * 0.14} 0 ${-far * 0.14} ${-far * 0.17}q0 ${-far * 0.17} ${far * 0.14} ${-far * 0.17}Z"/>`
  const [half, low] = [far * 0.25, y + far * 0.13]
  return stroke(`M${x - half} ${low}Q${x} ${y - far * 0.12} ${x + half} ${low}`, colour, far * 0.095)
}

/** The drawing of a head, which always smiles, in another mood. */
export function inMood(head: string, mood: Mood): string {
  const [, left, height, right] = eyesIn.exec(head)?.map(Number) ?? []
  if (left === undefined || height === undefined || right === undefined) return head
  const [x, y, far] = [(left + right) / 2, height, right - left]
  let [colour, low] = ['#3a2a2a', y + far * 0.47]
  const bare = head.replace(shapes, (shape, fill: string, from: string, top: string) => {
    const [aside, down] = [Math.abs(Number(from) - x) / far, (Number(top) - y) / far]
    const isMouth = down > 0.36 && down < 0.62 && aside < 0.34
    if (isMouth) [colour, low] = [fill, Number(top)]
    return isMouth || (down > -0.4 && down < -0.1 && aside < 0.85) ? '' : shape
  })
  const tear = mood === 'sad' ? drop(left - far * 0.1, y + far * 0.2, far * 0.13) : ''
  return bare + browsAt(mood, x, y, far, colour) + mouthAt(mood, x, low, far, colour) + tear
}

/** Animals and robots show it with their eyes alone; of who is seen from the side no sad brows can be told from angry ones. */
export function moodOver([x, y, width]: readonly [number, number, number], mood: Mood, isSideways: boolean): string {
  const far = width * 0.56
  const tear = mood === 'sad' ? drop(x - far * (isSideways ? 0.2 : 0.55), y + far * 0.2, far * 0.24) : ''
  const hasBrows = mood !== 'laughing' && !(isSideways && mood !== 'angry')
  return (hasBrows ? browsAt(mood, x, y + far * 0.04, far, '#3a2a2a') : '') + tear
}
