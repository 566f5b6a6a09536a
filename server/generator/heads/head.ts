import { naturalSkin } from '@server/generator/characters/colours'
import { lightOf, squares } from '@server/generator/characters/growth'
import { type IntoPhoto, intoPhoto } from '@server/generator/heads/cells'
import { browsOf, eyeBalls, insideMouth, lashes } from '@server/generator/heads/eyes'
import { glassesOn } from '@server/generator/heads/glasses'
import { type HairTone, underHair } from '@server/generator/heads/groom'
import { groomed } from '@server/generator/heads/hairdo'
import { groomOf, type HairForm, isTied, longHair } from '@server/generator/heads/hairstyle'
import { hatOn } from '@server/generator/heads/hat'
import { headscarf } from '@server/generator/heads/headscarf'
import { bunOf } from '@server/generator/heads/knots'
import type { Looks } from '@server/generator/heads/looks'
import { type Age, type Sculpture, sculptureOf } from '@server/generator/heads/sculpture'
import { beardZone, seenBeard } from '@server/generator/heads/seenBeard'
import { seenHair } from '@server/generator/heads/seenHair'
import { skinPaint } from '@server/generator/heads/skin'
import { isDyed } from '@server/generator/heads/strandColour'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { blend, scaled as dimmed, type Light } from '@server/generator/render/colour'
import type { Mesh } from '@server/generator/render/mesh'
import { skinOf } from '@server/generator/render/solid'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface Wishes {
  age: Age
  /** Long lashes. */
  soft: boolean
  /** Hair that nobody saw, instead of that in the photo. */
  hair?: HairForm
  /** Their own hat, another one that hides as much hair, or none. */
  hat?: 'own' | 'other' | 'none'
  /** How short the body is: 0 is as in life. */
  hangs?: number
  /** Where the viewer is, from the head. */
  ahead: Vec
  seed: number
}

/** The head of somebody with these looks: everything on it by which friends know them. */
export function headOf(
  looks: Looks,
  { age, soft, hair: wished, hat = 'own', hangs = 0, ahead, seed }: Wishes,
): { head: Sculpture; meshes: Mesh[] } {
  const { likeness, colours, brows, beard, own } = looks
  // Nobody wants a grim figure of themselves.
  const form = { ...likeness, smile: Math.max(likeness.smile, age.grown ? 0.6 : 0) }
  const skull = sculptureOf(form, age, false)
  const tone = skinLight(colours.skin)
  const grey = age.grown ? colours.grey : 0
  const hair = {
    ...hairTone(age.grown ? colours.hair : colours.young, grey),
    // Children's hair is not bleached.
    ends: colours.ends && (age.grown || isDyed(colours.ends) > 0.5) ? hairTone(colours.ends, grey).light : null,
  }
  const into = own && intoPhoto(own, skull, hangs)
  const scarf = age.grown && looks.scarf
  const grown = scarf
    ? {
        // On a figure it lies on small shoulders, in life it disappears under a collar.
        meshes: headscarf(skull, lightOf(scarf), hangs ? [5.8, skull.chin - 4.4] : [8.2, -15.5]),
        covers: () => 0,
      }
    : hairOn(skull, looks, into, hair, { age, soft, hair: wished, hat, seed })
  // Ears below long hair would only bulge it.
  const hidesEars = Boolean(scarf) || [-1, 1].every((side) => grown.covers(side * 8.3, 0.5) > 0.5)
  const head = hidesEars ? skull : sculptureOf(form, age)
  // A white beard lies in its own shadow, but hair tells its colour.
  const asHair = mix(0.4, 0.85, colours.grey)
  const ofBeard = beard && hairTone(mixed(scaled(beard.colour, 1.2), colours.hair, asHair), colours.grey)
  // White hairs have hardly any depth.
  const beardTone = ofBeard && { ...ofBeard, dark: blend(ofBeard.dark, ofBeard.light, 0.7 * colours.grey) }
  // A trimmed beard leaves much of the skin free, and neither stands off the face nor hangs from it.
  const full = beard ? Math.max(smoothStep(beard.cover, 0.5, 0.8), smoothStep(beard.below, 0.15, 0.3)) : 0
  const strong = beard ? smoothStep(beard.dense, 0.06, 0.45) : 0
  const whiskers =
    beardTone && age.grown && beard.cover > 0.1
      ? seenBeard(
          head,
          // Skin shines through few hairs.
          {
            dark: blend(tone, beardTone.dark, mix(0.75, 1, strong)),
            light: blend(tone, beardTone.light, mix(0.8, 1, strong)),
          },
          {
            parts: beard.parts,
            below: mix(-0.8, beard.below * 9, full),
            // Stubble is a shade on the skin, and only what hangs is thick.
            thick:
              0.1 * smoothStep(beard.dense, 0.38, 0.52) + full * mix(0.04, 0.9, smoothStep(beard.below, 0.05, 0.14)),
          },
          seed,
        )
      : null
  const isBlack = smoothStep(hair.light[0], 0.12, 0.05)
  const isRed = smoothStep(hair.light[0] / hair.light[1], 6, 10)
  // Brows have the hue of hair that is not dyed, and are as dark as they are seen to be.
  const ofHair = blend(blend(hair.dark, hair.light, 0.25), [0.05, 0.03, 0.02], Math.max(isRed, isDyed(colours.hair)))
  const asSeen = tone[1] * 0.75 * (1 - 0.95 * brows.dark) ** 2.2
  const browLight = mix(mix(asSeen, Math.min(asSeen, ofHair[1]), isBlack), ofHair[1], grey)
  const browColour = dimmed(ofHair, clamp(browLight / ofHair[1], 0.15, 2))
  const zone = beardZone(head)
  // A few days of beard are seen best where they are longest, but grow everywhere.
  const few = beard ? mix(0.25, 0.85, beard.parts.cheeks) * (1 - strong) : 0
  const shade = (covers: typeof zone) => (x: number, y: number) => Math.max(covers(x, y), few * zone(x, y))
  const skin = skinPaint(head, {
    tone,
    lips: lipsOf(colours.lips, tone, soft, age),
    freckles: frecklesOf(looks),
    hair: { colour: dimmed(hair.dark, 0.6), at: grown.covers },
    stubble:
      beardTone && age.grown
        ? whiskers
          ? {
              colour: blend(tone, beardTone.dark, mix(0.45, 0.95, strong)),
              at: shade(whiskers.covers),
            }
          : { colour: blend(tone, beardTone.dark, 0.5 * smoothStep(beard.cover, 0.04, 0.16)), at: zone }
        : null,
  })
  const face = skinOf(head.distance, [-10, head.chin - 3, -14.5], [10, 14.5, 9.5], 0.12, skin)
  const meshes = [
    face,
    ...(hat === 'own' && looks.hat && !scarf && own && into
      ? hatOn(looks.hat, looks.isAside, own, into, [face, ...grown.meshes])
      : []),
    ...eyeBalls(head, lightOf(bright(colours.eyes, 0.42 - 0.1 * age.grown)), ahead),
    ...insideMouth(head),
    ...lashes(head, soft && age.grown > 0),
    browsOf(
      head,
      blend(tone, browColour, clamp(Math.max(0.38 + brows.dark, 0.85 * isBlack)) * (age.grown ? 0.92 : 0.85)),
      // People are known by heavy or fine ones.
      clamp((brows.thick / 0.045) ** 1.2, 0.55, 1.5) * (age.grown ? 1 : 0.8),
      seed,
    ),
    // Dark ones hide the eyes, and belong to the summer.
    ...(looks.glasses && (age.grown || !looks.glasses.isDark) ? glassesOn(head, looks.glasses, hidesEars) : []),
    ...grown.meshes,
    ...(whiskers?.meshes ?? []),
  ]
  return { head, meshes }
}

/** The hair of the photo, or what it probably is where the photo shows none. */
function hairOn(
  head: Sculpture,
  looks: Looks,
  into: IntoPhoto | null,
  tone: HairTone,
  { age, soft, hair: wished, hat, seed }: Pick<Wishes, 'age' | 'soft' | 'hair' | 'hat' | 'seed'>,
): { meshes: Mesh[]; covers: (x: number, y: number) => number } {
  const { own, hair } = looks
  const isHatted = hat === 'other' || (hat === 'own' && looks.hat !== null)
  // A hat that hides all hair says nothing about a woman's: it is seldom shaven.
  const guessed: HairForm | undefined =
    own?.isHidden && soft
      ? { ...hair, style: 'bob', length: age.old ? -0.25 : 0.2, edge: hair.edge.map(() => 0.5) }
      : undefined
  // What lies above the photo's edge is no bald head.
  const isCut = own !== null && !isBare(hair) && (sumOf(own.hair.cover) < squares(25) || (own.isHidden && !isHatted))
  // Braids and balls of curls are known by their outline; all other hair is combed anew.
  const isCopied =
    hair.style === 'afro' || (brightness(looks.colours.skin) < 0.68 && hair.length > 0.5 && hair.straight < 0.45)
  const form = wished ?? guessed ?? (isCut ? { ...hair, style: 'crop', straight: 0.8 } : hair)
  if (!own || !into || !isCopied || form !== hair) {
    const scalp = form.style === 'bald' ? () => 0 : underHair(groomOf(form, head))
    const hangs = form.length > longHair && !isTied(form)
    return {
      meshes: groomedHair(form, head, tone, isHatted, seed),
      // Long hair hides the ears.
      covers: hangs ? (x, y) => Math.max(scalp(x, y), smoothStep(Math.abs(x), 7.3, 7.8)) : scalp,
    }
  }
  return seenHair(own, into, head, tone, {
    form: hair,
    isMan: looks.isMan,
    // A hat leaves no room for what it covers.
    top: hat === 'other' ? 10.2 : isHatted && own.brimmed ? own.brimmed.low + 1.5 : 99,
    seed,
  })
}

const isBare = ({ style }: HairForm) => style === 'bald' || style === 'shaved'

function groomedHair(form: HairForm, head: Sculpture, tone: HairTone, isHatted: boolean, seed: number): Mesh[] {
  if (form.style === 'bald') return []
  const own = groomOf(form, head)
  // It has to lie flat below a hat; long hair curls where it hangs.
  const groom = isHatted ? { ...own, lift: 0.15, curl: own.tips === null ? Math.min(own.curl, 0.15) : own.curl } : own
  const strands = [groomed(head, groom, tone, seed)]
  const side = seed % 2 ? 1 : -1
  if (isTied(form) && !isHatted)
    strands.push(
      form.style === 'bun'
        ? bunOf(tone, seed)
        : // It lies in the neck, where a photo hardly shows it.
          bunOf(tone, seed, [side * 6.3, -3, -8.4]),
    )
  return strands
}

/** What somebody's years make of their head. */
export const ageOf = ({ age, isMan }: Looks): Age => ({
  grown: smoothStep(age, 8, 20),
  strong: isMan ? 0.9 : 0.05,
  old: smoothStep(age, 38, 70),
})

/** Lamps and shine leave skin grey or yellow; violet it never is. */
export function skinLight(skin: Colour): Light {
  const natural = naturalSkin(brightness(skin))
  const [red, green, blue] = mixed(skin, natural, 0.65)
  return lightOf([red, green, Math.min(blue, (green * natural[2]) / natural[1])])
}

/** Those of the photo; where it is too small or too soft to show any, red hair has them. */
const frecklesOf = ({ freckles, colours: { young, skin } }: Looks): number =>
  Math.max(
    freckles,
    smoothStep(young[0] / (young[2] + 0.02), 2.2, 3.2) *
      smoothStep(brightness(skin), 0.6, 0.7) *
      smoothStep(young[0], 0.35, 0.5),
  )

/** Natural lips are redder skin; a lipstick is seen as it is. */
function lipsOf(seen: Colour, tone: Light, soft: boolean, { grown }: Age): Light {
  const fair = smoothStep(tone[1], 0.12, 0.5)
  const rosy = soft && grown ? 0.8 : grown ? 1.28 : 1.08
  const natural = blend(
    [tone[0] * 0.9, tone[1] * 0.54 * rosy, tone[2] * 0.56 * rosy],
    [0.7, 0.24, 0.23],
    (soft || !grown ? 0.25 : 0.08) * fair,
  )
  const own = lightOf(seen)
  const painted = soft && grown ? smoothStep(own[0] / (own[1] + 0.01), 2.4, 5) : 0
  return blend(natural, own, 0.75 * painted)
}

/** Eyes are seen from afar, but large ones look more colourful than they are: grey-blue would be a cornflower. */
function bright(eyes: Colour, least: number): Colour {
  const light = brightness(eyes)
  const cold = eyes[2] / (eyes[0] + 0.01)
  const grey = 0.2 * smoothStep(cold, 0.8, 1.1) + 0.35 * smoothStep(cold, 1.1, 1.6)
  return scaled(mixed(eyes, [light, light, light], grey), clamp(least / (light + 0.01), 1, 1.5))
}

/** Hair that is not dyed is never green, and only grey without a warm tone. */
function hairTone(seen: Colour, grey: number): HairTone {
  const [red, green, blue] = seen.map((value) => 0.02 + 0.98 * value) as unknown as Colour
  const warm = Math.min(green, red * (0.73 + 0.13 * smoothStep(red, 0.4, 0.62)))
  const light = brightness(seen)
  const dyed = isDyed(seen)
  // White-blond hair has hardly any colour, and shines by itself.
  const vivid = (red - blue) / (red + 0.01)
  const pale = smoothStep(light, 0.5, 0.62) * smoothStep(vivid, 0.22, 0.1)
  const natural = mixed(
    [red, warm, Math.min(blue, warm * 0.8)],
    [light, light * 0.99, light * 0.97],
    0.85 * Math.max(grey, 0.95 * pale),
  )
  const own = mixed(natural, [red, green, blue], dyed)
  // The lights on blond hair are paler than its depth.
  const blond = smoothStep(own[0], 0.42, 0.6) * smoothStep(own[0] / (own[1] + 0.01), 1.65, 1.45) * (1 - pale)
  const lit: Colour = [own[0], Math.max(own[1], 0.76 * own[0] * blond), own[2] * (1 + 0.12 * blond)]
  // Lamps shine on it: dark hair would look brown if its strands were as light as they are seen.
  const deep = mix(0.8, 1, smoothStep(light, 0.15, 0.32))
  return {
    dark: lightOf(scaled(own, deep * mix(0.54, 0.82, pale))),
    light: lightOf(scaled(lit, deep * mix(1, 1.3, pale))),
  }
}
