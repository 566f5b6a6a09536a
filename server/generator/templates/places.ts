import { type Look, looked } from '@server/generator/looks/looks'
import { blended } from '@server/generator/pixels/blend'
import { hex } from '@server/generator/pixels/colour'
import { copyOf, emptyPicture, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { layered } from '@server/generator/pixels/random'
import { blurred, curveOf, luminanceOf, onCurve } from '@server/generator/pixels/values'
import { dim, each, pasted, towards } from '@server/generator/templates/drawing'
import type { Shot } from '@server/generator/templates/shot'
import { feetOf, inFront, letters, noise, shapesOn, type Template } from '@server/generator/templates/template'
import { clamp, smoothStep } from '@/platform/numbers'

/** The filmed place gives way to the drawn one, first next to the people and then further out. */
function spreading(shot: Shot, seconds: number): Picture {
  const [place, u] = [shot.place!, shot.unit]
  const front = (seconds - 0.3) * 1150 * u
  if (front > Math.hypot(shot.width, shot.height)) return copyOf(place)
  const filmed = shot.outline(seconds).map((away, at) => {
    const ragged = noise((at % shot.width) / (45 * u), Math.floor(at / shot.width) / (45 * u)) * 70 * u
    return smoothStep(away + ragged, front - 5 * u, front)
  })
  return blended(place, shot.frame(seconds), filmed)
}

/** In a drawing the brighter half of a place is at least so bright. */
const leastBright = 0.42

/** Drawn as dark as it was filmed, a room in the evening would be a black sheet. */
function litUp(filmed: Picture): Picture {
  const sorted = luminanceOf(filmed)
    .filter((_, at) => at % 97 === 0)
    .sort()
  const bright = clamp(sorted[Math.floor(sorted.length * 0.7)]!, 0.02, 0.98)
  if (bright >= leastBright) return filmed
  const curve = curveOf((value) => value ** Math.max(0.4, Math.log(leastBright) / Math.log(bright)))
  return mapPlanes(filmed, (plane) => plane.map((value) => onCurve(curve, value)))
}

const drawnAs = (look: Look) => (filmed: Picture) => looked(litUp(filmed), look, 3)

/** The street turns into a comic, and they stay real. */
export const comic: Template = {
  place: drawnAs('comic'),
  draw(shot, seconds) {
    const [outline, person, u] = [shot.outline(seconds), shot.person(seconds), shot.unit]
    return each(inFront(spreading(shot, seconds), shot, seconds), (ink, at) => {
      const away = outline[at]!
      if (away > 14 * u) return
      const free = 1 - person[at]!
      towards(ink, [1, 1, 1], smoothStep(away, 8 * u, 6.6 * u) * free)
      towards(ink, [0.05, 0.05, 0.07], smoothStep(Math.abs(away - 8.6 * u), 1.9 * u, 0.9 * u) * free)
    })
  },
}

/** The same as a painting on white paper. */
export const watercolour: Template = {
  place: drawnAs('watercolour'),
  draw: (shot, seconds) => inFront(spreading(shot, seconds), shot, seconds),
}

/** They walk in an old video game. */
export const pixels: Template = {
  place: drawnAs('pixel'),
  async draw(shot, seconds) {
    const { width, height, unit: u } = shot
    const side = Math.max(2, Math.round(Math.max(width, height) / 150))
    const score = `SCORE ${String(Math.floor(seconds * 6) * 50).padStart(5, '0')}`
    // In the corner that their heads leave free.
    const corner = shot.head(shot.length / 2).x > width / 2 ? 0.2 : 0.8
    const place = { x: width * corner, y: 44 * u, width: width * 0.34, size: 40 * u }
    const text = await shapesOn(shot, `<g>${(await letters('pixel')).block(score, place)}</g>`)
    const outline = shot.outline(seconds)
    const inBlock = (value: number, most: number) => Math.min(most - 1, Math.floor(value / side) * side + (side >> 1))
    const drawn = each(spreading(shot, seconds), (ink, at, x, y) => {
      const away = outline[inBlock(y, height) * width + inBlock(x, width)]!
      if (away < side * 0.8) towards(ink, [1, 1, 1], 1)
      else if (away < side * 1.8) towards(ink, [0.08, 0.07, 0.15], 1)
      towards(ink, [1, 1, 1], text[at]!)
    })
    return inFront(drawn, shot, seconds)
  },
}

const sheetTones = ['#1f3a4d', '#2f6f73', '#e07a4f', '#f2b866', '#f6e6c9'].map(hex)

/** Layers of cut paper, each a tone of the place, with a shade on the one below. */
function inSheets(filmed: Picture): Picture {
  const { width, height } = filmed
  const u = Math.min(width, height) / 720
  const light = luminanceOf(mapPlanes(filmed, (plane) => blurred(plane, width, height, 9 * u)))
  const sorted = light.filter((_, at) => at % 97 === 0).sort()
  const sheet = emptyPicture(width, height, sheetTones[0])
  for (let layer = 1; layer < sheetTones.length; layer++) {
    const edge = sorted[Math.floor((sorted.length * layer) / sheetTones.length)]!
    const shape = light.map((value) => smoothStep(value, edge - 0.006, edge + 0.006))
    const shade = blurred(shape, width, height, 6 * u)
    each(sheet, (ink, at, x, y) => {
      const from = Math.max(0, y - Math.round(6 * u)) * width + Math.max(0, x - Math.round(3 * u))
      dim(ink, 1 - 0.42 * shade[from]! * (1 - shape[at]!))
      towards(ink, sheetTones[layer]!, shape[at]!)
    })
  }
  return each(sheet, (ink, _, x, y) => {
    const grain = (layered(noise, x / (2.4 * u), y / (2.4 * u), 3) - 0.5) * 0.1
    for (let part = 0; part < 3; part++) ink[part]! += grain
  })
}

/** Paper is laid anew so often. */
const paperRate = 8

/** Paper figures move before layers of cut paper. */
export const paper: Template = {
  reach: { back: 1 / paperRate },
  place: inSheets,
  draw(shot, seconds) {
    const step = Math.floor(seconds * paperRate)
    const now = step / paperRate
    const [result, feet, u] = [copyOf(shot.place!), feetOf(shot, now), shot.unit]
    pasted(result, shot.cutOut(now), {
      from: feet,
      to: feet,
      scale: 1,
      angle: (noise(step * 3.7, 1) - 0.5) * 0.035,
      border: { width: 7 * u, colour: [0.98, 0.97, 0.94] },
      shadow: 15 * u,
    })
    return result
  },
}

const crayon: Values = curveOf((value) => value ** 0.8)

/** All is drawn with a pencil, eight pictures a second; only they have colour. */
export const sketchbook: Template = {
  reach: { back: 1 / paperRate },
  draw(shot, seconds) {
    const step = Math.floor(seconds * paperRate)
    const [now, u] = [step / paperRate, shot.unit]
    const [outline, frame] = [shot.outline(now), shot.frame(now)]
    const colours = mapPlanes(frame, (plane) => blurred(plane, shot.width, shot.height, 5 * u))
    return each(looked(frame, 'sketch', 11 + (step % 3)), (ink, at, x, y) => {
      const ragged = (noise(x / (40 * u) + (step % 3) * 9, y / (40 * u)) - 0.5) * 60 * u
      const away = outline[at]!
      towards(ink, [0.965, 0.95, 0.915], smoothStep(away + ragged, 50 * u, 170 * u) * 0.94)
      // A loose wash of colour, not quite inside of the lines.
      const wash = smoothStep(away + ragged * 0.12, 5 * u, -3 * u) * 0.85
      if (!wash) return
      // Lines alone would lose the look on a face.
      const real = smoothStep(away, 2 * u, -4 * u) * 0.42
      towards(ink, [frame.red[at]! * 1.12, frame.green[at]! * 1.1, frame.blue[at]! * 1.06], real)
      const own = [colours.red[at]!, colours.green[at]!, colours.blue[at]!]
      const most = Math.max(own[0]!, own[1]!, own[2]!, 0.05)
      // The tint of what is nearly black is only noise.
      const shown = wash * smoothStep(most, 0.1, 0.36)
      for (let part = 0; part < 3; part++) ink[part]! *= 1 + (onCurve(crayon, own[part]! / most) - 1) * shown
    })
  },
}
