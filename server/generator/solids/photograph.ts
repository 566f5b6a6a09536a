/*
 * Turns solids, given as distance functions, into a picture by walking one ray per pixel until it
 * comes close to a surface. A ray that hits is coloured by `shade`; one that misses may still get
 * the floor's colour and a share of a body it nearly touched. Both colourings then walk through
 * the distances again, towards the light for shadows and along the normal for dark folds. Hidden
 * parts are left out of the lookup for what is seen but kept in the one for shadow and openness.
 */
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, type Picture } from '@server/generator/pixels/picture'
import type { Place, Solid } from '@server/generator/solids/shapes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface Material {
  /**
   * A function is called with scene coordinates, so a solid that is moved sideways needs its
   * pattern shifted too, as `beside` in stood.ts does.
   */
  colour: Colour | ((x: number, y: number, z: number) => Colour)
  /** 0 cloth, 0.5 plastic, 1 lacquer. */
  gloss?: number
  metal?: boolean
  /**
   * Added as a multiple of the part's own colour, so it shows in full shadow too; it throws no
   * light on other parts.
   */
  glow?: number
  /** Small unevenness of the surface, in scene lengths. */
  bumps?: (x: number, y: number, z: number) => number
}

export interface Part {
  solid: Solid
  material: Material
  /** Casts shadows but is not seen: it stands for something that a photograph shows there. */
  hidden?: boolean
}

export interface Setting {
  parts: Part[]
  /** The height of the table or floor; without it nothing lies below. */
  floor?: { y: number; colour: Colour; gloss?: number; fades?: number }
  eye: Place
  target: Place
  /** Height of the picture at distance 1. */
  opening: number
  /** From where the main light comes. */
  key?: Place
  keyColour?: Colour
  fill?: Colour
  rim?: Colour
  farthest?: number
}

/** The setting with everything worked out that each point of it needs. */
interface Scene extends Setting {
  key: Place
  keyColour: Colour
  fill: Colour
  rim: Colour
  nearby: Nearby
  distance: Solid
  shadowing: Solid
  /** The width of a pixel at distance 1. */
  pixel: number
}

/** A photograph of solid bodies in studio light; where nothing is, the picture is clear. */
export function photographed(setting: Setting, width: number, height: number): Picture {
  const picture: Picture = { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
  const { parts, floor, eye, target, opening, farthest = 14 } = setting
  const forward = unit([target[0] - eye[0], target[1] - eye[1], target[2] - eye[2]])
  // The eye must not look straight up or down: this product would be zero, `unit` would leave it
  // zero, and every pixel would look the same way.
  const right = unit(cross(forward, [0, 1, 0]))
  const up = cross(right, forward)
  const nearby = neighbourhoods(parts.filter((part) => !part.hidden))
  const all = neighbourhoods(parts)
  const distance = (x: number, y: number, z: number) => nearest(nearby(x, y, z), x, y, z)
  const pixel = opening / height
  const scene: Scene = {
    ...setting,
    key: unit(setting.key ?? [-0.55, 0.75, 0.62]),
    keyColour: setting.keyColour ?? [1.12, 1.05, 0.96],
    fill: setting.fill ?? [0.5, 0.56, 0.66],
    rim: setting.rim ?? [0.55, 0.62, 0.75],
    nearby,
    distance,
    shadowing: (x, y, z) => nearest(all(x, y, z), x, y, z),
    pixel,
  }
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const u = (column + 0.5 - width / 2) * pixel
      const v = (height / 2 - row - 0.5) * pixel
      const go = unit([
        forward[0] + right[0] * u + up[0] * v,
        forward[1] + right[1] * u + up[1] * v,
        forward[2] + right[2] * u + up[2] * v,
      ])
      // Level and rising rays never meet the floor and get 1e9. From 2 above it with go[1] = -0.5
      // the way is -2 / -0.5 = 4.
      const toFloor = floor && go[1] < -1e-5 ? (floor.y - eye[1]) / go[1] : 1e9
      let far = 0.2
      let [edge, edgeFar] = [1e9, 0]
      let hit = false
      // A ray that uses up its steps counts as a miss, though its closest pass can still colour
      // the pixel.
      for (let step = 0; step < 110 && far < farthest && far < toFloor; step++) {
        const away = distance(eye[0] + go[0] * far, eye[1] + go[1] * far, eye[2] + go[2] * far)
        // Nearness in pixels at this depth. With pixel = 0.008 and far = 6 a pixel is 0.048 wide,
        // so the ray hits once it is less than 0.0168 away.
        const size = away / (far * pixel)
        if (size < 0.35) {
          hit = true
          break
        }
        if (size < edge) [edge, edgeFar] = [size, far]
        // A little less than the free distance, since some solids give only a rough one and a full
        // step could pass through them.
        far += Math.max(away * 0.92, far * pixel * 0.3)
      }
      const at = row * width + column
      const along = (way: number): Place => [eye[0] + go[0] * way, eye[1] + go[1] * way, eye[2] + go[2] * way]
      let colour: Colour | null = null
      let cover = 0
      if (hit) {
        colour = shade(scene, along(far), go)
        cover = 1
      } else {
        if (floor && toFloor < farthest * 2) {
          const [x, , z] = along(toFloor)
          const away = Math.sqrt((x - target[0]) ** 2 + (z - target[2]) ** 2)
          // The floor fades around the target: with fades = 2.2 it is full up to 0.99 and gone
          // from 2.2 on.
          cover = floor.fades ? smoothStep(away, floor.fades, floor.fades * 0.45) : 1
          if (cover > 0.003) colour = floorColour(scene, [x, floor.y, z], go)
        }
        // A ray that barely misses a body shows part of it: without this its outline would have steps.
        if (edge < 1) {
          const part = smoothStep(edge, 1.05, 0.3)
          const rim = shade(scene, along(edgeFar), go)
          // Lays the outline over the floor. Half an outline on a full floor gives total 1 and
          // share 0.5; on nothing it gives total 0.5 and share 1, so no black gets into the
          // colour.
          const total = part + (1 - part) * cover
          const share = part / Math.max(1e-6, total)
          colour = colour ? mixed(colour, rim, share) : rim
          cover = total
        }
      }
      // The colour is not multiplied by the cover, and it may exceed 1.
      picture.red[at] = colour?.[0] ?? 0
      picture.green[at] = colour?.[1] ?? 0
      picture.blue[at] = colour?.[2] ?? 0
      picture.alpha![at] = cover
    }
  }
  return picture
}

type Nearby = (x: number, y: number, z: number) => Part[]

/**
 * An empty list gives 1e9, so rays just run on to their limit.
 */
function nearest(parts: Part[], x: number, y: number, z: number): number {
  let near = 1e9
  for (let index = 0; index < parts.length; index++) {
    const away = parts[index]!.solid(x, y, z)
    if (away < near) near = away
  }
  return near
}

/** Space in small cubes, each with the few parts that can be the nearest one there; worked out when first asked for. */
function neighbourhoods(parts: Part[]): Nearby {
  const [cube, count] = [0.3, 64]
  const reach = cube * 0.87 * 1.6 // half the diagonal, with room for bodies whose distances are rough
  const known: (Part[] | undefined)[] = new Array(count * count * count)
  return (x, y, z) => {
    // The cubes cover -9.6 to 9.6 on each axis; beyond that the whole list is searched.
    const [column, row, layer] = [Math.floor(x / cube) + 32, Math.floor(y / cube) + 32, Math.floor(z / cube) + 32]
    if (column < 0 || row < 0 || layer < 0 || column >= count || row >= count || layer >= count) return parts
    const at = (layer * count + row) * count + column
    const found = known[at]
    if (found) return found
    // The middle of the cube: column 32 spans 0 to 0.3 and gives 0.15.
    const [cx, cy, cz] = [(column - 31.5) * cube, (row - 31.5) * cube, (layer - 31.5) * cube]
    const distances = parts.map((part) => part.solid(cx, cy, cz))
    // Towards a corner the body nearest to the middle can get one reach farther while another gets
    // one reach nearer, hence twice. With a reach of 0.418 bodies stay listed up to 0.835 behind
    // the nearest.
    const limit = Math.min(...distances) + 2 * reach
    const near = parts.filter((_, index) => distances[index]! <= limit)
    known[at] = near
    return near
  }
}

function shade(scene: Scene, place: Place, go: Place): Colour {
  const { nearby, distance, shadowing, key, keyColour, fill, floor } = scene
  const [x, y, z] = place
  const around = nearby(x, y, z)
  let material = around[0]!.material
  let near = 1e9
  for (const part of around) {
    const away = part.solid(x, y, z)
    // Where two parts are equally near, the earlier one in the list gives the material.
    if (away < near) {
      near = away
      material = part.material
    }
  }
  const tiny = 0.0016
  // Bumps only bend the normal; outline and shadow still come from the smooth solid.
  const surface: Solid = material.bumps ? (a, b, c) => distance(a, b, c) + material.bumps!(a, b, c) : distance
  const normal = unit([
    surface(x + tiny, y, z) - surface(x - tiny, y, z),
    surface(x, y + tiny, z) - surface(x, y - tiny, z),
    surface(x, y, z + tiny) - surface(x, y, z - tiny),
  ])
  const base = typeof material.colour === 'function' ? painted(material.colour, scene, place) : material.colour
  const gloss = material.gloss ?? 0.25
  const facing = Math.max(0, dot(normal, key))
  const sun = facing > 0 ? facing * shadow(shadowing, place, normal, key) : 0
  const open = openness(shadowing, place, normal, floor?.y)
  // 0 where the surface faces the eye, 1 at its outline, where rim light and mirroring are
  // strongest.
  const slant = 1 + dot(normal, go)
  const rim = clamp(slant) ** 3 * Math.max(0, normal[1] * 0.3 + 0.7) * open
  const back: Place = [
    go[0] - 2 * dot(go, normal) * normal[0],
    go[1] - 2 * dot(go, normal) * normal[1],
    go[2] - 2 * dot(go, normal) * normal[2],
  ]
  const fresnel = (0.04 + 0.96 * clamp(slant) ** 5) * (0.25 + gloss)
  const mirror = studio(back)
  // The highlight gets narrower with more gloss and fades in shadow; from sun = 0.4 up it has its
  // full strength.
  const spark = Math.max(0, dot(back, key)) ** mix(12, 130, gloss) * gloss * 1.1 * Math.min(1, sun * 2.5)
  const floorBounce = floor ? Math.max(0, -normal[1]) * 0.22 : 0
  return [0, 1, 2].map((index) => {
    const tone = base[index]!
    const light =
      keyColour[index]! * sun * 0.92 +
      fill[index]! * open * (0.62 + 0.38 * normal[1]) +
      floorBounce * (floor?.colour[index] ?? 0)
    // Metal is mostly its mirror image tinted by its own tone, and gets no rim light.
    if (material.metal) return tone * (mirror * 1.25 * open + light * 0.25) + spark * 0.8 + (material.glow ?? 0) * tone
    return tone * light + scene.rim[index]! * rim * 0.32 + mirror * fresnel * open + spark + (material.glow ?? 0) * tone
  }) as unknown as Colour
}

/** A painted pattern, read at four places of the pixel, so that its lines have no steps. */
function painted(colour: (x: number, y: number, z: number) => Colour, { eye, pixel }: Scene, [x, y, z]: Place): Colour {
  const wide = Math.sqrt((x - eye[0]) ** 2 + (y - eye[1]) ** 2 + (z - eye[2]) ** 2) * pixel
  const sum = [0, 0, 0]
  for (const [dx, dy] of [
    [0.12, 0.37],
    [-0.37, 0.12],
    [0.37, -0.12],
    [-0.12, -0.37],
  ] as const) {
    // Only x and y are shifted, by up to 0.37 of a pixel, so a pattern must also accept places
    // slightly off the surface.
    const tone = colour(x + dx * wide, y + dy * wide, z)
    for (let index = 0; index < 3; index++) sum[index]! += tone[index]! / 4
  }
  return sum as unknown as Colour
}

/** What a shiny body mirrors: a large soft lamp at the upper left, a strip at the right, and a dim room. */
function studio([x, y, z]: Place): number {
  // This direction is fixed: another `key` in the setting does not move the mirrored lamp.
  const lamp = smoothStep(x * -0.55 + y * 0.62 + z * 0.56, 0.62, 0.86)
  const strip = smoothStep(Math.abs(x - 0.82), 0.08, 0) * smoothStep(y, -0.4, 0) * smoothStep(y, 0.9, 0.6)
  return 0.16 + 0.28 * clamp(y * 0.5 + 0.5) + lamp * 1.25 + strip * 0.85
}

function floorColour(scene: Scene, place: Place, go: Place): Colour {
  const { distance, shadowing, key, keyColour, fill } = scene
  const floor = scene.floor!
  const normal: Place = [0, 1, 0]
  const sun = key[1] * shadow(shadowing, place, normal, key)
  const open = openness(shadowing, place, normal)
  let mirror: Colour | null = null
  const gloss = floor.gloss ?? 0
  if (gloss > 0.02) {
    // A polished table shows what stands on it.
    const back: Place = [go[0], -go[1], go[2]]
    let far = 0.02
    for (let step = 0; step < 46 && far < 4; step++) {
      const away = distance(place[0] + back[0] * far, place[1] + back[1] * far, place[2] + back[2] * far)
      if (away < 0.004) {
        mirror = shade(scene, [place[0] + back[0] * far, place[1] + back[1] * far, place[2] + back[2] * far], back)
        break
      }
      far += away
    }
  }
  // A look straight down mirrors a quarter of the gloss, a flat one nearly all of it. Where
  // nothing was hit the floor keeps its own colour.
  const share = mirror ? gloss * (0.25 + 0.75 * (1 + go[1]) ** 3) : 0
  return [0, 1, 2].map((index) => {
    const own = floor.colour[index]! * (keyColour[index]! * sun + fill[index]! * open * 0.72)
    return own * (1 - share) + (mirror?.[index] ?? 0) * share
  }) as unknown as Colour
}

function shadow(distance: Solid, [x, y, z]: Place, normal: Place, key: Place): number {
  let light = 1
  let far = 0.03
  // Starts slightly off the surface, or a body would shadow itself at once.
  const [px, py, pz] = [x + normal[0] * 0.012, y + normal[1] * 0.012, z + normal[2] * 0.012]
  for (let step = 0; step < 26 && far < 3.4; step++) {
    const away = distance(px + key[0] * far, py + key[1] * far, pz + key[2] * far)
    // The closest pass relative to the way walked makes the soft edge: 0.05 away after a way of 1
    // gives 0.35, which the curve at the end turns into 0.28.
    light = Math.min(light, (away * 7) / far)
    if (light < 0.01) return 0
    far += clamp(away, 0.03, 0.32)
  }
  return light * light * (3 - 2 * light)
}

/** How much of the room a place sees: corners and folds are darker. */
function openness(distance: Solid, [x, y, z]: Place, normal: Place, floor?: number): number {
  let closed = 0
  for (const [index, far] of [0.03, 0.09, 0.2, 0.38].entries()) {
    const [px, py, pz] = [x + normal[0] * far, y + normal[1] * far, z + normal[2] * far]
    const away = floor === undefined ? distance(px, py, pz) : Math.min(distance(px, py, pz), py - floor)
    // Above a flat, free surface `away` equals `far` and nothing is added. Half of that at 0.2
    // adds 0.5 * 0.34 * 0.5625, about 0.1.
    closed += ((far - away) / far) * 0.34 * 0.75 ** index
  }
  return clamp(1 - closed, 0.12, 1)
}

const dot = (a: Place, b: Place): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const cross = (a: Place, b: Place): Place => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
const unit = ([x, y, z]: Place): Place => {
  // A zero vector stays zero instead of turning into NaN.
  const length = Math.sqrt(x * x + y * y + z * z) || 1
  return [x / length, y / length, z / length]
}
