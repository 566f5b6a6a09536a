/*
 * Models a clothed body out of clays, functions of x, y and z that are below 0 inside a form, and
 * hands each to `add` with a box and a surface. `figureBody` first settles cut, build and hem,
 * since later parts are measured from them; then come the garment, the chest, the neckwear, an
 * outer layer if the cut has one, the hands and the legs. `garmentOf` shapes and `tailored`
 * colours both layers of clothes. Height y falls from the neck to the hem, and z is above 0 in
 * front.
 */
import { lightOf } from '@server/generator/characters/growth'
import { hash } from '@server/generator/characters/hash'
import { solid } from '@server/generator/characters/surfaces'
import { buildOf } from '@server/generator/figures/body/build'
import { cutOf, darken, paint, seam, stitched, workbench, wovenIn } from '@server/generator/figures/body/cloth'
import { type FigurePose, handClay } from '@server/generator/figures/body/hand'
import { legsOf } from '@server/generator/figures/body/legs'
import { around, band, neckwear, tieOn } from '@server/generator/figures/body/neckwear'
import type { Dress } from '@server/generator/figures/dress'
import { type Clay, common, egg, joined, pressed, rod } from '@server/generator/render/clay'
import { blend, hex, type Light, scaled } from '@server/generator/render/colour'
import type { Mesh, Spot, Surface } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Goes with what is worn above: dark trousers below light clothes, jeans or cotton below dark ones. */
function trousersFor(main: Light, seed: number): Light {
  // A main colour of 0.1 in all channels gives 0.1, the middle list, and seed 4 takes its second
  // colour. The seed must be a whole number from 0 up, or the list yields undefined.
  const brightness = main[0] * 0.3 + main[1] * 0.6 + main[2] * 0.1
  return hex(
    brightness > 0.2
      ? ['#2c3a57', '#34373f', '#3f5878'][seed % 3]!
      : brightness > 0.03
        ? ['#41597c', '#c2ab87', '#4a4e58'][seed % 3]!
        : ['#56779e', '#6f8fb3', '#b9a27f'][seed % 3]!,
  )
}

interface Wearer extends Dress {
  skin: Light
  /** 0 is slender, 1 broad. */
  strong: number
  /**
   * Picks the trousers' colour and shifts the folds of the cloth.
   */
  seed: number
}

/** The body below a head, in the clothes that the person wears. */
export function figureBody(person: Wearer, pose: FigurePose): Mesh[] {
  const { outfit, worn, seed, strong } = person
  const [main, second] = person.clothes.map(hex) as [Light, Light]
  const cut = cutOf(person)
  // From `strong` 0.5 up a skirt in the cut is ignored; hem, folds and legs all follow this flag.
  const skirt = cut.skirt === true && strong < 0.5
  const over = cut.over && { kind: cut.over, colour: main }
  // Under an outer layer the main colour belongs to that layer, so the garment beneath needs
  // another one.
  const inner = over ? (worn?.under ? hex(worn.under) : second) : main
  const flesh = solid(person.skin, 0.1, 16)
  const build = buildOf(strong, pose)
  const { neckWide, hips, trunk, ends, armShare, acrossArm, sleevesTo, front } = build
  const hem = skirt ? -16.4 : -11.9
  const { meshes, add } = workbench()
  /** The cloth hangs from the chest in soft folds. */
  const hanging = (x: number, y: number, z: number) => {
    // The angle around the body, 0 in front. It jumps by a full turn at the back, so the folds
    // need a whole number of waves, 9 or 11, to meet there.
    const turn = Math.atan2(x, z)
    // Grows downwards, from 0 at the first height to 1 at the hem.
    const low = smoothStep(y, skirt ? -9 : -6.5, hem)
    return (
      (skirt ? 0.3 : 0.09) * low * Math.sin(turn * (skirt ? 11 : 9) + hash(seed) * 6 + y * 0.12) +
      0.07 *
        Math.sin(y * 2.6 + Math.abs(x) * 1.5) *
        smoothStep(Math.abs(x), 1.6, 3.4) *
        smoothStep(Math.abs(y + 7.6), 2.4, 0.6)
    )
  }
  // How far down the neck is open: a vee with a neckline of 0.7 gives 0.5 * 4.5 = 2.25.
  const deep = {
    ...{ crew: 0, collar: over ? 1.6 : 1, roll: 0, hood: 0.3 },
    vee: clamp(((worn?.neckline ?? 0.7) - 0.2) * 4.5, 1.3, 3),
    scoop: clamp(((worn?.neckline ?? 0.6) - 0.1) * 4, 1.2, 2.6),
  }[cut.neck]
  /** Below 0 where the chest is free. */
  const opening = (x: number, y: number, z: number): number => {
    // Crew, roll and hood stay below 0.4 and open nothing.
    if (deep < 0.4) return 1
    const isStraight = cut.neck === 'vee' || cut.neck === 'collar'
    const low = 0.2 - deep
    // Straight necks widen upwards from a point at `low`: with a depth of 2.25 that is -2.05, and
    // at y = 0 the edge lies at x = 1.19. Others follow an ellipse.
    const away = isStraight
      ? Math.abs(x) * 0.86 - (y - low) * 0.5
      : (Math.hypot(x / 2.5, (y - 0.4) / (deep + 0.2)) - 1) * Math.min(2.5, deep)
    // Behind z = 0 this is above 0, which keeps the back closed.
    return Math.max(away, -z)
  }
  const isStrapless = cut.sleeves === 0
  const garmentOf = (more: number, reach: number, low: number, free: Clay): Clay => {
    const [body, sleeves] = [trunk(more), reach > 0 ? sleevesTo(reach, more) : null]
    return (x, y, z) => {
      let form = body(x, y, z) + hanging(x, y, z)
      form = common(form, low - y, 0.3)
      form = common(form, cut.neck === 'crew' ? y + 0.2 + 0.25 * z : y - 0.75, 0.3)
      if (sleeves) form = joined(form, sleeves(x, y, z), 0.7)
      // Two straps hold it.
      else form = common(form, joined(y + 1.9, Math.abs(Math.abs(x) - 2.1) - 0.45, 0.6), 0.2)
      // Turned round, the opening is cut away; it comes last so that it also goes through sleeves
      // and straps.
      return common(form, -free(x, y, z), 0.16)
    }
  }
  const woven = worn?.pattern && wovenIn(worn.pattern)
  const isKnit = outfit === 'sweater' || outfit === 'turtleneck' || outfit === 'cardigan'
  // Without folds or extra thickness, these only tell where a sleeve ends and the trunk begins.
  const [plainTrunk, plainSleeves] = [trunk(0), sleevesTo(0.95, 0)]
  const tailored = (
    colour: Light,
    isPatterned: boolean,
    low: number,
    reach: number,
    details: (spot: Spot) => void,
  ): Surface =>
    solid(colour, 0.05, 12, (spot) => {
      const { x, y, z } = spot
      // Below 0 where the sleeve is nearer than the trunk. The middle of the body, up to 2 from
      // the axis, never counts as sleeve.
      const beside = reach > 0 && Math.abs(x) > 2 ? plainSleeves(x, y, z) - plainTrunk(x, y, z) : 1
      const isSleeve = beside < 0
      const share = isSleeve ? armShare(x, y, z) : 0
      if (isPatterned && woven)
        paint(
          spot,
          isSleeve && worn?.pattern?.run !== 'scattered'
            ? woven(acrossArm(x, y), share * 5.6)
            : woven(isSleeve ? x * 0.8 : Math.atan2(x, z + 1.5) * 3, -y / 1.5),
        )
      // What is left of the sleeve, in shares of the arm; below 0 past its end.
      const end = reach - share
      const isCuff = isSleeve ? end < 0.085 && end > -0.1 : y < low + 0.85
      // Seams at the shoulders, the hem and the cuffs.
      if (y > -5) seam(spot, beside, 0.1, 0.3)
      seam(spot, isSleeve ? (end - 0.085) * 9 : y - low - 0.85, 0.08, 0.35)
      if (isCuff && (isKnit || outfit === 'hoodie')) {
        // Whole numbers of ribs, 26 around a sleeve and 60 around the trunk, close without a
        // break.
        const rib = Math.sin((isSleeve ? Math.atan2(z - 1, x) : Math.atan2(x, z)) * (isSleeve ? 26 : 60))
        darken(spot, 0.9 + 0.08 * rib)
      }
      // Details come last, on top of pattern, seams and ribs.
      details(spot)
    })
  // The outer sleeves reach 0.95, so inner ones stop at 0.9 to stay hidden.
  const reach = over ? Math.min(cut.sleeves, 0.9) : cut.sleeves
  const hasButtons = cut.buttons && !over
  add(
    garmentOf(0, reach, hem, opening),
    [
      [-11.5, hem - 0.6, -6.5],
      [11.5, 1.6, 6.5],
    ],
    tailored(inner, !over, hem, reach, (spot) => {
      if (hasButtons && spot.z > 0) seam(spot, spot.x - 0.48, 0.06, 0.4)
    }),
  )
  // Neck and chest.
  add(
    pressed(0.8, rod([0, -1, -0.4], [0, 4.6, -1.2], mix(1.75, 2.2, strong)), trunk(-0.16)),
    [
      [-5, isStrapless ? -6 : -4.5, -4],
      [5, 4, 4],
    ],
    flesh,
  )

  if (hasButtons)
    for (const y of [-1.9, -4, -6.1, -8.2, -10.3])
      add(
        egg([0, y, front(0, y) + 0.05], [0.27, 0.27, 0.16]),
        [
          [-0.5, y - 0.5, front(0, y) - 0.4],
          [0.5, y + 0.5, front(0, y) + 0.5],
        ],
        solid(blend(inner, [0.9, 0.88, 0.84], 0.65), 0.3, 24),
        0.09,
      )
  meshes.push(...(person.tie ? tieOn(person.tie, build) : neckwear(cut.neck, inner, build)))
  if (over) {
    const { kind, colour } = over
    // Hangs half a unit lower than the garment beneath, which would show otherwise.
    const low = hem - 0.5
    const closes = kind === 'lapels' ? -8 : -30
    /** How far open it is at each height. */
    const gap = (y: number) => (kind === 'lapels' ? clamp((y - closes) * 0.24, 0, 1.9) : 1.5)
    // Free in front between both edges. With lapels the gap is 0.96 at y = -4 and closes at -8.
    const free: Clay = (x, y, z) => Math.max((Math.abs(x) - gap(y)) * 0.95, -z)
    const dark = scaled(colour, 0.8)
    add(
      garmentOf(0.34, 0.95, low, free),
      [
        [-11.8, low - 0.6, -7],
        [11.8, 1.6, 7],
      ],
      tailored(colour, true, low, 0.95, (spot) => {
        if (spot.z < 0) return
        if (kind === 'lapels' && spot.y < closes) seam(spot, spot.x, 0.09, 0.6)
        const x = Math.abs(spot.x)
        // Flaps of the pockets.
        if (Math.abs(x - 2.5) < 1 && kind !== 'plain') seam(spot, spot.y + 8.8, 0.07, 0.45)
        if (kind !== 'collar') return
        // Denim is sewn with thread that one sees: along its edges, over the chest, and around both pockets.
        stitched(spot, x - gap(spot.y) - 0.42, spot.y)
        stitched(spot, spot.y - low - 1, x)
        stitched(spot, spot.y + 3.4, x)
        // Below 0 inside a pocket: it is 0.72 wide to each side of its middle, and its half height
        // grows from 0.85 at the sides to 0.99 in the middle.
        const pocket = Math.max(
          Math.abs(x - 2.85) - 0.72,
          Math.abs(spot.y + 4.7) - 0.85 - 0.2 * (0.72 - Math.abs(x - 2.85)),
        )
        stitched(spot, pocket, x + spot.y)
      }),
    )
    // Thicker than the outer layer's 0.34, so that lapels lie on top of it.
    const raised = trunk(0.56)
    if (kind === 'lapels')
      add(
        (x, y, z) => {
          const away = Math.abs(x) - gap(y)
          // Lapels widen from 0 where they close to 1.5 at y = -3.4; the sudden 0.82 above -2.6
          // cuts the notch.
          const broad = 1.5 * smoothStep(y, closes, -3.4) * (y > -2.6 ? 0.82 : 1)
          return common(
            common(raised(x, y, z), Math.max(away - broad, -away, y - 0.6, closes - y) * 0.9, 0.14),
            -z,
            0.1,
          )
        },
        [
          [-4.6, closes - 0.4, 0],
          [4.6, 1, 5],
        ],
        solid(blend(colour, [1, 1, 1], 0.05), 0.05, 12, (spot) =>
          seam(spot, spot.y + 2.6 - Math.abs(spot.x) * 0.25, 0.09, 0.5),
        ),
        0.15,
      )
    if (kind !== 'plain')
      add(
        band(0.75, (turn) => -0.9 - 0.7 * smoothStep(turn, 1.3, 0.5), 1.15, 0.22, neckWide + 0.75, 0.75),
        around,
        solid(dark, 0.05, 12),
        0.16,
      )
  }

  for (const arm of ends) {
    const { shoulder, elbow, wrist } = arm
    const bareArm = pressed(0.4, rod(shoulder, elbow, 1.05, 0.95), rod(elbow, wrist, 0.95, 0.8))
    const isBare = cut.sleeves < 0.9 && !over
    const hand = handClay(arm, arm.at > 0)
    // The box must hold all that is drawn: a covered arm shows just its hand, a bare one needs
    // shoulder and elbow too.
    const all = [wrist, ...(isBare ? [shoulder, elbow] : [])]
    const edge = (pick: (...values: number[]) => number, more: number): Vec =>
      [0, 1, 2].map((axis) => pick(...all.map((place) => place[axis]!)) + more) as unknown as Vec
    add(isBare ? pressed(0.3, bareArm, hand) : hand, [edge(Math.min, -3.7), edge(Math.max, 3.7)], flesh, 0.13)
  }
  // A suit is of one cloth, and goes with leather.
  const { below } = person
  // Guesses from the outfit, used where `below` does not tell the colours.
  const [trousers, shoes] = outfit === 'suit' ? [main, hex('#2a1c17')] : [trousersFor(main, seed), second]
  meshes.push(
    ...legsOf({
      ...{ hips, skirt, flesh },
      trousers: below ? lightOf(below.trousers) : trousers,
      shoes: below?.shoes ? lightOf(below.shoes) : shoes,
      isShort: below?.isShort ?? false,
    }),
  )
  return meshes
}
