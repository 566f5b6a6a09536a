/*
 * Builds each thing as a short list of parts, every one a solid with a colour or pattern, a gloss
 * and sometimes metal, glow or bumps. The solids are put together from the basic shapes, or
 * written out as distance formulas where those do not fit. Parts overlap on purpose, because the
 * renderer takes the nearest surface and what lies inside another part stays unseen. Formulas that
 * would overstate the distance are scaled down, so that rays do not step through them.
 */
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import type { Part } from '@server/generator/solids/photograph'
import {
  ball,
  box,
  cone,
  drum,
  egg,
  joinedSolids,
  melted,
  ring,
  rod,
  type Solid,
  spun,
  tilted,
  without,
} from '@server/generator/solids/shapes'
import { part, white } from '@server/generator/solids/toys'

/**
 * A new name needs its own case in `thingParts`, since nothing after the switch returns parts.
 */
export type Thing =
  | 'rocket'
  | 'car'
  | 'boat'
  | 'balloon'
  | 'house'
  | 'castle'
  | 'lighthouse'
  | 'cup'
  | 'cake'
  | 'mushroom'
  | 'heart'
  | 'star'
  | 'tree'

/**
 * `wished` replaces the main colour only; details such as glass, metal and flames keep theirs.
 */
export function thingParts(subject: Thing, wished?: Colour): Part[] {
  switch (subject) {
    case 'rocket': {
      // Colours the nose above y = 0.78, the band from 0.3 to 0.35 and the fins; the rest of the
      // body is white.
      const paint = wished ?? hex('#d9443a')
      // The fin is modelled once, tilted about its own middle at (0.2, 0.2) and only then spun in
      // steps of 2.094, a third of a turn. The window's frame is an egg with a smaller one cut
      // out, which leaves a border of 0.023.
      return [
        part(
          egg([0, 0.54, 0], [0.16, 0.46, 0.16]),
          (_x, y) => (y > 0.78 || (y > 0.3 && y < 0.35) ? paint : white),
          0.8,
        ),
        part(drum([0, 0.14, 0], 0.09, 0.05), hex('#5b6470'), 0.7, { metal: true }),
        part(
          joinedSolids(
            ...[0, 1, 2].map((index) =>
              spun(tilted(egg([0.2, 0.2, 0], [0.07, 0.17, 0.022]), -0.34, [0.2, 0.2]), index * 2.094 + 0.5),
            ),
          ),
          paint,
          0.8,
        ),
        part(egg([0, 0.62, 0.14], [0.062, 0.062, 0.03]), hex('#7fd0f0'), 1),
        part(
          without(egg([0, 0.62, 0.135], [0.085, 0.085, 0.035]), egg([0, 0.62, 0.16], [0.062, 0.062, 0.06])),
          hex('#c9cdd4'),
          0.8,
          { metal: true },
        ),
        part(cone([0, 0.02, 0], 0.02, 0.075, 0.09, 0.01), (_x, y) => (y > 0.03 ? hex('#ffe08a') : hex('#ff8a2a')), 0, {
          glow: 1.6,
        }),
      ]
    }
    case 'car': {
      const paint = wished ?? hex('#d8423a')
      const wheels = [-0.36, 0.36].flatMap((x) => [-0.23, 0.23].map((z) => ({ x, z })))
      // Four discs with their axis along z, in one solid. The second call makes hubs that are
      // smaller but thicker, 0.062 against 0.055, so they stand out 0.007 from the tyres and can
      // be seen.
      const wheel = (radius: number, thick: number): Solid =>
        joinedSolids(
          ...wheels.map(
            ({ x, z }): Solid =>
              (px, py, pz) =>
                Math.max(Math.sqrt((px - x) ** 2 + (py - 0.13) ** 2) - radius, Math.abs(pz - z) - thick) * 0.95,
          ),
        )
      // The solids are written along the axes and spun at the end. The lamps are at negative x,
      // and the turn brings that end towards the viewer: (-0.58, 0) in x and z goes to about
      // (-0.51, 0.28).
      return [
        part(
          melted(0.07, box([0, 0.25, 0], [0.6, 0.12, 0.26], 0.1), egg([0.02, 0.42, 0], [0.34, 0.2, 0.235])),
          (x, y) =>
            y > 0.38 && Math.abs(x - 0.02) < 0.27 && Math.abs(Math.abs(x - 0.02) - 0.01) > 0.014
              ? hex('#20303e')
              : paint,
          0.95,
        ),
        part(wheel(0.13, 0.055), hex('#1c1c20'), 0.25),
        part(wheel(0.07, 0.062), hex('#c9ced6'), 0.9, { metal: true }),
        part(joinedSolids(ball([-0.58, 0.27, 0.15], 0.045), ball([-0.58, 0.27, -0.15], 0.045)), hex('#fff4cc'), 1, {
          glow: 0.8,
        }),
      ].map((one) => ({ ...one, solid: spun(one.solid, 0.5) }))
    }
    case 'boat':
      // The box removes the egg from y = 0.26 up, its widest height, which leaves a flat deck. The
      // second sail has a negative reach and so opens to the left.
      return [
        part(
          without(egg([0, 0.26, 0], [0.5, 0.24, 0.19]), box([0, 0.46, 0], [0.6, 0.2, 0.4], 0.01)),
          (_x, y) => (y > 0.19 ? white : (wished ?? hex('#b5432f'))),
          0.6,
        ),
        part(rod([0.02, 0.2, 0], [0.02, 1.05, 0], 0.015, 0.01), hex('#7a5638'), 0.3),
        // A triangle, hollow from the wind.
        part(sail(0.05, 0.48, 0.3, 1), white, 0.05),
        part(sail(-0.02, -0.42, 0.3, 0.86), mixed(wished ?? hex('#d8503a'), white, 0.1), 0.05),
      ]
    case 'balloon': {
      // Exactly four colours, because the pattern below takes its index modulo 4.
      const stripes = [wished ?? hex('#d9483c'), hex('#f2c14e'), hex('#f4eee0'), hex('#3f8fb0')]
      // The angle is stretched to 0 to 12, which gives twelve stripes of 30 degrees, each colour
      // three times. The front, angle 0, gives 6 % 4 = 2, the third colour. The bumps are zero at
      // the same twelve borders and bulge between them, so changing one count means changing the
      // other.
      return [
        part(
          melted(0.12, ball([0, 0.68, 0], 0.31), cone([0, 0.33, 0], 0.07, 0.23, 0.12)),
          (x, _y, z) => stripes[Math.floor(((Math.atan2(x, z) / Math.PI + 1) * 6) % 4)]!,
          0.4,
          { bumps: (x, _y, z) => Math.abs(Math.sin(Math.atan2(x, z) * 6)) * -0.008 },
        ),
        part(box([0, 0.05, 0], [0.06, 0.05, 0.06], 0.015), hex('#8a6238'), 0.1),
        part(
          joinedSolids(
            ...[-1, 1].flatMap((x) =>
              [-1, 1].map((z) => rod([x * 0.055, 0.1, z * 0.055], [x * 0.065, 0.22, z * 0.065], 0.004)),
            ),
          ),
          hex('#5a4030'),
          0.1,
        ),
      ]
    }
    case 'house': {
      const wall = wished ?? hex('#ece3d2')
      // 0.76 and 0.65 form a vector of length 1, so the slopes give true distances. The ridge is
      // at y = 0.92, and at y = 0.52 each slope has come down to |x| = 0.34.
      const roof: Solid = (x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.92) * 0.65, 0.52 - y, Math.abs(z) - 0.37)
      // The roof is a shell: the same slopes 0.06 lower are cut out, which leaves it about 0.04
      // thick. The gable's ridge at 0.88 ends inside that shell, and the roof reaches 0.052 beyond
      // it in z.
      return [
        part(
          box([0, 0.28, 0], [0.4, 0.28, 0.32], 0.01),
          (x, y, z) => {
            if (z > 0.3 && Math.abs(x) < 0.075 && y < 0.3) return hex('#7a4a30')
            const window =
              z > 0.3
                ? Math.abs(Math.abs(x) - 0.24) < 0.07 && Math.abs(y - 0.3) < 0.08
                : Math.abs(Math.abs(z) - 0.14) < 0.07 && Math.abs(y - 0.3) < 0.08
            return window ? hex('#ffd98a') : wall
          },
          0.1,
        ),
        part((x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.88) * 0.65, 0.5 - y, Math.abs(z) - 0.318), wall, 0.1),
        part(
          without(roof, (x, y, z) => Math.max(Math.abs(x) * 0.76 + (y - 0.86) * 0.65, Math.abs(z) - 0.5)),
          hex('#b0482f'),
          0.12,
          { bumps: (_x, y) => Math.abs(Math.sin(y * 60)) * 0.006 },
        ),
        part(box([0.2, 0.86, -0.08], [0.05, 0.14, 0.05], 0.008), hex('#8a5a48'), 0.1),
      ].map((one) => ({ ...one, solid: spun(one.solid, 0.42) }))
    }
    case 'castle': {
      const stone = wished ?? hex('#b3aaa0')
      // Joints are darker lines, level ones about every 0.126 and upright ones every 0.15. Every
      // other course shifts the upright joints by 3 radians, nearly half their period, as in a
      // bond.
      const wall = (x: number, y: number): Colour =>
        Math.sin(y * 50) > 0.94 || Math.sin(x * 42 + (Math.floor(y * 8) % 2) * 3) > 0.97 ? scaled(stone, 0.72) : stone
      const tower = (x: number, z: number, radius: number, top: number): Solid[] => [
        drum([x, top / 2, z], radius, top / 2, 0.01),
        drum([x, top, z], radius * 1.16, 0.03, 0.008),
      ]
      // Each row is x, z, radius and height of a tower. Walls, roofs and poles all read it, so a
      // tower is moved here only.
      const roofs = [
        [-0.34, 0.14, 0.1, 0.56],
        [0.34, 0.14, 0.1, 0.56],
        [-0.02, -0.12, 0.14, 0.78],
      ] as const
      // The gate is tested first, then the windows, then the stone. The gate has straight sides
      // 0.072 from the middle up to y = 0.12 and a round arch above, to about 0.19.
      return [
        part(
          joinedSolids(
            box([0, 0.17, 0.05], [0.36, 0.17, 0.14], 0.008),
            ...roofs.flatMap(([x, z, radius, top]) => tower(x, z, radius, top)),
          ),
          (x, y, z) =>
            z > 0.18 && x * x + Math.max(0, y - 0.12) ** 2 < 0.0052 && y < 0.2
              ? hex('#4a3222')
              : Math.abs(((y * 5) % 1) - 0.5) < 0.16 && Math.abs(((Math.atan2(x, z) * 4) % 1) - 0.4) < 0.1 && y > 0.36
                ? hex('#ffd98a')
                : wall(x, y),
          0.08,
        ),
        part(
          joinedSolids(...roofs.map(([x, z, radius, top]) => cone([x, top + 0.13, z], radius * 1.25, 0.004, 0.12))),
          hex('#5a6f9c'),
          0.3,
        ),
        part(
          joinedSolids(...roofs.map(([x, z, , top]) => rod([x, top + 0.24, z], [x, top + 0.34, z], 0.005))),
          hex('#d8a93c'),
          0.5,
        ),
      ]
    }
    case 'lighthouse':
      // Bands are 1 / 6.2 = 0.161 high, so the tower of 0.8 gets five, starting and ending with
      // the coloured one. The rock rises to about 0.07 around the tower and hides its foot.
      return [
        part(
          cone([0, 0.4, 0], 0.15, 0.095, 0.4, 0.01),
          (_x, y) => (Math.floor(y * 6.2) % 2 ? white : (wished ?? hex('#c93a32'))),
          0.3,
        ),
        part(drum([0, 0.81, 0], 0.135, 0.016, 0.006), hex('#3a424c'), 0.4),
        part(drum([0, 0.875, 0], 0.07, 0.055, 0.006), hex('#fff0b0'), 0.8, { glow: 1.3 }),
        part(cone([0, 0.965, 0], 0.1, 0.01, 0.045), hex('#b02f2a'), 0.4),
        part(egg([0, -0.02, 0], [0.36, 0.1, 0.3]), hex('#7d766c'), 0.05),
      ]
    // The inner cone reaches above the outer one, to 0.61 against 0.56, so the cup is open; its
    // floor is 0.07 thick. The drink, with radius 0.245, ends inside the wall and leaves no gap.
    case 'cup':
      // The handle is a whole upright ring, written out because `ring` lies flat. Its inner half
      // stays hidden as its top, 0.468, is below the drink's underside at 0.478.
      return [
        part(
          without(cone([0, 0.3, 0], 0.2, 0.28, 0.26, 0.03), cone([0, 0.36, 0], 0.17, 0.255, 0.25, 0.03)),
          wished ?? hex('#e9e3da'),
          0.85,
        ),
        part(
          drum([0, 0.49, 0], 0.245, 0.012, 0.008),
          (x, _y, z) =>
            mixed(
              hex('#5a3420'),
              hex('#e6c9a0'),
              Math.abs(Math.sin(Math.atan2(x, z) * 3 + Math.sqrt(x * x + z * z) * 30)) > 0.72 ? 0.85 : 0.1,
            ),
          0.6,
        ),
        part(
          (x, y, z) => Math.sqrt((Math.sqrt((x - 0.26) ** 2 + (y - 0.32) ** 2) - 0.12) ** 2 + z * z) - 0.028,
          wished ?? hex('#e9e3da'),
          0.85,
        ),
        part(drum([0, 0.025, 0], 0.42, 0.018, 0.014), wished ?? hex('#e9e3da'), 0.85),
      ]
    case 'cake': {
      const cream = wished ?? hex('#f3c3cf')
      // Fourteen drips at 0.449 and eight balls at 0.785 radians each fill one full turn, so count
      // and angle belong together. The modulo varies the drips: their ends for index 0, 1, 2 are
      // at 0.3, 0.25 and 0.2. Candles and flames repeat the same x and z terms and must move
      // together.
      return [
        part(
          drum([0, 0.18, 0], 0.38, 0.15, 0.03),
          (_x, y) => (Math.abs(y - 0.18) < 0.022 ? white : hex('#d9a25c')),
          0.1,
        ),
        part(
          melted(
            0.05,
            drum([0, 0.33, 0], 0.395, 0.035, 0.03),
            ...Array.from({ length: 14 }, (_, index) =>
              rod(
                [Math.sin(index * 0.449) * 0.38, 0.33, Math.cos(index * 0.449) * 0.38],
                [Math.sin(index * 0.449) * 0.39, 0.3 - ((index * 7) % 5) * 0.025, Math.cos(index * 0.449) * 0.39],
                0.035,
              ),
            ),
          ),
          cream,
          0.6,
        ),
        part(
          joinedSolids(
            ...Array.from({ length: 8 }, (_, index) =>
              ball([Math.sin(index * 0.785) * 0.29, 0.4, Math.cos(index * 0.785) * 0.29], 0.05),
            ),
          ),
          hex('#c9283a'),
          0.9,
        ),
        part(
          joinedSolids(
            ...[-0.12, 0, 0.12].map((x) =>
              rod([x, 0.36, 0.02 - Math.abs(x) * 0.4], [x, 0.62, 0.02 - Math.abs(x) * 0.4], 0.017),
            ),
          ),
          (_x, y) => (Math.sin(y * 70) > 0 ? white : hex('#5aa7d0')),
          0.4,
        ),
        part(
          joinedSolids(...[-0.12, 0, 0.12].map((x) => egg([x, 0.69, 0.02 - Math.abs(x) * 0.4], [0.018, 0.042, 0.018]))),
          hex('#ffc45a'),
          0,
          { glow: 1.8 },
        ),
        part(drum([0, 0.015, 0], 0.5, 0.015, 0.01), white, 0.8),
      ]
    }
    case 'mushroom': {
      const cap = wished ?? hex('#cf3a2c')
      return [
        part(
          melted(0.06, cone([0, 0.24, 0], 0.12, 0.08, 0.24, 0.03), ring([0, 0.36, 0], 0.09, 0.025, 0.7)),
          hex('#efe6d4'),
          0.1,
        ),
        part(
          without(egg([0, 0.48, 0], [0.37, 0.3, 0.37]), box([0, 0.22, 0], [0.6, 0.24, 0.6], 0.01)),
          (x, y, z) => {
            // Lays square tiles around the cap, with a dot of radius 0.26 tiles in every other
            // one. The angle jumps at the back, so the uneven join is turned away from the viewer.
            const [u, v] = [Math.atan2(x, z) * 2.4, y * 8]
            const [p, q] = [u - Math.floor(u) - 0.5, v - Math.floor(v) - 0.5]
            return p * p + q * q < 0.07 && (Math.floor(u) + Math.floor(v)) % 2 === 0 ? white : cap
          },
          0.7,
        ),
      ]
    }
    case 'heart':
      return [
        part(
          (x, y, z) => {
            const [u, v, w] = [Math.abs(x) * 2.1, (y - 0.5) * 2.1, z * 2.5]
            // Bends a ball into a heart by lifting it with the root of the sideways distance: the
            // middle ends at y = 0.9, while at u = 0.5 the top reaches about 1.01.
            const lift = v - Math.sqrt(u) * 0.62 * (1 - u * 0.2)
            // The stretched axes and the steep root near x = 0 make the value grow faster than the
            // real distance, hence the strong 0.26.
            return (Math.sqrt(u * u + lift * lift + w * w) - 0.84) * 0.26
          },
          wished ?? hex('#d8283c'),
          0.95,
        ),
      ]
    case 'star':
      return [
        part(
          (x, y, z) => {
            const turn = Math.atan2(x, y - 0.5)
            // 0 at each of the five tips and 0.5 in size midway between them. Adding 10.5 keeps
            // the number positive before the modulo; straight up gives 10.5 % 1 - 0.5 = 0.
            const part5 = (((turn / (Math.PI * 2)) * 5 + 10.5) % 1) - 0.5
            const radius = Math.sqrt(x * x + (y - 0.5) ** 2)
            const edge = 0.45 - Math.abs(part5) * 0.5
            // The outline shrinks by 1.5 for each unit of depth, which bevels the faces: at z =
            // 0.1 a tip goes from 0.45 to 0.3, before the final 0.012 rounds and widens it.
            return Math.max(radius - edge + Math.abs(z) * 1.5, Math.abs(z) - 0.13) * 0.45 - 0.012
          },
          wished ?? hex('#f4c23c'),
          0.9,
        ),
      ]
    case 'tree': {
      const leaf = wished ?? hex('#5f9a4c')
      // The trunk ends at 0.42, just inside the crown, which begins at 0.4. The bumps roughen the
      // leaves' light but leave the outline smooth.
      return [
        part(cone([0, 0.2, 0], 0.075, 0.045, 0.22), hex('#7a5438'), 0.05),
        part(
          melted(
            0.1,
            ball([0, 0.66, 0], 0.26),
            ball([0.19, 0.55, 0.06], 0.17),
            ball([-0.19, 0.56, 0.02], 0.18),
            ball([0.04, 0.86, 0], 0.16),
            ball([-0.02, 0.58, 0.19], 0.16),
          ),
          leaf,
          0.05,
          { bumps: (x, y, z) => Math.sin(x * 48) * Math.sin(y * 46) * Math.sin(z * 50) * 0.016 },
        ),
      ]
    }
  }
}

/** A sail between a mast and a lower corner, `side` says to which side it opens. */
function sail(from: number, reach: number, low: number, high: number): Solid {
  return (x, y, z) => {
    const share = (y - low) / (high - low)
    // 0 at the mast and 1 at the corner, also for a negative reach: from -0.02 with reach -0.42, x
    // = -0.23 gives 0.5.
    const along = (x - from) / reach
    // The cloth is pushed up to 0.07 towards the viewer at half its reach and not at all at mast
    // and corner; clamping keeps it flat beyond them.
    const belly = Math.sin(Math.min(1, Math.max(0, along)) * Math.PI) * 0.07
    // Inside where `along` and `share` together stay below 1, which cuts the triangle. Their sum
    // grows by up to 3 per scene length, so 0.3 brings it below the real distance.
    return Math.max((along + share - 1) * 0.3, -along * 0.3, (low - y) * 0.9, Math.abs(z - belly) - 0.008) * 0.7
  }
}
