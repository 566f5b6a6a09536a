import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { over } from '@server/generator/pixels/blend'
import { css, mixed } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { drawn } from '@server/generator/pixels/svg'
import { blurred } from '@server/generator/pixels/values'

export type Frame = 'round' | 'square' | 'aviator' | 'cat' | 'heart' | 'sport'

export interface Glasses {
  frame: Frame
  colour: Colour
  /** Dark or coloured lenses; none are clear. */
  lens: Colour | null
}

interface Lens {
  x: number
  y: number
  wide: number
  tall: number
}

/** Glasses on the nose: each lens follows its own eye, so a turned head wears them turned. */
export async function withGlasses(study: Study, face: FaceStudy, glasses: Glasses): Promise<Picture> {
  const { picture } = study
  const { width, height } = picture
  const lean = Math.atan2(face.right.y, face.right.x)
  const [cos, sin] = [Math.cos(-lean), Math.sin(-lean)]
  const middle = face.at(6)
  /** Into the upright drawing around the bridge of the nose. */
  const upright = ({ x, y }: { x: number; y: number }) => ({
    x: (x - middle.x) * cos - (y - middle.y) * sin,
    y: (x - middle.x) * sin + (y - middle.y) * cos,
  })
  const lensOf = (indices: readonly number[]): Lens => {
    const points = pointsAt(face.landmarks, indices).map(upright)
    const [left, right] = [Math.min(...points.map((point) => point.x)), Math.max(...points.map((point) => point.x))]
    const centre = points.reduce((sum, point) => sum + point.y, 0) / points.length
    return {
      x: (left + right) / 2,
      y: centre + face.size * 0.026,
      wide: ((right - left) / 2) * (glasses.lens ? 1.95 : 1.75),
      tall: face.size * (glasses.lens ? 0.165 : 0.15),
    }
  }
  const [one, other] = [lensOf(leftEye), lensOf(rightEye)]
  const line = face.size * (glasses.frame === 'aviator' || glasses.frame === 'round' ? 0.014 : 0.026)
  const [leftEar, rightEar] = [upright(face.at(127)), upright(face.at(356))]
  const shapes = [outline(one, glasses.frame, -1), outline(other, glasses.frame, 1)]
  const frame = css(glasses.colour)
  const shine = css(mixed(glasses.colour, [1, 1, 1], 0.55))
  const lens = glasses.lens
  const glass = lens
    ? `<linearGradient id="g" x1="0" y1="0" x2="0.25" y2="1"><stop offset="0" stop-color="${css(lens)}" stop-opacity="0.95"/><stop offset="1" stop-color="${css(mixed(lens, [1, 1, 1], 0.28))}" stop-opacity="0.86"/></linearGradient>`
    : '<linearGradient id="g" x1="0" y1="0" x2="0.3" y2="1"><stop offset="0" stop-color="#fff" stop-opacity="0.13"/><stop offset="1" stop-color="#cfe4ff" stop-opacity="0.04"/></linearGradient>'
  const glint = ({ x, y, wide, tall }: Lens) =>
    `<path d="M${x - wide * 0.62} ${y + tall * 0.1}L${x - wide * 0.1} ${y - tall * 0.78}L${x + wide * 0.16} ${y - tall * 0.78}L${x - wide * 0.46} ${y + tall * 0.36}Z" fill="#fff" fill-opacity="${lens ? 0.2 : 0.16}"/>`
  const bridge = `M${one.x + one.wide * 0.92} ${one.y - one.tall * 0.32}Q${(one.x + other.x) / 2} ${one.y - one.tall * 0.78} ${other.x - other.wide * 0.92} ${other.y - other.tall * 0.32}`
  const arms = `M${one.x - one.wide * 0.97} ${one.y - one.tall * 0.36}L${leftEar.x} ${leftEar.y + face.size * 0.05}M${other.x + other.wide * 0.97} ${other.y - other.tall * 0.36}L${rightEar.x} ${rightEar.y + face.size * 0.05}`
  const paths = shapes.map((path) => `<path d="${path}"/>`).join('')
  const art = `<defs>${glass}</defs><g transform="translate(${middle.x} ${middle.y}) rotate(${(lean * 180) / Math.PI})">
    <g fill="url(#g)">${paths}</g>${glint(one)}${glint(other)}
    <path d="${arms}" fill="none" stroke="${frame}" stroke-width="${line * 1.15}" stroke-linecap="round"/>
    <g fill="none" stroke="${frame}" stroke-width="${line}" stroke-linejoin="round">${paths}<path d="${bridge}" stroke-linecap="round"/></g>
    <g fill="none" stroke="${shine}" stroke-width="${line * 0.22}" stroke-opacity="0.65" transform="translate(${-line * 0.18} ${-line * 0.24})">${paths}<path d="${bridge}"/></g></g>`
  const worn = await drawn(width, height, `0 0 ${width} ${height}`, art)
  // Hair falls over the arms, and the frame throws a soft shadow on the cheeks.
  const hair = partsOf(study, face).hair
  const alpha = worn.alpha!.map((value, at) => value * (1 - hair[at]! * 0.92))
  const down = Math.round(face.size * 0.022) * width
  const shade = blurred(alpha, width, height, face.size * 0.014)
  const shadowed = mapPlanes(picture, (plane) =>
    plane.map((value, at) => value * (1 - 0.3 * (shade[Math.max(0, at - down)] ?? 0))),
  )
  return over(shadowed, { ...worn, alpha })
}

/** Half of the wearer's lens; `side` says where its outer edge is. */
function outline({ x, y, wide, tall }: Lens, frame: Frame, side: number): string {
  const at = (u: number, v: number) => `${x + side * u * wide} ${y + v * tall}`
  switch (frame) {
    case 'round': {
      const radius = (wide + tall) / 2
      return `M${x - radius} ${y}A${radius} ${radius} 0 1 1 ${x + radius} ${y}A${radius} ${radius} 0 1 1 ${x - radius} ${y}Z`
    }
    case 'square':
      return `M${at(-0.82, -0.8)}L${at(0.86, -0.86)}Q${at(1.06, -0.84)} ${at(1.04, -0.6)}L${at(0.94, 0.62)}Q${at(0.9, 0.86)} ${at(0.66, 0.86)}L${at(-0.62, 0.86)}Q${at(-0.88, 0.86)} ${at(-0.94, 0.58)}L${at(-1, -0.58)}Q${at(-1.02, -0.8)} ${at(-0.82, -0.8)}Z`
    case 'aviator':
      return `M${at(-0.9, -0.72)}C${at(-0.4, -0.95)} ${at(0.7, -0.95)} ${at(1.04, -0.7)}C${at(1.16, -0.1)} ${at(0.86, 1.12)} ${at(0.1, 1.18)}C${at(-0.62, 1.2)} ${at(-1.02, 0.2)} ${at(-0.9, -0.72)}Z`
    case 'cat':
      return `M${at(-0.92, -0.45)}C${at(-0.4, -0.72)} ${at(0.5, -0.82)} ${at(1.28, -1.12)}C${at(1.2, -0.1)} ${at(0.98, 0.84)} ${at(0.1, 0.88)}C${at(-0.7, 0.9)} ${at(-1.04, 0.3)} ${at(-0.92, -0.45)}Z`
    case 'heart':
      return `M${at(0, -0.55)}C${at(0.3, -1.2)} ${at(1.25, -1.05)} ${at(1.12, -0.2)}C${at(1.02, 0.42)} ${at(0.4, 0.8)} ${at(0, 1.22)}C${at(-0.4, 0.8)} ${at(-1.02, 0.42)} ${at(-1.12, -0.2)}C${at(-1.25, -1.05)} ${at(-0.3, -1.2)} ${at(0, -0.55)}Z`
    case 'sport':
      return `M${at(-0.98, -0.5)}C${at(-0.2, -0.85)} ${at(0.9, -0.86)} ${at(1.35, -0.62)}C${at(1.28, 0.1)} ${at(0.84, 0.66)} ${at(0.1, 0.72)}C${at(-0.56, 0.76)} ${at(-0.92, 0.3)} ${at(-0.98, -0.5)}Z`
  }
}
