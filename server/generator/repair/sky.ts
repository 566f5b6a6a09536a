import type { Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import { emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, guided, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import { paintSky } from '@server/generator/scenes/sky'

/** The even, bright part that hangs together with the upper edge; `null` when the picture shows no sky. */
export function skyOf({ picture, person, light }: Study): Values | null {
  const { width, height } = picture
  const step = Math.max(1, Math.ceil(Math.max(width, height) / 360))
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = (plane: Values) => reducedValues(plane, width, height, w, h)
  const [red, green, blue, body, shade] = [picture.red, picture.green, picture.blue, person, light].map(small) as [
    Values,
    Values,
    Values,
    Values,
    Values,
  ]
  const even = blurred(shade, w, h, 1.4)
  const uneven = blurred(
    combine(shade, even, (one, other) => Math.abs(one - other)),
    w,
    h,
    1.2,
  )
  const found = new Uint8Array(w * h)
  const open: number[] = []
  for (let x = 0; x < w; x++) if (isSky(x)) open.push(x)
  function isSky(at: number): boolean {
    const grey = Math.max(red[at]!, green[at]!) - blue[at]!
    return (
      body[at]! < 0.25 &&
      shade[at]! > 0.3 &&
      uneven[at]! < (shade[at]! > 0.55 ? 0.05 : 0.022) &&
      (grey < 0.045 || (shade[at]! > 0.6 && at < w * h * 0.55))
    )
  }
  while (open.length) {
    const at = open.pop()!
    if (found[at] || !isSky(at)) continue
    found[at] = 1
    const x = at % w
    for (const next of [x > 0 ? at - 1 : -1, x < w - 1 ? at + 1 : -1, at - w, at + w]) {
      if (next < 0 || next >= found.length || found[next]) continue
      // Slow changes belong to the same sky, steps do not.
      if (
        Math.abs(red[next]! - red[at]!) + Math.abs(green[next]! - green[at]!) + Math.abs(blue[next]! - blue[at]!) <
        (shade[at]! > 0.55 ? 0.13 : 0.075)
      )
        open.push(next)
    }
  }
  const count = found.reduce((sum, value) => sum + value, 0)
  if (count < found.length * 0.05) return null
  // Clouds are steps inside the sky: whatever does not hang together with the ground belongs to it.
  const ground = new Uint8Array(w * h)
  for (let x = 0; x < w; x++) open.push((h - 1) * w + x)
  while (open.length) {
    const at = open.pop()!
    if (ground[at] || found[at]) continue
    ground[at] = 1
    const x = at % w
    for (const next of [x > 0 ? at - 1 : -1, x < w - 1 ? at + 1 : -1, at - w, at + w]) {
      if (next >= 0 && next < found.length && !ground[next] && !found[next]) open.push(next)
    }
  }
  const whole = Float32Array.from(ground, (value, at) => (1 - value) * (1 - body[at]!))
  const mask = stretchedValues(whole, w, h, width, height)
  const settled = guided(mask, light, width, height, step * 3, 0.06)
  return settled.map((value, at) => smooth(0.3, 0.8, value) * (1 - person[at]!))
}

/** Another sky, and a land that lies in its light. Without any sky to be seen, it opens behind the people. */
export function withSky(study: Study, daylight: Daylight, seed: number): { picture: Picture; found: boolean } {
  const { picture, person } = study
  const { width, height } = picture
  const found = skyOf(study)
  const mask = found ?? person.map((value) => 1 - value)
  let horizon = 0
  for (let y = 0; y < height; y++) {
    let row = 0
    for (let x = 0; x < width; x += 4) row += mask[y * width + x]!
    if (row > width / 4 / 5) horizon = y
  }
  const sky = emptyPicture(width, height)
  paintSky(
    sky,
    { width, height, focal: Math.max(width, height) * 0.8, horizon: Math.max(height * 0.35, horizon * 1.03) },
    daylight,
    seed,
  )
  const dark =
    { day: 0, dawn: -0.12, sunset: -0.2, dusk: -0.75, night: -1.15 }[daylight.time] -
    (daylight.weather === 'storm' ? 0.5 : 0)
  const land = graded(picture, {
    exposure: dark,
    saturation: daylight.weather === 'clear' ? 1 : 0.82,
    tint: 0.3,
    shadows: daylight.ambient.map(
      (value, _index, all) => 0.5 + (value - (all[0]! + all[1]! + all[2]!) / 3) * 0.5,
    ) as unknown as [number, number, number],
    lights: daylight.sun.map(
      (value, _index, all) => 0.5 + (value - (all[0]! + all[1]! + all[2]!) / 3) * 0.55,
    ) as unknown as [number, number, number],
  })
  return { picture: blended(land, sky, mask), found: found !== null }
}
