/*
 * Paints soft brush touches straight into the planes of the picture it is given. A clear picture
 * starts black and wholly transparent, each dab is composited over what lies there, and a strand
 * is a row of round dabs along an arch. Later touches cover earlier ones, so the order of calls
 * shows.
 */
import { type Colour, emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { smoothStep } from '@/platform/numbers'

export function clearPicture(width: number, height: number): Picture {
  return { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
}

/** One touch of a brush: a turned ellipse with a slightly soft edge, on a picture with transparency. */
export function dab(
  picture: Picture,
  x: number,
  y: number,
  long: number,
  wide: number,
  angle: number,
  colour: Colour,
  strength = 1,
): void {
  const { width, height, red, green, blue } = picture
  const alpha = picture.alpha!
  const reach = Math.max(long, wide) + 1
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // About 0.8 pixels of softness at either side of the outline: a short radius of 8 gives 0.1. The
  // cap of 0.9 keeps a full core in tiny dabs.
  const soft = Math.min(0.9, 0.8 / Math.max(0.6, Math.min(long, wide)))
  const [left, right] = [Math.max(0, Math.floor(x - reach)), Math.min(width - 1, Math.ceil(x + reach))]
  for (let row = Math.max(0, Math.floor(y - reach)); row <= Math.min(height - 1, Math.ceil(y + reach)); row++) {
    for (let column = left; column <= right; column++) {
      const [dx, dy] = [column - x, row - y]
      const away = Math.hypot((dx * cos + dy * sin) / long, (dy * cos - dx * sin) / wide)
      if (away > 1 + soft) continue
      const cover = smoothStep(away, 1 + soft, 1 - soft) * strength
      const at = row * width + column
      const total = alpha[at]! + (1 - alpha[at]!) * cover
      if (total <= 0) continue
      // On an empty pixel the share is 1, so its black never mixes in; alpha 0.5 under cover 0.5
      // gives 0.5 / 0.75, two thirds.
      const share = cover / total
      red[at]! += (colour[0] - red[at]!) * share
      green[at]! += (colour[1] - green[at]!) * share
      blue[at]! += (colour[2] - blue[at]!) * share
      alpha[at] = total
    }
  }
}

/** A bent line that gets thinner towards its end: hair, grass, twigs, cracks. */
export function strand(
  picture: Picture,
  from: { x: number; y: number },
  to: { x: number; y: number },
  bend: number,
  wide: number,
  colour: Colour,
  strength = 1,
  thin = 0.15,
): void {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  // Where both ends coincide, dividing by 1 instead of 0 leaves a single dab rather than NaN.
  const [acrossX, acrossY] = [-(to.y - from.y) / (length || 1), (to.x - from.x) / (length || 1)]
  let way = 0
  while (way <= length) {
    const share = way / (length || 1)
    const arch = Math.sin(share * Math.PI) * bend
    const size = Math.max(0.35, (wide / 2) * (1 - share * (1 - thin)))
    const x = from.x + (to.x - from.x) * share + acrossX * arch
    const y = from.y + (to.y - from.y) * share + acrossY * arch
    dab(picture, x, y, size, size, 0, colour, strength)
    // Steps shorter than the radius make the dabs overlap into a line; the minimum bounds their
    // number where it is thin.
    way += Math.max(0.5, size * 0.6)
  }
}
