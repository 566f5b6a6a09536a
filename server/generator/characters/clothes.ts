import { type Build, band, type Cloth, clothBody, drawingHeight, roll } from '@server/generator/characters/body'
import { blend, css, type Light, scaled } from '@server/generator/render/colour'
import type { Mesh, Spot, Surface } from '@server/generator/render/mesh'

export const cloth = (
  colour: Light,
  more: { gloss?: number; tight?: number; bumps?: (spot: Spot) => void } = {},
): Surface => ({
  paint(spot) {
    ;[spot.red, spot.green, spot.blue] = colour
    spot.gloss = more.gloss ?? 0
    spot.tight = more.tight ?? 20
    spot.soft = 0.15
    more.bumps?.(spot)
  },
})

const ribs = (spot: Spot) => {
  spot.nx += Math.sin(spot.u * 420) * 0.22
}

/** A garment with a round neck that reaches down to `down` in front and leaves `wide` free at the sides. */
function round(down: number, wide: number): string {
  const low = drawingHeight(down)
  const up = drawingHeight(0.2)
  return `M-10 400V-40H${240 - wide}V${up}C${240 - wide} ${low * 0.7} ${240 - wide * 0.6} ${low} 240 ${low}S${240 + wide} ${low * 0.7} ${240 + wide} ${up}V-40H490V400z`
}
const neckline = (down: number, wide: number) =>
  round(down, wide)
    .replace(/^.*?C/, `M${240 - wide} ${drawingHeight(0.2)}C`)
    .replace(/V-40H490V400z$/, '')
const vee = (depth: number, wide: number) => `M-10 400V-40H${240 - wide}L240 ${depth}L${240 + wide} -40H490V400z`

/** A turned-down collar with points, open at the throat. */
function turnedDown(build: Build, surface: Surface, open = 0.3, points = 0.13, off = 1.25): Mesh[] {
  const ahead = (turn: number) => Math.max(0, Math.cos(turn)) ** 3
  const fold = (turn: number): [number, number] => [0.2 + 0.1 * ahead(turn), 0.75]
  return [
    band(build, surface, fold, (turn) => [0.38 + points * ahead(turn), off], open, 0.45),
    band(build, surface, fold, () => [0.4, 0.5], open * 0.6, 0),
  ]
}

/** A hood that lies on the back. */
export const hood = (build: Build, colour: Light): Mesh =>
  roll(
    build,
    cloth(scaled(colour, 0.95)),
    (front) => 3.3 - front * 2.5,
    (front) => 0.34 + front * 0.12,
    0.35,
  )

export type Outfit =
  | 'tee'
  | 'stripes'
  | 'turtleneck'
  | 'sweater'
  | 'shirt'
  | 'blazer'
  | 'hoodie'
  | 'blouse'
  | 'straps'
  | 'denim'
  | 'suit'
  | 'dungarees'
  | 'polka'
  | 'cardigan'

/** Clothes in a main and a second colour. */
export async function dressed(
  outfit: Outfit,
  colour: Light,
  second: Light,
  build: Build,
  seed: number,
): Promise<Mesh[]> {
  const [main, other, dark, light] = [
    css(colour),
    css(second),
    css(scaled(colour, 0.55)),
    css(blend(colour, [1, 1, 1], 0.2)),
  ]
  const body = (details: Cloth) => clothBody(details, build, seed)
  const seam = (path: string, color = dark, size = 1.2) =>
    `<path d="${path}" fill="none" stroke="${color}" stroke-width="${size}" stroke-linecap="round"/>`
  const crew = (surface: Surface, down = 0.47) =>
    band(
      build,
      surface,
      (turn) => [0.3 + (down - 0.36) * Math.max(0, Math.cos(turn)), 0.45],
      (turn) => [0.37 + (down - 0.34) * Math.max(0, Math.cos(turn)), 1],
      0,
      0.35,
    )
  switch (outfit) {
    case 'tee':
      return [
        await body({ folds: 0.8, drawing: `<path d="${round(0.47, 82)}" fill="${main}"/>` }),
        crew(cloth(scaled(colour, 0.9))),
      ]
    case 'stripes':
      return [
        await body({
          folds: 0.7,
          drawing: `<defs><pattern id="p" y="8" width="40" height="36" patternUnits="userSpaceOnUse"><rect width="40" height="36" fill="${main}"/><rect width="40" height="14" fill="${other}"/></pattern></defs><path d="${round(0.47, 82)}" fill="url(#p)"/>`,
        }),
        crew(cloth(second)),
      ]
    case 'polka':
      return [
        await body({
          folds: 0.8,
          drawing: `<defs><pattern id="p" width="44" height="44" patternUnits="userSpaceOnUse"><rect width="44" height="44" fill="${main}"/><g fill="${other}"><circle cx="11" cy="11" r="6"/><circle cx="33" cy="33" r="6"/></g></pattern></defs><path d="${round(0.52, 74)}" fill="url(#p)"/>${seam(neckline(0.52, 74), other, 5)}`,
        }),
      ]
    case 'turtleneck':
      return [
        await body({ folds: 0.6, knit: true, loose: 0.7, drawing: `<path d="M-10 400V-40H490V400z" fill="${main}"/>` }),
        band(
          build,
          cloth(colour, { bumps: ribs }),
          () => [0.1, 0.65],
          () => [0.36, 0.7],
          0,
          0.2,
        ),
        band(
          build,
          cloth(colour, { bumps: ribs }),
          () => [0.1, 0.7],
          () => [0.25, 1.1],
          0,
          0.7,
        ),
      ]
    case 'sweater':
      return [
        await body({ folds: 0.6, knit: true, loose: 0.8, drawing: `<path d="${round(0.47, 82)}" fill="${main}"/>` }),
        crew(cloth(scaled(colour, 0.92), { bumps: ribs })),
      ]
    case 'cardigan':
      return [
        await body({ folds: 0.5, drawing: `<path d="${round(0.47, 66)}" fill="${other}"/>` }),
        await body({
          folds: 0.6,
          loose: 0.95,
          knit: true,
          drawing: `<path d="${vee(206, 58)}" fill="${main}"/>${seam('M182 -40L240 206V400M298 -40L240 206', dark, 5)}${[240, 290, 340].map((y) => `<circle cx="249" cy="${y}" r="5" fill="${light}" stroke="${dark}"/>`).join('')}`,
        }),
      ]
    case 'shirt':
      return [
        await body({
          folds: 0.55,
          drawing: `<path d="${vee(92, 52)}" fill="${main}"/>${seam('M240 92V400')}${seam('M252 80V400', dark, 0.8)}${[130, 190, 250].map((y) => `<circle cx="246" cy="${y}" r="3.2" fill="${light}" stroke="${dark}" stroke-width=".8"/>`).join('')}`,
        }),
        ...turnedDown(build, cloth(blend(colour, [1, 1, 1], 0.06))),
      ]
    case 'blazer':
    case 'suit': {
      const formal = outfit === 'suit'
      const lapel = css(blend(colour, [1, 1, 1], 0.015))
      const shirt: Light = formal ? [0.86, 0.86, 0.88] : second
      const tie = `<path d="M229 40H251L247 62L260 250L240 280L220 250L233 62z" fill="${other}"/>${seam('M231 62H249', css(scaled(second, 0.6)), 2)}`
      return [
        await body({
          folds: 0.3,
          loose: 0.35,
          drawing: `<path d="${vee(formal ? 30 : 84, 50)}" fill="${css(shirt)}"/>${formal ? tie : seam('M240 84V400', css(scaled(shirt, 0.7)))}`,
        }),
        // Below a jacket it lies flat.
        ...turnedDown(build, cloth(shirt), formal ? 0.1 : 0.24, 0.1, formal ? 0.85 : 1.25),
        await body({
          folds: 0.35,
          loose: 0.95,
          drawing: `<path d="M-10 400V-40H182C188 90 208 190 240 262C272 190 292 90 298 -40H490V400z" fill="${main}"/><path d="M182 -40C180 90 206 196 240 262L196 150L160 128L178 108L158 0V-40z" fill="${lapel}"/><path d="M298 -40C300 90 274 196 240 262L284 150L320 128L302 108L322 0V-40z" fill="${lapel}"/>${seam('M182 -40C180 90 206 196 240 262L196 150L160 128L178 108L158 0M298 -40C300 90 274 196 240 262L284 150L320 128L302 108L322 0', dark, 1)}${seam('M240 262V400')}<circle cx="247" cy="292" r="4.5" fill="${dark}"/>`,
        }),
      ]
    }
    case 'hoodie':
      return [
        await body({
          folds: 0.9,
          loose: 0.9,
          drawing: `<path d="${round(0.48, 80)}" fill="${main}"/>${seam('M210 74C204 130 208 170 203 206', light, 4)}${seam('M270 74C276 120 272 150 277 190', light, 4)}`,
        }),
        crew(cloth(scaled(colour, 0.9)), 0.48),
        hood(build, colour),
      ]
    case 'blouse':
      return [
        await body({
          folds: 1,
          gloss: 0.1,
          drawing: `<path d="${vee(150, 78)}" fill="${main}"/>${seam('M162 -40L240 150L318 -40', light, 5)}`,
        }),
      ]
    case 'straps':
      return [
        await body({
          folds: 0.6,
          gloss: 0.06,
          drawing: `<path d="M-10 400V206C60 190 96 150 124 -40H148C144 90 170 150 240 160S336 90 332 -40H356C384 150 420 190 490 206V400z" fill="${main}"/>`,
        }),
      ]
    case 'denim':
      return [
        await body({ folds: 0.6, loose: 0.35, drawing: `<path d="${round(0.46, 62)}" fill="${other}"/>` }),
        await body({
          folds: 0.45,
          loose: 1,
          drawing: `<path d="M-10 400V-40H174C176 120 190 260 196 400zM490 400V-40H306C304 120 290 260 284 400z" fill="${main}"/>${seam('M186 -40C190 120 202 260 208 400M294 -40C290 120 278 260 272 400M60 150L196 170M420 150L284 170M92 400L110 176M388 400L370 176', '#d9a05a', 1.6)}`,
        }),
        ...turnedDown(build, cloth(scaled(colour, 0.85)), 0.55, 0.16),
      ]
    case 'dungarees':
      return [
        await body({ folds: 0.7, loose: 0.4, drawing: `<path d="${round(0.47, 82)}" fill="${other}"/>` }),
        crew(cloth(scaled(second, 0.9))),
        await body({
          folds: 0.3,
          loose: 1,
          drawing: `<path d="M-10 400V340C90 330 150 300 160 180V44H196V170H284V44H320V180C330 300 390 330 490 340V400z" fill="${main}"/>${seam('M166 182H314M204 230H276V290H204z', '#e8b56a', 1.8)}<circle cx="178" cy="186" r="8" fill="#e8c77a"/><circle cx="302" cy="186" r="8" fill="#e8c77a"/>`,
        }),
      ]
  }
}
