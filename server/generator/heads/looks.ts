import { clothesTones, isSkin, likelyEyes, lipsIn, untinted } from '@server/generator/characters/colours'
import { hazeIn, type OwnHair } from '@server/generator/characters/ownHair'
import { wornIn } from '@server/generator/characters/worn'
import { type Appearance, straightnessOf } from '@server/generator/faces/appearance'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { mouth, pointsAt } from '@server/generator/faces/landmarks'
import { type BeardForm, beardForm } from '@server/generator/heads/beardParts'
import { browsIn, type OwnBrows, usualBrows } from '@server/generator/heads/brows'
import { byDay, skinByDay } from '@server/generator/heads/dimLight'
import { frecklesIn } from '@server/generator/heads/freckles'
import { glassesIn, type OwnGlasses } from '@server/generator/heads/glasses'
import {
  type HairForm,
  hairFormOf,
  hasBall,
  hasFringe,
  isBald,
  isCropped,
  isSweptBack,
  isTied,
  longHair,
  standsUp,
  styleOf,
  tied,
} from '@server/generator/heads/hairstyle'
import { isLeaves, type SeenHat } from '@server/generator/heads/hat'
import { headscarfIn } from '@server/generator/heads/headscarf'
import { lightEyes } from '@server/generator/heads/lightEyes'
import { type Likeness, likenessOf, openingIn } from '@server/generator/heads/likeness'
import { asShown, besideOthers, besideShade, outOfDimLight } from '@server/generator/heads/skinColour'
import {
  besideFairHair,
  dimness,
  isBlack,
  isDyed,
  isFair,
  isTinted,
  isVeiled,
  outOfShade,
  strandColour,
  twoTones,
} from '@server/generator/heads/strandColour'
import { whiteBeard } from '@server/generator/heads/whiteBeard'
import { brightness, hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { filled } from '@server/generator/pixels/shapes'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

const brownEyes = hex('#47291a')
/** Most people's hair is about as dark as that, whatever a coloured lamp makes of it. */
const darkBrown: Colour = [0.2, 0.13, 0.09]
const whiteBlond: Colour = [0.83, 0.78, 0.7]

/** What is known of a beard by its kind alone. */
const knownForms: Record<'full' | 'moustache', BeardForm> = {
  full: { parts: { lip: 1, chin: 1, cheeks: 1 }, dense: 0.9 },
  moustache: { parts: { lip: 1, chin: 0, cheeks: 0 }, dense: 0.9 },
}

/** The second colour is that of stripes. */
type Clothes = readonly [main: Colour | null, stripes: Colour | null]

export interface Beard extends BeardForm {
  /** How much of upper lip and chin is hairy, from 0 to 1; a shadow is less than 0.2. */
  cover: number
  /** How far it hangs below the chin, in shares of the face's size. */
  below: number
  colour: Colour
}

/** All by which friends know somebody, as far as a photo shows it. */
export interface Looks {
  age: number
  isMan: boolean
  likeness: Likeness
  brows: OwnBrows
  hair: HairForm
  /** What grows on the head and the lower face, where it can be told from what is beside it. */
  own: OwnHair | null
  /** From 0 for none to 1 for a face full of them. */
  freckles: number
  beard: Beard | null
  hat: SeenHat | null
  /** The head was seen too far from the side for its hair to be sure of. */
  isAside: boolean
  /** A scarf around the whole face, which shows no hair. */
  scarf: Colour | null
  glasses: OwnGlasses | null
  colours: {
    skin: Colour
    eyes: Colour
    hair: Colour
    /** How grey that is, and what colour it had before. */
    grey: number
    young: Colour
    /** With lipstick, where there is some. */
    lips: Colour
    /** Where long hair gets lighter. */
    ends: Colour | null
    clothes: Clothes
  }
}

/** Different people get different clothes, grounds and poses for the same request. */
export const seedFor = (seed: number, { face }: Pick<KnownPerson, 'face'>): number =>
  seedOf(seed, ...face.landmarks.subarray(0, 30))

export async function looksOf(person: KnownPerson): Promise<Looks> {
  const { study, face } = person
  const { age, male } = await person.impression()
  const looks = await person.appearance()
  // Of a smooth young face in doubt the hair tells more.
  const isMan = (await person.isMan()) || (male > 0.1 && standsUp(study.picture, face, looks.hair))
  const { skin: first, eyes, hair } = await person.colours()
  const guessed = outOfShade(first, looks.skinColour)
  const clothes = clothesTones(study, looks.clothes)
  const stripes = wornIn(study, face, looks).pattern
  const hasHair = looks.hat
    ? sumOf(looks.hair) > face.size ** 2 * 0.15
    : !(isMan && isBald(study.picture, face, looks.hair))
  const straight = straightnessOf(study, face, looks.hair)
  const day = skinByDay(study, face, looks, hasHair ? straight : 1)
  const likelyTone = byDay(
    hasHair ? asBrown(guessed, looks) : looks.hat ? guessed : besideTeeth(person, guessed, looks.allSkin),
    day,
  )
  const seen = hasHair ? strandColour(study, looks, likelyTone) : mixed(hex(hair.dark), hex(hair.light), 0.7)
  const shown = asShown(hasHair ? besideFairHair(likelyTone, seen) : likelyTone, study, looks, hasHair && !looks.hat)
  // Blond hair tells more than anything else.
  const weighed = mixed(besideOthers(shown, study, looks), shown, hasHair ? isFair(seen) : 0)
  const likeness = likenessOf(person.features(), isMan, openingIn(face.landmarks))
  const clearEyes = lightEyes(study.picture, face)
  const toned = byDay(outOfDimLight(weighed, likelyTone, looks.skinColour), day)
  const lit = asOlive(
    // Small curls say that a brown face is one.
    mixed(toned, besideShade(toned, likelyTone, study, looks), smoothStep(hasHair ? straight : 0, 0.42, 0.5)),
    Math.max(
      likeness.lid * smoothStep(straight, 0.58, 0.7),
      // Nor are light eyes below smooth hair seen in brown faces.
      (hasHair && !looks.eyeWear && clearEyes ? 0.85 : 0) * smoothStep(straight, 0.58, 0.7),
      smoothStep(brightness(guessed), 0.64, 0.68) * smoothStep(hasHair ? straight : 0, 0.44, 0.54),
    ),
  )
  const tinted = isTinted(looks.skinColour)
  const tone = notTooFair(scaled(lit, mix(1, Math.min(1, 0.64 / brightness(lit)), tinted)), looks.skinColour)
  const isPale = brightness(tone) > 0.66
  const isDim = day.trust > 0.4
  // Grey comes with the years: what was there before is guessed from the skin.
  const before: Colour = isPale ? [0.46, 0.32, 0.2] : [0.13, 0.09, 0.07]
  // In a veiled photo even black hair is light.
  const haze = hazeIn(study.picture)
  const clear = seen.map((value) => Math.max(0, value - haze) / (1 - haze)) as unknown as Colour
  // A few hairs at the edge of a photo or of a cap have the colour of the skin around them.
  const now = (hasHair ? sumOf(looks.hair) < face.size ** 2 * 0.06 : !isPale) ? before : clear
  // Glass mirrors the sky: only fair people get light eyes behind it. A photo without colours makes all eyes grey. Below
  // black hair only the fairest have light ones.
  const veiled = hasHair && age < 45 ? isVeiled(looks.hairColour, looks.skinColour) : 0
  // The light hair of young people is blond, however pale a warm lamp leaves it beside their skin.
  const grey = Math.max(
    hair.grey * (1 - veiled) * smoothStep(age, 34, 44),
    age > 55 || (!hasHair && !isPale && age > 42) ? 0.8 : 0,
  )
  const black = hasHair && grey < 0.3 ? Math.max(veiled, isBlack(looks.hairColour, looks.skinColour, seen)) : 0
  const isBrown = brightness(now) > 0.22 || (hasHair && grey < 0.3 && black < 0.3)
  const fairest = brightness(tone) > (isBrown ? 0.57 : 0.7)
  const isGlassClear = looks.eyeWear?.isDark === false && isPale && brightness(now) > 0.22
  const hasColours = Math.max(...looks.skinColour) - Math.min(...looks.skinColour) > 0.03
  const showsEyes = fairest && (!looks.eyeWear || isGlassClear) && hasColours
  // Beside the teeth a face can turn out browner than it was when its eyes were read.
  // Light eyes in a brown face or below dark hair are rare: there a mirror of the sky is more likely.
  const guess = hex(likelyEyes(eyes, true, tone, null))
  const isDarkHaired = hasHair && brightness(now) < 0.3 && now[0] < now[1] * 1.9
  // The fairest can have blue ones below it, unless the light itself is blue.
  const isBlue = guess[2] > guess[0] && looks.skinColour[2] < looks.skinColour[1] * 0.95
  const isUnlikely = brightness(tone) < (isDarkHaired ? (isBlue ? 0.76 : 1) : 0.68)
  // Nor do tanned faces have blue eyes that are seen in one way only.
  const isTanned = looks.skinColour[2] < looks.skinColour[1] * 0.75 && clearEyes === null
  const isDoubtful = isDim || Math.max(veiled, tinted) > 0.5
  const likely = brightness(guess) > 0.35 && (isUnlikely || isTanned || isDoubtful) ? brownEyes : guess
  // Brown eyes that look up mirror the sky.
  const isLightEyed = showsEyes && !isDoubtful && (brightness(guess) > 0.35 || isFair(now) > 0.5)
  // Beside yellowish whites blue ones look brownish.
  const isWarmed = clearEyes !== null && isBlue && clearEyes[0] > clearEyes[2]
  const tones = grey > 0.3 || isDoubtful ? null : twoTones(study, face, looks.hair, seen)
  const lift = Math.max(1, dimness(likelyTone, looks.skinColour) / 1.33)
  const brows = looks.eyeWear?.isDark ? usualBrows : browsIn(study, face, looks.hair)
  // Below dark brows light hair is dyed, or a lamp shines on it, unless it is lighter than the skin.
  const plain = scaled(untinted(looks.hairColour, looks.skinColour), lift)
  const isLighter = smoothStep(brightness(looks.hairColour) / (brightness(looks.skinColour) + 0.01), 0.95, 1.1)
  const most = mix(mix(0.5, 0.2, smoothStep(brows.dark, 0.45, 0.62)), 1, isLighter)
  const plainHair = isDim ? scaled(plain, Math.min(1, most / (brightness(plain) + 0.01))) : plain
  // Dark brown hair in the shade is no black hair.
  const isSure = smoothStep(black, 0.35, 0.9)
  const blackened = (hair: Colour) => mixed(hair, scaled(hair, Math.min(1, 0.1 / (brightness(hair) + 0.01))), isSure)
  // What is dyed in no natural colour is known by that, and there is nothing to guess.
  const dyed = hasHair && hasColours ? isDyed(plain) : 0
  // Smooth hair that is lighter than a fair face is white-blond in light of any colour.
  const platinum = hasHair && isPale ? isLighter * smoothStep(straight, 0.5, 0.6) : 0
  // Smooth hair forms no small curls, however dark the face before a window is.
  const style = styleOf(study, face, looks, straight, isMan, brightness(likelyTone) < 0.53 && straight < 0.62)
  const { yaw, pitch, roll } = person.headTurn()
  // Men are hardly ever in doubt, and a beard on a woman is far worse than none on a man.
  const beard = await person.beard()
  const isBearded =
    isMan && age > 17 && (age > 60 || male > 0.8 || beard.cover > 0.4) && !isSkin(looks.beard, looks.skinColour, age)
  // Below a shaven chin there is a hand or a collar.
  const hangs = beard.below * smoothStep(beard.cover, 0.16, 0.26)
  const trimmed = beardForm(study, face, beard)
  // Black-and-white photos are hard ones, in which a few days look like a full beard.
  if (!hasColours) trimmed.dense *= 0.5
  // Hairs too short to be seen one by one still darken lip, chin and cheeks alike.
  const { lip, chin, cheeks } = trimmed.parts
  const stubble = smoothStep(Math.min(lip, chin, cheeks), 0.5, 0.7) * smoothStep(trimmed.dense, 0.2, 0.32)
  const white = isMan && age > 52 && beard.cover < 0.21 ? whiteBeard(study, face, looks) : null
  const isAside = Math.max(Math.abs(yaw), Math.abs(pitch), Math.abs(roll)) > 14
  const scarf = headscarfIn(study, face, looks)
  const seenForm = hairFormOf(study.picture, face, looks.hair, style, straight)
  // Men hardly ever bleach their hair: below the sky it only looks much lighter than their brows. The sun
  // does it to long hair.
  const lightest = isMan
    ? mix(1, seenForm.length > longHair ? 0.55 : 0.27, smoothStep(brows.dark, 0.55, 0.76) * (1 - grey))
    : 1
  const asBrows = (hair: Colour) => scaled(hair, Math.min(1, lightest / (brightness(hair) + 0.01)))
  const untold = (hair: Colour) => {
    const likelyBrown = tinted * (1 - grey) * smoothStep(brightness(hair), 0.1, 0.17)
    const natural = mixed(asBrows(blackened(hair)), darkBrown, likelyBrown)
    return mixed(mixed(natural, whiteBlond, platinum), plain, dyed)
  }
  // Whoever has a beard wears no girl's knot that nobody sees, whatever else the face seems to be.
  const isShaven = beard.cover < 0.21
  const isDrawnBack = !isMan && isShaven && !isTied(seenForm) && isSweptBack(seenForm)
  const isBun = !looks.hat && !hasFringe(seenForm) && hasBall(study, face, looks.hair)
  const form: HairForm = isBun
    ? { ...seenForm, style: 'bun' }
    : isDrawnBack
      ? tied(seenForm)
      : isTied(seenForm) && !isShaven
        ? { ...seenForm, style: 'side' }
        : seenForm
  return {
    ...{ age, isMan, scarf, isAside },
    beard: white
      ? { cover: 0.9, below: white === 'full' ? 0.12 : 0, colour: [0.82, 0.81, 0.79], ...knownForms[white] }
      : isBearded
        ? {
            cover: Math.max(beard.cover, 0.16 * stubble),
            below: hangs,
            colour: untinted(beard.colour, looks.skinColour),
            ...(hangs > 0.25 ? knownForms.full : trimmed),
          }
        : null,
    hat: looks.hat && !isLeaves(study, looks.hat.colour) ? { colour: looks.hat.colour } : null,
    // On dark faces the same bones say nothing about the lid.
    likeness: { ...likeness, lid: likeness.lid * smoothStep(brightness(tone), 0.5, 0.56) },
    brows,
    // Nobody knows the hair below a scarf; long it suits every girl.
    hair: scarf ? { ...form, style: 'long', length: 0.2, straight: 0.85 } : form,
    // Short and tied hair is combed anew.
    own: looks.hat || !(isCropped(form) || isTied(form)) ? await person.ownHair() : null,
    freckles: frecklesIn(study, face, looks.allSkin),
    glasses: looks.eyeWear && glassesIn(person, looks.eyeWear),
    colours: {
      skin: hasHair ? notTooDark(tone, day.tone) : tone,
      // Lids that hide their fold have brown eyes below them.
      eyes: likeness.lid > 0.5 ? brownEyes : (isLightEyed && !isWarmed && clearEyes) || likely,
      hair: untold(tones?.[0] ?? mixed(now, plainHair, hasHair ? mix(0.4, 1, day.trust) : 0)),
      grey,
      young: untold(mixed(tones?.[0] ?? now, before, grey * 0.95)),
      lips: untinted(lipsIn(study.picture, looks.lips, looks.mouth) ?? looks.skinColour, looks.skinColour),
      ends: tones?.[1] ?? null,
      clothes:
        stripes?.run === 'across'
          ? [hex(stripes.colours[0]!), hex(stripes.colours[1]!)]
          : [clothes ? hex(clothes[0]) : null, null],
    },
  }
}

/** Bright photos show skin as it is: there no guess makes it much lighter. */
function notTooFair(tone: Colour, seen: Colour): Colour {
  const level = 1.08 * brightness(seen)
  return scaled(tone, mix(1, Math.min(1, level / brightness(tone)), 0.85 * smoothStep(level, 0.62, 0.7)))
}

/** In good light, too, people of a middle tone look darker on photos than their friends know them. */
function notTooDark(tone: Colour, byDay: number): Colour {
  const own = brightness(tone)
  const level = mix(own, Math.max(own, byDay), 0.75 * smoothStep(byDay, 0.53, 0.6))
  return scaled(tone, level / own)
}

/** Warm brown skin beside nearly black hair is no fair face in a dim room: it stays as brown as it is seen. */
function asBrown(guessed: Colour, { skinColour, hairColour }: Pick<Appearance, 'skinColour' | 'hairColour'>): Colour {
  const seen = brightness(skinColour)
  const isBrown =
    smoothStep(skinColour[0] / skinColour[1], 1.4, 1.44) *
    smoothStep(seen, 0.64, 0.6) *
    // Deep shade says nothing about skin.
    smoothStep(seen, 0.3, 0.42) *
    smoothStep(brightness(hairColour), 0.24, 0.18)
  return scaled(guessed, mix(1, clamp((seen * 0.95) / brightness(guessed), 0.8, 1), isBrown))
}

/**
 * Below smooth hair people are light, however dim the room, whose lids hide their own fold, or whose hair, eyes and lips are
 * those of fair ones.
 */
const asOlive = (tone: Colour, sure: number): Colour => scaled(tone, mix(1, Math.max(1, 0.72 / brightness(tone)), sure))

/**
 * Shine makes a bald head look fair, and no hair tells better. Teeth are about as white on everybody: beside them skin
 * shows its own tone in any light.
 */
function besideTeeth({ study, face }: KnownPerson, guessed: Colour, skin: Values): Colour {
  const { light, picture } = study
  const inside = filled(picture.width, picture.height, pointsAt(face.landmarks, mouth))
  const seenIn = (mask: Values, share: number) => {
    const seen = light.filter((_, at) => mask[at]! > 0.9).sort()
    return seen.length > face.size ? seen[Math.floor(seen.length * share)]! : 0
  }
  const white = seenIn(inside, 0.9)
  if (white < 0.6) return guessed
  const most = mix(0.42, 0.81, smoothStep(seenIn(skin, 0.5) / white, 0.5, 0.72))
  return scaled(guessed, Math.min(1, most / brightness(guessed)))
}
