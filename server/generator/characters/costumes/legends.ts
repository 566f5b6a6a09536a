/*
 * Sews the costumes of the storybook roles. Each entry takes an order and resolves to one flat
 * list of meshes: garments sewn from drawings, then strips, furs and ornaments that placeOn sets
 * by turn and height. Heights count downwards, and turn 0 is the front. The distance called off
 * stacks the layers, so whatever should cover another piece needs a larger one, as the pirate's
 * shirt at 0.5, coat at 1.9 and strap at 2.7 show. The build goes into every placement, so
 * ornaments and cloth follow the same body.
 */
import {
  cabochon,
  leather,
  linen,
  mesh,
  satin,
  shaded,
  velvet,
  type Weave,
  wool,
} from '@server/generator/characters/costumes/fabrics'
import { ermine, furCape, furCollar, pelt } from '@server/generator/characters/costumes/furs'
import {
  brass,
  creases,
  hemmed,
  line,
  placeOn,
  pleats,
  type Relief,
  sewn,
  strip,
  type Tailor,
  whole,
  wound,
} from '@server/generator/characters/costumes/tailoring'
import { hall, pearl, polished, type Surroundings } from '@server/generator/headwear/materials'
import { noiseFrom } from '@server/generator/pixels/random'
import { css, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const noise = noiseFrom(17)
const thread = '#e0ac4c'

/** A stone in a setting. */
const jewel = (place: Vec, size: number, stone: Surface, metal: Surface): Mesh[] => [
  ball(place, [size, size, size * 0.45], metal, 14),
  ball(plus(place, [0, 0, size * 0.28]), [size * 0.72, size * 0.72, size * 0.42], stone, 14),
]

/** A chain whose links lie flat and stand on edge in turn. */
const links = (places: readonly Vec[], metal: Surface): Mesh[] =>
  places.slice(1).map((place, index) => {
    // The list was cut by one, so the same index gives the neighbour before: 25 places make 24
    // links.
    const before = places[index]!
    // Used as half the length of a link. At 0.72 of the step a link is 1.44 steps long and reaches
    // through its neighbours.
    const along = times(minus(place, before), 0.72)
    // Odd links spread sideways and show their opening; even ones spread along z and are seen from
    // the edge.
    const aside = index % 2 ? unit(cross(along, [0, 0, 1])) : ([0, 0, 1] as const)
    const middle = times(plus(place, before), 0.5)
    const ring = Array.from({ length: 17 }, (_, step) => {
      const turn = (step / 16) * 2 * Math.PI
      return plus(middle, plus(times(along, Math.cos(turn)), times(aside, 0.46 * Math.sin(turn))))
    })
    return tube(ring, () => 0.17, metal, 8, true)
  })

/**
 * The motif is repeated at four half steps around the tile, so parts cut off at one border go on
 * at the opposite one. This only defines the pattern; the same drawing has to fill a shape with
 * url(#d) to show it.
 */
const damask = (colour: string) =>
  `<defs><pattern id="d" width="56" height="76" patternUnits="userSpaceOnUse"><g fill="${colour}"><path id="m" d="M28 4c7 8 10 15 4 22 8-4 14-1 15 6-6-3-11-1-13 4 4 2 5 7 2 11-1-4-4-6-8-6s-7 2-8 6c-3-4-2-9 2-11-2-5-7-7-13-4 1-7 7-10 15-6-6-7-3-14 4-22zM26 48h4l3 14-5 8-5-8z"/><use href="#m" x="-28" y="38"/><use href="#m" x="28" y="38"/><use href="#m" x="-28" y="-38"/><use href="#m" x="28" y="-38"/></g></pattern></defs>`

/** Hammered and scratched by use. */
const steelOf = (colour: Light, around: Surroundings): Surface => {
  const bright = polished(colour, around, 0.05)
  return {
    paint(spot) {
      // Part of z goes into x, so the scratches also vary where a plate turns away and x hardly
      // changes.
      const [x, y] = [spot.x + spot.z * 0.6, spot.y]
      const scratch = noise(x * 2.2 + y * 9, y * 2 - x * 0.7) - 0.5
      spot.nx += scratch * 0.1 + (noise(x * 0.9, y * 0.9) - 0.5) * 0.16
      spot.ny += scratch * 0.1 + (noise(x * 0.9 + 30, y * 0.9) - 0.5) * 0.16
      // Has to run after the normals are disturbed, because the reflections depend on them; the
      // uneven tone is multiplied in afterwards.
      bright.paint(spot)
      shaded(spot, 0.82 + scratch * 0.3 + (noise(x * 0.5 + 60, y * 0.5) - 0.5) * 0.35)
    },
  }
}

/** Iron rings, row by row. */
const mail: Weave = (spot, x, y) => {
  const row = Math.floor(y * 3.4)
  // Odd rows shift by half a ring. The remainders are wrapped to stay within 0 to 1, and a
  // negative odd row, which shifts by -0.5, lands on the same pattern.
  const [across, down] = [(((x * 3 + (row % 2) * 0.5) % 1) + 1) % 1, (((y * 3.4) % 1) + 1) % 1]
  const ring = Math.hypot(across - 0.5, down - 0.5) * 2
  spot.nx += (across - 0.5) * 1.6
  spot.ny -= (down - 0.5) * 1.6
  spot.gloss = 0.5
  spot.tight = 12
  // Brightest at 0.7 of the way from the middle of a cell to its side, with 1.26; the middle falls
  // to about 0.16 and reads as a hole.
  shaded(spot, 0.16 + 1.1 * Math.exp(-(((ring - 0.7) / 0.26) ** 2)))
}

/** A rounded plate over a shoulder, open below, with its rim. */
function shoulderPlate([x, y, z]: Vec, size: number, steel: Surface, rim: Surface): Mesh[] {
  // Tilt 0 is the top of the dome, and the height is pressed to 0.78 of the radius.
  const at = (turn: number, tilt: number): Vec => [
    x + Math.sin(tilt) * Math.sin(turn) * size,
    y + Math.cos(tilt) * size * 0.78,
    z + Math.sin(tilt) * Math.cos(turn) * size,
  ]
  // A little more than a quarter turn, 1.57, so the plate passes its widest place and its rim
  // draws in slightly.
  const low = 1.78
  const edge = Array.from({ length: 81 }, (_, index) => at((index / 80) * 2 * Math.PI, low))
  return [sheet(60, 30, (u, v) => at(u * 2 * Math.PI, v * low), steel, true), tube(edge, () => 0.22, rim, 10)]
}

/** The chest of somebody who lifts cars. */
const strong: Relief = (across, down) => {
  // Mirrors the relief, so one side describes both.
  const x = Math.abs(across)
  // The fourth powers give a broad plate with a clear border instead of a soft hill. It is
  // highest, 1.7, at 7 across and 19.5 down; reliefs count in tenths of the drawing's units, so
  // that is 195 in the drawing.
  const chest = 1.7 * Math.exp(-(((x - 7) / 5.2) ** 4) - ((down - 19.5) / 5.6) ** 4)
  // A shallow groove between the two halves of the chest, fading in from 12 to 17 down.
  const middle = -0.3 * Math.exp(-((x / 1.6) ** 2)) * smoothStep(down, 12, 17)
  // The absolute sine repeats about every 5 units down, which makes the rows of muscle. They start
  // below 27 and end between 5 and 7 to the side.
  const belly = 0.35 * Math.abs(Math.sin((down - 27) * 0.62)) * smoothStep(down, 27, 29) * smoothStep(x, 7, 5)
  const shoulder = 1.1 * Math.exp(-(((x - 19.5) / 3.6) ** 2) - ((down - 13) / 6) ** 2)
  return chest + middle + belly + shoulder + creases(0.12)(across, down)
}

/**
 * The points reach 14 in the path, so a size of 10 reaches 14 units from the centre. The star is
 * scaled and turned about its own middle before it is moved.
 */
const star = (x: number, y: number, size: number, turn = 0) =>
  `<path transform="translate(${x} ${y}) rotate(${turn}) scale(${size / 10})" d="M0-14L3-3L14 0L3 3L0 14L-3 3L-14 0L-3-3z"/>`

/**
 * The check at the end holds each entry to Tailor but keeps the key names, from which the roles
 * are derived.
 */
export const legends = {
  king: async ({ build, main, second, around }) => {
    const gold = polished(brass, around, 0.14)
    const chain = Array.from({ length: 19 }, (_, index) => {
      // Piece 9 of the 19 sits at turn 0, the others evenly to both sides, up to 1.305.
      const turn = (index - 9) * 0.145
      // The squared cosine lets the chain hang to 150 in front and rise to about 73 at its ends.
      const place = placeOn(build, turn, 72 + 78 * Math.cos(turn * 1.12) ** 2, 3.1)
      // Odd pieces are set stones, red and pearl in turn, with gold beads between them. Piece 9,
      // in the middle, leaves 1 when divided by 4 and so is red.
      return index % 2
        ? jewel(place, 1.15, index % 4 === 1 ? cabochon(hex('#7e0a1e')) : pearl(around), gold)
        : [ball(place, [0.85, 0.6, 0.5], gold, 10)]
    })
    // Below the lowest piece of the chain, which is at 150.
    const pendant = placeOn(build, 0, 176, 3)
    return [
      await sewn(build, {
        drawing: `${whole(css(main))}<path d="M200-60h80v470h-80z" fill="${css(second)}"/>`,
        embroidery: `${damask(thread)}<path d="M208-60h64v470h-64z" fill="url(#d)"/>${line('M200-60V410M280-60V410', thread, 7)}`,
        ...{ weave: velvet, off: 0.9, relief: pleats(6.5, 1.5) },
      }),
      ...furCape(build, 22, 150, 1.3, ermine(4, 17)),
      ...furCollar(build, 2.1, 40, ermine(1, 13)),
      ...chain.flat(),
      ...jewel(pendant, 1.8, cabochon(hex('#7e0a1e')), gold),
      ball(plus(pendant, [0, -2.9, 0]), [0.7, 0.9, 0.7], pearl(around), 12),
    ]
  },
  queen: async ({ build, main, second, around }) => {
    const gold = polished(brass, around, 0.1)
    const white = pearl(around)
    // Sets pearls evenly from one end of the reach to the other, both ends included. The count has
    // to be at least 2, since it is divided by one less.
    const row = (count: number, size: number, at: (turn: number) => readonly [number, number], reach = 1.75): Mesh[] =>
      Array.from({ length: count }, (_, index) => {
        const turn = mix(-reach, reach, index / (count - 1))
        return ball(placeOn(build, turn, ...at(turn)), [size, size, size], white, 8)
      })
    // Just below the longest row of pearls, which comes down to 118 in front.
    const pendant = placeOn(build, 0, 130, 1.9)
    return [
      await sewn(build, {
        drawing: whole(css(second)),
        embroidery: `${damask(thread)}<path d="M-10 40H490V410H-10z" fill="url(#d)"/>`,
        ...{ weave: satin, off: 0.6, relief: creases(0.9) },
      }),
      strip(
        build,
        [-Math.PI, Math.PI],
        (turn, across) => [mix(14 - 5 * (1 - Math.cos(turn)), 44, across), 0.6 + 0.5 * (1 - across)],
        hemmed(second, satin, [42, 5]),
      ),
      ...row(48, 0.4, (turn) => [15 - 5 * (1 - Math.cos(turn)), 1.25]),
      ...row(48, 0.4, (turn) => [42 - 4 * (1 - Math.cos(turn)), 0.9]),
      ...row(54, 0.5, (turn) => [50 + 68 * Math.max(0, Math.cos(turn * 1.25)) ** 1.4, 1.3], 1.25),
      ...jewel(pendant, 1.7, cabochon(main), gold),
      ball(plus(pendant, [0, -2.3, 0]), [0.6, 0.85, 0.6], white, 12),
      await sewn(build, {
        drawing: `<path d="M-10 410V-60H128C120 90 128 250 150 410zM490 410V-60H352C360 90 352 250 330 410z" fill="${css(main)}"/>`,
        ...{ weave: velvet, off: 1.5, relief: pleats(6, 1.5) },
      }),
      ...[-1, 1].flatMap((side) =>
        pelt(
          (u, v) => {
            // Here u runs down the strip and v across it, the other way round from the cape and
            // the collar; the colour function below therefore mixes u and v in its own way.
            const height = mix(10, 330, u)
            // The strip draws towards the front by 22 percent between heights 60 and 300, so its
            // inner edge goes from a turn of 0.62 to about 0.48. Side mirrors it, and pelt finds
            // the outward direction of either half by itself.
            const turn = side * mix(0.62, 1.04, v) * (1 - 0.22 * smoothStep(height, 60, 300))
            return placeOn(build, turn, height, 2 + Math.sin(Math.PI * v))
          },
          { hairs: 16000, long: 1.3, stands: 0.5, colour: (u, v) => ermine(2, 9)(v * 0.25 + u, v), seed: 5 },
        ),
      ),
    ]
  },
  knight: async ({ build, main, second, around }) => {
    const room = hall(around)
    const gold = polished(brass, room, 0.06)
    const steel = steelOf(main, room)
    // Gives height and distance for a place on the collar. The plate, its rims and its rivets all
    // use it, so they stay together when its form changes. In front it spans 12 to 74, at the back
    // 2 to 40, and it flares from 1.1 at the top to 2.15 at the lower edge.
    const collar = (turn: number, across: number): readonly [number, number] => {
      const front = Math.cos(turn) * 0.5 + 0.5
      return [
        mix(2 + 10 * front, 40 + 34 * front, across),
        0.75 + 1.4 * smoothStep(across, 0.3, 1) + 0.35 * smoothStep(across, 0.12, 0),
      ]
    }
    const rim = (across: number) =>
      tube(
        Array.from({ length: 121 }, (_, index) =>
          placeOn(build, (index / 60 - 1) * Math.PI, ...collar((index / 60 - 1) * Math.PI, across)),
        ),
        () => 0.24,
        gold,
        8,
      )
    return [
      // A coat over the mail, with the arms of the house.
      await sewn(build, { drawing: whole('#6f767e'), weave: mail, off: 0.8, relief: creases(0.6) }),
      await sewn(build, {
        drawing: `<path d="M116 410V40C170 60 190 84 240 84C290 84 310 60 364 40V410z" fill="${css(second)}"/>`,
        embroidery: `${line('M124 60V410M356 60V410', thread, 5)}<g fill="${thread}"><path d="M240 108c20 22 26 44 10 66 26-14 50-2 46 26-4 16-24 16-26 2-10 0-18 6-20 18h22v14h-20c2 16 8 26 16 34l-28 22-28-22c8-8 14-18 16-34h-20v-14h22c-2-12-10-18-20-18-2 14-22 14-26-2-4-28 20-40 46-26-16-22-10-44 10-66z"/></g>`,
        ...{ weave: wool, off: 1.3, relief: pleats(8, 0.8, 8) },
      }),
      strip(build, [-Math.PI, Math.PI], collar, steel),
      ...[0.01, 0.42, 1].map(rim),
      ...Array.from({ length: 17 }, (_, index) => {
        const turn = (index - 8) * 0.2
        // Rivets sit near the lower edge and 0.1 further out than the plate, so that their heads
        // stand clear of it.
        const [height, off] = collar(turn, 0.86)
        return ball(placeOn(build, turn, height, off + 0.1), [0.3, 0.3, 0.25], gold, 8)
      }),
      ...[-1, 1].flatMap((side) =>
        [0, 1, 2, 3].flatMap((lame) => {
          // The negative distance puts the centre of the plates inside the shoulder, so the domes
          // close around it. Only x and y are used; the depth is fixed below.
          const [x, y] = placeOn(build, side * 1.5, 92, -4.6)
          // Each further plate lies 0.4 further out and 2.6 lower and is 0.35 smaller, from 8.4
          // down to 7.35, so the upper ones overlap the lower.
          return shoulderPlate([x + side * lame * 0.4, y - lame * 2.6, -4.4], 8.4 - lame * 0.35, steel, gold)
        }),
      ),
    ]
  },
  hero: async ({ build, main, second, around }) => {
    const gold = polished(brass, around, 0.06)
    // The seams are drawn in a dark shade of the main colour, so they follow when another one is
    // asked for.
    const rim = css(scaled(main, 0.35))
    return [
      await sewn(build, {
        drawing: `${whole(css(main))}${line('M240 20V110M196 58C180 110 120 130 84 128M284 58C300 110 360 130 396 128M150 260C180 300 200 340 206 410M330 260C300 300 280 340 274 410', rim, 2.4)}<path d="M240 128l68 26-12 56-56 46-56-46-12-56z" fill="${css(second)}"/>`,
        embroidery: `<path d="M240 128l68 26-12 56-56 46-56-46-12-56z" fill="none" stroke="${thread}" stroke-width="7" stroke-linejoin="round"/><path d="M254 146l-42 46h26l-12 42 44-52h-26z" fill="${thread}"/>`,
        ...{ weave: mesh, off: 0.5, relief: strong },
      }),
      strip(
        build,
        [-Math.PI, Math.PI],
        (turn, across) => {
          // 1 in front and 0 at the back: the collar reaches down to 50 in front but only to 34
          // behind.
          const front = Math.cos(turn) * 0.5 + 0.5
          return [mix(1 + 9 * front, 34 + 16 * front, across), 1.05 + 0.4 * Math.sin(across * Math.PI)]
        },
        hemmed(scaled(main, 0.8), mesh, [42, 5]),
      ),
      await sewn(build, {
        drawing: `<path d="M-10 410V-60H196C196 40 190 74 150 96C96 126 62 170 44 410zM490 410V-60H284C284 40 290 74 330 96C384 126 418 170 436 410z" fill="${css(second)}"/>`,
        ...{ weave: wool, off: 1.9, relief: (across, down) => pleats(3.6, 1.5, -2)(across, down) },
      }),
      ...[-1, 1].flatMap((side) => jewel(placeOn(build, side * 0.6, 88, 2.9), 1.7, gold, gold)),
    ]
  },
  pirate: async ({ build, main, second, around }) => {
    const gold = polished(brass, around, 0.1)
    // Mirrors a distance from the middle line at 240, so one path serves both fronts: 78 becomes
    // 162 on one side and 318 on the other.
    const edge = (side: number) => (x: number) => 240 + side * x
    const braid = [-1, 1].map((side) => {
      const x = edge(side)
      return line(
        `M${x(78)}-20C${x(70)} 100 ${x(58)} 250 ${x(62)} 410M${x(92)} 60C${x(128)} 80 ${x(138)} 110 ${x(128)} 150L${x(76)} 200`,
        thread,
        5,
      )
    })
    return [
      await sewn(build, { drawing: whole(css(second)), weave: linen, off: 0.5, relief: pleats(2.6, 0.9, 3) }),
      // Ruffles down the shirt.
      ...(await Promise.all(
        [0, 1, 2].map((layer) => {
          // The hems end at 222, 170 and 118, and each shorter layer is narrower and lies 0.5
          // further out, so all three edges show.
          const low = 222 - layer * 52
          const size = 44 - layer * 5
          return sewn(build, {
            drawing: `<path d="M${240 - size * 0.6} 24L${240 - size} ${low - 10}Q${240 - size * 0.5} ${low + 10} 240 ${low}Q${240 + size * 0.5} ${low + 10} ${240 + size} ${low - 10}L${240 + size * 0.6} 24z" fill="${css(second)}"/>`,
            weave: linen,
            off: 1 + layer * 0.5,
            // The ruffle is flat near the neck and full at the hem. Low is divided by 10 because
            // the relief counts in tenths of the drawing's units. Layer and noise shift the waves,
            // so the folds of the three do not line up.
            relief: (across, down) =>
              0.9 *
              smoothStep(down, 3, low / 10) *
              (Math.abs(Math.sin(across * 1.25 + layer + 0.7 * noise(across, down * 0.3))) ** 0.7 - 0.3),
          })
        }),
      )),
      wound(build, second, linen, { thick: 2, top: 10, low: 38, folds: 2.6 }),
      await sewn(build, {
        drawing: `<path d="M-10 410V-60H184C180 100 184 250 178 410zM490 410V-60H296C300 100 296 250 302 410z" fill="${css(main)}"/>`,
        embroidery: braid.join(''),
        ...{ weave: velvet, off: 1.9, relief: creases(1) },
      }),
      ...[-1, 1].flatMap((side) =>
        [0, 1, 2, 3, 4].map((index) =>
          ball(placeOn(build, side * (0.4 + index * 0.012), 104 + index * 40, 2.6), [0.95, 0.95, 0.5], gold, 14),
        ),
      ),
      await sewn(build, {
        drawing: `<path d="M96-40L350 410H292L52 0z" fill="#5a3318"/>${line('M90-30L340 410M60 8L300 408', '#c79a5c', 1.2)}`,
        ...{ weave: leather, off: 2.7, relief: creases(0.3) },
      }),
    ]
  },
  wizard: async ({ build, main, second, around }) => {
    const silver = css(second)
    const stars = Array.from({ length: 34 }, (_, index) => {
      // Scatters the stars without chance, so the robe looks the same each time. The steps 97 and
      // 61 share no factor with 420 and 320, so no two of the 34 stars have the same x or the same
      // y; star 5 lands at 95, 375.
      const [x, y] = [30 + ((index * 97) % 420), 70 + ((index * 61) % 320)]
      // Sizes go 4, 6, 8, 10 in turn, and every star is turned 31 degrees further than the one
      // before.
      return star(x, y, 4 + (index % 4) * 2, index * 31)
    })
    return [
      await sewn(build, {
        drawing: whole(css(main)),
        embroidery: `<g fill="${silver}">${stars.join('')}</g>${line('M222-60V410M258-60V410', thread, 5)}<g fill="${thread}">${[100, 150, 200, 250, 300].map((y) => star(240, y, 10)).join('')}</g>`,
        ...{ weave: velvet, off: 0.8, relief: pleats(5.5, 1.7) },
      }),
      wound(build, scaled(main, 0.75), velvet, { thick: 3.3, top: 12, low: 66, folds: 3 }),
      ...jewel(placeOn(build, 0, 84, 3.4), 2.1, cabochon(hex('#37c2b0')), polished(brass, around, 0.12)),
    ]
  },
  viking: async ({ build, main, around }) => {
    const bronze = polished(hex('#d09a55'), around, 0.16)
    const brown = (u: number, v: number): Light => {
      // One noise value drives all three channels together, so the fur moves from dark to light
      // brown without changing hue much. It varies faster along u than along v, which makes
      // streaks that run down.
      const share = noise(u * 22, v * 4)
      return [mix(0.07, 0.32, share), mix(0.04, 0.2, share), mix(0.022, 0.115, share)]
    }
    // The narrower light line covers the middle of the dark one and leaves a dark edge of 2 units
    // on both sides.
    const strap = (path: string) => `${line(path, '#3b2110', 27)}${line(path, '#5e3719', 23)}`
    return [
      await sewn(build, { drawing: whole(css(main)), weave: wool, off: 0.7, relief: creases(1.2) }),
      await sewn(build, {
        drawing: `${strap('M110 40L390 400')}${strap('M370 40L90 400')}`,
        embroidery: line('M101 47L381 407M119 33L399 393M361 33L81 393M379 47L99 407', '#b88a50', 1.6),
        ...{ weave: leather, off: 1.7 },
      }),
      ...jewel(placeOn(build, 0, 206, 2.6), 2.7, polished(hex('#b9bec6'), around, 0.3), bronze),
      ...furCape(build, 16, 142, 1.4, brown, 2.9),
      ...furCollar(build, 2.6, 48, brown),
      ...[-1, 1].flatMap((side) => jewel(placeOn(build, side * 0.5, 112, 4), 1.7, bronze, bronze)),
      ...links(
        Array.from({ length: 25 }, (_, index) => {
          // Runs from -1 to 1, so the chain sags as a parabola from 118 at its ends to 170 in the
          // middle. Its ends lie close to the two brooches at turns of 0.5 and height 112, which
          // seem to hold it.
          const way = index / 12 - 1
          return placeOn(build, way * 0.46, 118 + 52 * (1 - way * way), 4.3)
        }),
        bronze,
      ),
    ]
  },
} satisfies Record<string, Tailor>
