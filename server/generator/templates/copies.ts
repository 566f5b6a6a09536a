import { hex } from '@server/generator/pixels/colour'
import { emptyPicture, type Picture } from '@server/generator/pixels/picture'
import { dim, dotAt, each, lightOf, pasted, towards, turned } from '@server/generator/templates/drawing'
import { arriving, feetOf, inFront, isCut, ownFrame, type Template } from '@server/generator/templates/template'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** So much later each row of the crew moves. */
const crewPause = 0.07

/** Four more of them step out and dance along. */
export const crew: Template = {
  needs: { room: true },
  reach: { back: 2 * crewPause },
  draw(shot, seconds) {
    const result = ownFrame(shot, seconds)
    const [from, box] = [feetOf(shot, seconds), shot.where(seconds)]
    const cut = isCut(shot, seconds)
    const step = Math.max(box.width * 0.78, shot.width * 0.1)
    for (const row of [2, 1])
      for (const side of [-1, 1]) {
        const comes = arriving((seconds - 0.15 * row) / 0.5)
        if (comes <= 0) continue
        const scale = row === 1 ? 0.86 : 0.74
        const to = { x: from.x + side * step * row * 0.92 * comes, y: from.y - (cut ? 0 : box.height * 0.045 * row) }
        if (!cut) groundShade(result, to.x, to.y - 5 * shot.unit, box.width * scale * 0.46, box.height * 0.035)
        pasted(result, shot.cutOut(seconds - row * crewPause), {
          from,
          to,
          scale,
          dye: (ink) => dim(ink, 1 - 0.1 * row),
        })
      }
    return inFront(result, shot, seconds)
  },
}

function groundShade(to: Picture, x: number, y: number, wide: number, high: number): void {
  for (let row = Math.max(0, Math.ceil(y - high)); row < Math.min(to.height, y + high); row++)
    for (let column = Math.max(0, Math.ceil(x - wide)); column < Math.min(to.width, x + wide); column++) {
      const dark = 1 - 0.42 * smoothStep(Math.hypot((column - x) / wide, (row - y) / high), 1, 0.2)
      const at = row * to.width + column
      to.red[at]! *= dark
      to.green[at]! *= dark
      to.blue[at]! *= dark
    }
}

const fanTones = ['#ffd23f', '#ff7a3d', '#f23d6d', '#8a3ffc', '#2f6bff'].map(hex)
const fanPause = 0.07

/** Flat copies in all colours fan out behind them. */
export const fan: Template = {
  needs: { room: true },
  reach: { back: fanTones.length * fanPause },
  draw(shot, seconds) {
    const place = each(ownFrame(shot, seconds), (ink) => {
      const light = lightOf(ink)
      towards(ink, [0.07 + light * 0.13, 0.06 + light * 0.12, 0.13 + light * 0.2], 1)
    })
    const swing = arriving(seconds / 0.6) * (0.75 + 0.25 * Math.sin(seconds * Math.PI * 2))
    const from = feetOf(shot, seconds)
    for (let step = fanTones.length; step >= 1; step--)
      for (const side of [-1, 1])
        pasted(place, shot.cutOut(seconds - step * fanPause), {
          from,
          to: { x: from.x + side * step * 34 * shot.unit * swing, y: from.y },
          scale: 1,
          strength: 0.96,
          dye: (ink) => {
            const light = 0.82 + lightOf(ink) * 0.4
            towards(ink, fanTones[step - 1]!, 1)
            dim(ink, light)
          },
        })
    return inFront(place, shot, seconds)
  },
}

/** The moments of the poses, and where each one is stuck beside the people. */
const poses = [-1, 1, -2, 2].map((slot, index) => ({ slot, taken: 0.25 + index * 0.45 }))

/** A flash, and each pose stays as a paper sticker. */
export const stickers: Template = {
  needs: { room: true, seconds: 1.2 },
  reach: { held: poses.map(({ taken }) => taken) },
  draw(shot, seconds) {
    const [box, u] = [shot.where(seconds), shot.unit]
    const place = each(ownFrame(shot, seconds), (ink) => {
      const light = lightOf(ink) * 0.85
      towards(ink, [light + 0.1, light + 0.1, light + 0.11], 0.55)
    })
    const gap = Math.max(box.width * 0.8, shot.width * 0.13) * 0.92
    let flash = 0
    for (const { slot, taken } of poses) {
      const since = seconds - taken
      if (since < 0) continue
      flash = Math.max(flash, Math.exp(-since * 16))
      const lands = arriving(since / 0.28)
      const feet = feetOf(shot, taken)
      pasted(place, shot.cutOut(taken), {
        from: feet,
        to: { x: mix(feet.x, box.x + box.width / 2 + slot * gap, lands), y: feet.y },
        scale: mix(1.08, 0.84 - Math.abs(slot) * 0.05, lands),
        angle: slot * 0.035 * lands,
        border: { width: 7 * u },
        shadow: 14 * u,
      })
    }
    return each(inFront(place, shot, seconds), (ink) => towards(ink, [1, 1, 1], flash * 0.55))
  },
}

/** A giant twin in two colours of print stands behind them. */
export const giant: Template = {
  needs: { alone: true, height: 0.5 },
  reach: { back: 0.12 },
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const box = shot.where(seconds)
    const place = each(ownFrame(shot, seconds), (ink) => {
      const light = lightOf(ink)
      towards(ink, [light * 0.42 + 0.08, light * 0.3 + 0.05, light * 0.55 + 0.2], 0.85)
    })
    const from = { x: box.x + box.width / 2, y: box.y }
    // On one side for the whole film, also when they cross its middle.
    const usual = shot.where(shot.length / 2)
    const side = usual.x + usual.width / 2 > width / 2 ? -1 : 1
    pasted(place, shot.cutOut(seconds - 0.12), {
      from,
      to: { x: clamp(from.x + side * width * 0.24, width * 0.2, width * 0.8), y: height * 0.05 },
      // Of somebody who fills the picture only a forehead would be seen.
      scale: clamp(Math.min((height * 2.5) / box.height, width / box.width), 1.3, 3.4),
      mirrored: true,
      strength: 0.9 * arriving(seconds / 0.6),
      dye: (ink, x, y) => {
        const light = smoothStep(lightOf(ink), 0.04, 0.9)
        towards(ink, [0.24, 0.08, 0.42], 1)
        towards(ink, [1, 0.5, 0.42], smoothStep(dotAt(x, y, 8 * u, 0.72 * Math.sqrt(light)), 0.1, -0.1))
      },
    })
    return inFront(place, shot, seconds)
  },
}

const petals = 8

/** Eight of them turn as a flower. */
export const flower: Template = {
  needs: { room: true },
  reach: { back: 0.13 },
  draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const [x0, y0] = [width / 2, height / 2]
    const [ground, ray, heart] = ['#12355b', '#1b4f7d', '#ffcf56'].map(hex)
    const place = each(emptyPicture(width, height, ground), (ink, _, x, y) => {
      const turn = Math.atan2(y - y0, x - x0) / (2 * Math.PI) - seconds * 0.03
      if (turned(turn * 8) < 0.5) towards(ink, ray!, 1)
      towards(ink, heart!, smoothStep(Math.hypot(x - x0, y - y0) / Math.min(width, height), 0.092, 0.088))
    })
    const box = shot.where(seconds)
    const high = Math.min(height, box.y + box.height) - box.y
    const room = Math.min(width, height) * 0.4
    for (let petal = 0; petal < petals; petal++) {
      const angle = (petal / petals) * 2 * Math.PI + seconds * 0.5
      pasted(place, shot.cutOut(seconds - (petal % 2) * 0.13), {
        from: { x: box.x + box.width / 2, y: box.y + high },
        to: { x: x0 + Math.sin(angle) * 55 * u, y: y0 - Math.cos(angle) * 55 * u },
        scale: Math.min(room / high, (room * 0.95) / box.width),
        angle,
        mirrored: petal % 2 > 0,
        border: { width: 2.5 * u },
      })
    }
    return place
  },
}
