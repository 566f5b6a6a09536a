import { lampTint } from '@server/generator/characters/colours'
import type { Ageing } from '@server/generator/faces/ages/ages'
import { withDullEyes } from '@server/generator/faces/ages/dullEyes'
import { oldForm, type Places, placesOf } from '@server/generator/faces/ages/form'
import { below, greyed } from '@server/generator/faces/ages/silver'
import { bothWarps, withLids, withLips, wornOn } from '@server/generator/faces/ages/sinking'
import { throatHeights } from '@server/generator/faces/ages/throat'
import { fringeOf, hasFringeLikeSkin, middleOfForehead } from '@server/generator/faces/fringe'
import { pull, reshaped, together } from '@server/generator/faces/reshape'
import { warpedBeforePlace } from '@server/generator/faces/steadyPlace'
import { type FaceStudy, halfSeen, turnOf } from '@server/generator/faces/study'
import { ageSpots } from '@server/generator/faces/wrinkles'
import { tintOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, luminanceOf, product, statisticsOf } from '@server/generator/pixels/values'
import { readSoft, type Warp } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Everybody's spots and patches lie elsewhere, but always in the same places. */
const seed = 7

/** Skin, hair and shape grow old together: what only one of them shows looks like make-up or a wig. */
export function older(sitter: Ageing, years: number, keepsShape = false): Picture {
  const { age, isMan } = sitter
  // What this face has aged already is not added once more, but a step has to be seen, on a man's skin and beard as well.
  // On brown skin lines are fainter.
  const middleAged = 0.66 + 0.14 * brownOf(sitter.parts.skinColour)
  const least = mix(isMan ? 0.52 : 0.4, middleAged, smoothStep(years, 36, 46))
  const old = Math.max(least, oldness(years) - 0.45 * oldness(age) * smoothStep(age, 33, 45))
  const picture = withDullEyes(sitter, unevenSkin(sitter, agedSkin(sitter, old), old), old)
  const aged = greyed(sitter, picture, smoothStep(years, 26, 83))
  return keepsShape ? aged : warpedBeforePlace(sitter.study, sitter.face, aged, oldShape(sitter, old))
}

/** From 26 on; around 1 at 65. */
const oldness = (years: number): number => 1.05 * Math.max(0, (years - 26) / 39) ** 0.85

/** From 0 to 1: brown skin, or such in golden light. */
const brownOf = ([red, , blue]: Colour): number => smoothStep(Math.log((red + 0.02) / (blue + 0.02)), 0.4, 0.65)

/** How much of its lines skin shows: in the dark or in coloured light all of them would be stains. */
function clearness(skinLight: number, skinColour: Colour): number {
  const lamp = Math.max(...lampTint(skinColour).map((part) => Math.abs(Math.log(part))))
  return mix(0.8, 1, smoothStep(skinLight, 0.1, 0.28) * smoothStep(lamp, 0.45, 0.25))
}

function agedSkin(sitter: Ageing, years: number): Picture {
  const { study, face, parts, beard, onHead } = sitter
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  // Brown skin wrinkles less: the lines of a very old pale face would look carved into it.
  const late = smoothStep(years, 1.1, 1.4)
  const brown = late * brownOf(parts.skinColour)
  const skinLight = statisticsOf(light, parts.skin).mean
  const old = mix(years, Math.min(years, 1.3), late * mix(0.2, 0.6, brown)) * clearness(skinLight, parts.skinColour)
  const places = placesOf(face.landmarks, width, height, size * 0.015)
  const shade = shadeOf(sitter, heightsOf(sitter, places, old), mix(0.22, 0.32, smoothStep(old, 0.5, 1.4)))
  const hairs = beard && blurred(beard.hairs, width, height, size * 0.025)
  // No crease crosses a fringe, also where fair hair passes for skin.
  const hangs = fringeOf(study, face, onHead.share)
  const hidden = hasFringeLikeSkin(study, face, parts)
    ? middleOfForehead(study, face)
    : onHead.share.map((value) => value * hangs)
  const fringe = blurred(hidden, width, height, size * 0.05)
  const own = ownRelief(light, parts.allSkin, width, height, size)
  const spots = ageSpots(face, width, height, smoothStep(old, 0.3, 1) + late, seed)
  const spotted = mix(0.25, 0.4, late) * smoothStep(skinLight, 0.15, 0.5)
  // In the shade skin has more of its own colour: any other would be a brown patch in yellow light.
  const tints = tintOf(tintOf(parts.skinColour).map((part) => part ** 1.15) as unknown as Colour)
  const powers = shadePowers(picture, light, parts.skin, mix(0.5, 0.1, late))
  const result = copyOf(picture)
  const [befores, planes] = [planesOf(picture), planesOf(result)]
  for (let at = 0; at < light.length; at++) {
    // Locks that lie on a cheek are no skin in the shade.
    const share = parts.allSkin[at]! * (1 - onHead.share[at]!)
    if (share < 0.01) continue
    const bare = (hairs ? smoothStep(hairs[at]!, 0.5, 0.08) : 1) * smoothStep(fringe[at]!, 0.3, 0.06)
    // The plan of a face ends below the hair, but its skin does not.
    const above = smoothStep(below(face, at % width, Math.floor(at / width)), -0.1, -0.2)
    const inside = Math.max(places.inside[at]!, above)
    // Hard sunlight draws each pore already: more of it would be flakes.
    const calm = bare * (1 - 0.5 * smoothStep(light[at]! / skinLight, 1.05, 1.45))
    const relief = mix(1, shade[at]! * Math.exp(own[at]! * old * inside * (1 - 0.3 * brown)), calm)
    // More light on its highlights would turn brown skin into gold.
    const factor = relief > 1 ? relief ** (1 - brown * smoothStep(light[at]! / skinLight, 0.85, 1.15)) : relief
    const spot = spots[at]! * parts.skin[at]! * spotted * bare
    // In the glare skin has lost its colour, and its shade would be grey.
    const deeper = Math.max(0, 1 - factor) * 0.5
    for (const [index, plane] of planes.entries()) {
      const own = befores[index]![at]!
      const lit = mix(own, light[at]! * tints[index]!, deeper) * factor ** (factor < 1 ? powers[index]! : 1)
      plane[at] = clamp(mix(own, lit * (1 - spot * stain[index]!), share))
    }
  }
  // Folds take light from single places, not from the face: everywhere it stays as light as it was, and has its colour.
  const soft = (values: Values) => blurred(product(values, parts.allSkin), width, height, size * 0.11)
  for (const [index, plane] of planes.entries()) {
    const [before, after] = [soft(befores[index]!), soft(plane)]
    for (let at = 0; at < light.length; at++) {
      const share = parts.allSkin[at]! * (1 - onHead.share[at]!)
      if (share < 0.01) continue
      plane[at] = clamp(plane[at]! * mix(1, clamp((before[at]! + 1e-3) / (after[at]! + 1e-3), 0.8, 1.4), share))
    }
  }
  return result
}

/** Old skin is thin and pale, and the blood below it shows in patches, most on cheeks and nose. */
function unevenSkin({ face, parts, onHead }: Ageing, picture: Picture, years: number): Picture {
  const { width } = picture
  const noise = noiseFrom(seed + 4)
  const old = smoothStep(years, 0.3, 1.5)
  // Brown skin would be ashen.
  const fading = mix(0.12, 0.06, brownOf(parts.skinColour))
  const rosy = [50, 280, 4].map((index) => face.at(index))
  const light = luminanceOf(picture)
  const planes = planesOf(picture)
  for (let at = 0; at < light.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const [u, v] = [(x - face.centre.x) / face.size, (y - face.centre.y) / face.size]
    // Arms and hands are not seen as closely, and patches there would be a rash.
    const near = smoothStep(Math.hypot(u, v), 1.8, 1.2)
    const share = parts.allSkin[at]! * (1 - onHead.share[at]!) * (1 - parts.lips[at]!) * old * near
    if (share < 0.01) continue
    const patch = layered(noise, u * 8 + 20, v * 8 + 20, 4) - 0.5
    const dapple = layered(noise, u * 26 + 50, v * 26 + 50, 3) - 0.5
    const cheek = Math.max(
      ...rosy.map((place) => Math.exp(-(((x - place.x) ** 2 + (y - place.y) ** 2) / (0.13 * face.size) ** 2))),
    )
    const blood = share * (0.12 * patch + 0.2 * dapple + 0.05 * cheek)
    const shade = 1 - share * 0.07 * dapple
    for (const [index, plane] of planes.entries()) {
      const pale = mix(plane[at]!, light[at]!, fading * share)
      plane[at] = clamp(pale * shade * (1 + blood * blush[index]!))
    }
  }
  return picture
}

/** What blood below the skin adds to its red, and takes from green and blue. */
const blush: Colour = [0.07, -0.12, -0.13]

/** What the skin shows already, between pores and the form of the face: with the years its valleys get deeper. */
function ownRelief(light: Values, skin: Values, width: number, height: number, size: number): Values {
  const soft = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const [close, wide] = [0.0035, 0.03].map((spread) =>
    combine(soft(product(light, skin), spread), soft(skin, spread), (sum, share) => (sum + 1e-4) / (share + 1e-3)),
  ) as [Values, Values]
  return close.map((value, at) => {
    const relief = Math.log((value + 0.02) / (wide[at]! + 0.02))
    return (
      smoothStep(skin[at]!, 0.5, 0.95) * (relief < 0 ? 0.65 * Math.max(-0.16, relief) : 0.4 * Math.min(0.2, relief))
    )
  })
}

/** How much of red, green and blue a spot takes away. */
const stain: Colour = [0.45, 0.7, 0.85]

/** How far the flesh of an old face stands out from this one, in pixels. */
function heightsOf(sitter: Ageing, places: Places, old: number): Values {
  const { face, parts, creases, age } = sitter
  const { picture } = sitter.study
  const { size } = face
  const form = oldForm()
  const throat = throatHeights(face, picture.width, parts.allSkin)
  const { x, y, inside } = places
  // On a cheek that turns away folds lie so close together that they would be dark lines.
  const facing = x.map((value, at) => {
    if (inside[at]! < 0.5) return 0
    const along = Math.hypot(x[at + 1]! - value, y[at + 1]! - y[at]!) * (size / form.scale)
    return Math.min(1, (1.1 / (along + 0.01)) ** 3)
  })
  // A head that looks aside shows its folds from their flat side.
  const most = mix(2.6, 1, smoothStep(Math.abs(turnOf(face)), 0.1, 0.4))
  // At last fine lines cross all of the skin.
  const late = smoothStep(old, 0.7, 1.4)
  const crossed = mix(0.5, 1.2, late)
  const lineAt = linesOf(sitter)
  // A smooth young face has nothing yet that the years could deepen.
  const full = mix(1, 1.2, smoothStep(age, 42, 28))
  const heights = blurred(facing, picture.width, picture.height, size * 0.05).map((seen, at) => {
    const fine = creases[at]! * crossed * mix(0.35, 1, inside[at]!)
    if (inside[at]! < 0.01) return (fine + throat[at]!) * old * size
    const shown = most * inside[at]! * seen
    const flesh = readSoft(form.flesh, form.width, form.height, x[at]!, y[at]!) * 0.75 * full * shown
    const lines = fine + lineAt(x[at]!, y[at]!) * shown * mix(0.9, 1.2, late)
    return (flesh + lines + throat[at]! * (1 - inside[at]!)) * old * size
  })
  // Flesh has no edges.
  return blurred(heights, picture.width, picture.height, size * 0.004)
}

/**
 * How deep the wrinkles are at a place of the plan. No two people have the same ones: they lie higher or lower, on the other
 * side, and some are hardly there. Men furrow their foreheads, women get pleats around the lips.
 */
function linesOf({ face, isMan }: Ageing): (x: number, y: number) => number {
  const { lines, width, height, scale } = oldForm()
  const [eyes, mouth] = [face.at(33).x - face.at(263).x, face.at(61).x - face.at(291).x]
  const own = (Math.abs(eyes / mouth) * 37) % 1
  const noise = noiseFrom(seed + 2)
  // Bows around the mouth lie on the side of a cheek, where a head that looks aside shows them too broad.
  const frontal = smoothStep(Math.abs(turnOf(face)), 0.3, 0.12)
  // A smile draws the lips smooth.
  const pleats = 0.4 * frontal * smoothStep(Math.abs(mouth) / face.size, 0.4, 0.3)
  const within = (value: number, from: number, until: number) => smoothStep(value, from * scale, until * scale)
  return (x, y) => {
    const forehead = within(y, 0.33, 0.3)
    const lips = within(y, 0.76, 0.78) * within(y, 1.1, 1.08) * within(Math.abs(x - width / 2), 0.19, 0.17)
    const cheek = (1 - forehead) * (1 - lips) * within(y, 0.66, 0.72)
    const across = own < 0.5 ? x : width - 1 - x
    const depth = readSoft(lines, width, height, across, y + ((own * 2) % 1) * 0.03 * scale * forehead)
    const strength = mix(
      0.45,
      1.5,
      smoothStep(noise((x / scale) * 5 + own * 50, (y / scale) * 14 + own * 20), 0.25, 0.75),
    )
    return (
      depth *
      strength *
      mix(1, isMan ? 1.05 : 0.7, forehead) *
      mix(1, pleats, lips) *
      mix(1, mix(0.2, 0.6, frontal), cheek)
    )
  }
}

/** What light makes of these heights, around 1: it comes from above and from the photo's own side. */
function shadeOf({ study, face, parts }: Ageing, heights: Values, deepest: number): Values {
  const { light, picture } = study
  const { width, height } = picture
  const soft = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const [near, far, even] = [soft(heights, 0.008), soft(heights, 0.03), soft(light, 0.03)]
  const side = lightFrom(light, parts.skin, face, width)
  const skinLight = statisticsOf(light, parts.skin).mean
  const shade = new Float32Array(light.length).fill(1)
  for (let at = width; at < light.length - width; at++) {
    if (parts.allSkin[at]! < 0.01) continue
    const across = (heights[at + 1]! - heights[at - 1]!) / 2
    const down = (heights[at + width]! - heights[at - width]!) / 2
    // No lamp reaches what lies in the shade.
    const lit = smoothStep(even[at]! / skinLight, 0.2, 0.9)
    const turned = (lit * (down * 0.55 + across * side * 0.45) + 0.75) / 0.75 / Math.hypot(1, across, down)
    const sunken = Math.max(0, near[at]! - heights[at]!) * 3 + Math.max(0, far[at]! - heights[at]!) * 0.5
    // Skin wraps its light around every bulge, so it shines less than it shades.
    const facing = turned > 1 ? 1 + 0.2 * Math.tanh((turned - 1) / 0.25) : Math.max(0.4, turned) ** 0.85
    shade[at] = softened(facing * Math.exp((-12 * sunken) / face.size), deepest)
  }
  return shade
}

/**
 * How much of the shade each colour takes: light in a fold has gone through skin and loses less red than blue. Where
 * skin is already darker, this photo shows how much; other colours would look like dirt. `most` is how much more of green
 * and blue it may take than usual: many deep folds would turn a face golden.
 */
function shadePowers(picture: Picture, light: Values, skin: Values, most: number): Colour {
  const usual = [0.7, 1.08, 1.28]
  const steps = light.map((value) => Math.log(value + 0.02))
  const { mean, spread } = statisticsOf(steps, skin)
  return planesOf(picture).map((plane, index) => {
    let [sum, weight] = [0, 1e-6]
    for (let at = 0; at < light.length; at += 5) {
      if (skin[at]! < 0.5) continue
      sum += (steps[at]! - mean) * Math.log(plane[at]! + 0.02)
      weight++
    }
    // Powder and glare would make it grey.
    const [less, more] = index ? [0.08, most] : [0.4, 0.05]
    const own = clamp(sum / weight / (spread * spread + 1e-4), usual[index]! - less, usual[index]! + more)
    return mix(usual[index]!, own, smoothStep(spread, 0.05, 0.15) * 0.8)
  }) as unknown as Colour
}

/** Even a deep fold is lit from both sides: what gets darker than this is a line, and makes a face stern. */
const softened = (shade: number, deepest: number): number =>
  shade > 1 ? shade : 1 - deepest * Math.tanh((1 - shade) / deepest)

/** From which side the face is lit, above 0 from the left: creases lit from another one look painted on. */
function lightFrom(light: Values, skin: Values, { centre }: FaceStudy, width: number): number {
  const [weights, sums] = [
    [1e-6, 1e-6],
    [0, 0],
  ] as [number[], number[]]
  for (let at = 0; at < light.length; at += 3) {
    const half = at % width < centre.x ? 0 : 1
    weights[half]! += skin[at]!
    sums[half]! += skin[at]! * light[at]!
  }
  return clamp((sums[0]! / weights[0]! - sums[1]! / weights[1]!) * 4, -0.8, 0.8)
}

/** Everything sinks a little: brows and lids, cheeks, the corners of the mouth; nose and ears grow, lips get narrow. */
function oldShape({ study: { picture }, face, parts, isMan, age }: Ageing, full: number): Warp {
  // Bones stay as they are, however much the skin sinks.
  const old = Math.min(full, 0.5 + 0.5 * full)
  const { width, height } = picture
  const worn = wornOn(parts, face, width, height)
  // A man's hairline climbs, most at both corners of the forehead.
  const climbed = isMan ? old * (1 - worn.hat) : 0
  const sagging = 2.3 * mix(1, 1.25, smoothStep(age, 42, 28))
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    // On a cheek that turns away the mouth lies too near to the jaw to let it hang.
    const jowl = full * sagging * mix(0.25, 1, halfSeen(face, side))
    return [
      pull(face, of(136, 365), 0.12, 0, 0.024 * jowl),
      pull(face, of(210, 430), 0.12, 0, 0.028 * jowl),
      pull(face, of(176, 400), 0.06, -side * 0.012 * jowl, -0.012 * jowl),
      pull(face, of(123, 352), 0.12, -side * 0.01 * old, 0.035 * old),
      pull(face, of(21, 251), 0.12, -side * 0.02 * old, 0),
      pull(face, of(132, 361), 0.07, side * 0.012 * old, 0.05 * old),
      pull(face, of(129, 358), 0.06, side * 0.036 * old, 0.022 * old),
      pull(face, of(67, 297), 0.14, side * 0.02 * climbed, -0.1 * climbed),
    ]
  })
  const broad = reshaped(face, width, height, together(...sides, pull(face, 4, 0.08, 0, 0.06 * old)))
  const fine = bothWarps(
    withLids(face, width, height, 1.4 * old * (1 - worn.glasses)),
    withLips(face, width, height, 0.4 * old),
  )
  return bothWarps(broad, fine)
}
