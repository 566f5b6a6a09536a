import type { Ageing } from '@server/generator/faces/ages/ages'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import { brightness, mixed } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Brown that was fair once, and that of somebody whose brows are still dark. */
const tones: Record<'fair' | 'dark', Colour> = { fair: [0.42, 0.325, 0.25], dark: [0.19, 0.155, 0.135] }
/** How much of their light brows keep. */
const browShade: Colour = [0.72, 0.64, 0.58]
/** Of upper lip and chin so much is white when somebody wears a white beard. */
const leastBeard = 0.1

/**
 * Grey hair, brows and beard get the brown of former years, hair by hair: skin is never without colour, and white hair
 * always is. `young` from 0 to 1: at first grey strands stay among the others.
 */
export function withColourBack(sitter: Ageing, picture: Picture, young: number): Picture {
  const { study, face, parts, onHead } = sitter
  const soft = softOn(picture.width, picture.height, face.size)
  const [white, brows] = [whiteHairs(sitter, soft), soft(parts.brows, 0.012)]
  const usual = statisticsOf(study.light, white).mean
  const [even, beside, hairy] = [soft(study.light, 0.012), soft(parts.allSkin, 0.06), soft(parts.hair, 0.03)]
  const skinLight = statisticsOf(study.light, parts.skin).mean
  const browLight = statisticsOf(study.light, parts.brows).mean / skinLight
  const tone = mixed(tones.fair, tones.dark, smoothStep(browLight, 0.75, 0.5))
  const result = copyOf(picture)
  const before = planesOf(study.picture)
  for (let at = 0; at < white.length; at++) {
    const share = white[at]!
    // Dark ones have kept their colour.
    const brow = brows[at]! * (1 - share) * smoothStep(even[at]! / skinLight, 0.55, 0.85)
    for (const [index, plane] of planesOf(result).entries()) plane[at]! *= mix(1, browShade[index]!, brow)
    if (share < 0.01) continue
    const strand = onHead.light.strands[at]!
    // White hair hides most of its shadows.
    const fine = clamp(study.light[at]! / (even[at]! + 0.01), 0.6, 1.4) ** 1.5
    const light = fine * clamp(even[at]! / usual, 0.4, 1.3)
    // Strands that shine most have been white the longest.
    const grey = mix(0.9, 0.05, young) * smoothStep(strand, -1.5, 1.2)
    // Through the first hairs beside it the skin is seen.
    const thin = 0.85 * smoothStep(beside[at]!, 0.08, 0.45) * smoothStep(hairy[at]!, 0.05, 0.2)
    for (const [index, plane] of planesOf(result).entries()) {
      const own = before[index]![at]!
      const hair = mix(mix(tone[index]! * light, own * 0.8, grey), parts.skinColour[index]! * 0.8, thin)
      plane[at] = clamp(mix(plane[at]!, Math.min(own, hair), share))
    }
  }
  return result
}

/** How much of each pixel is white hair. */
function whiteHairs({ study, parts, onHead, grows }: Ageing, soft: Soft): Values {
  const { picture, person } = study
  const [red, light, blue] = [picture.red, study.light, picture.blue].map((plane) => soft(plane, 0.003)) as [
    Values,
    Values,
    Values,
  ]
  const warmth = (r: number, b: number, lit: number) => (r - b) / (lit + 0.05)
  const skin = warmth(parts.skinColour[0], parts.skinColour[2], brightness(parts.skinColour))
  const own = light.map((value, at) => warmth(red[at]!, blue[at]!, value) / skin)
  const near = soft(parts.hair, 0.035)
  const others = soft(combine(parts.mouth, parts.eyes, Math.max), 0.004)
  // Skin shines through a beard.
  const thin = own.map((value) => smoothStep(value, 0.82, 0.5))
  const dense = soft(thin, 0.035)
  const shareOf = (zone: Values) => statisticsOf(thin, zone).mean
  const bearded = grows ? smoothStep(shareOf(grows.front), leastBeard, 2 * leastBeard) : 0
  // A moustache leaves the jaw bare, which shines as well.
  const [front, full] = grows ? [soft(grows.front, 0.05), smoothStep(shareOf(grows.zone), 0.4, 0.7)] : [thin, 0]
  const beardAt = (at: number) =>
    Math.max(grows!.zone[at]!, parts.lips[at]!) * mix(smoothStep(front[at]!, 0.08, 0.4), 1, full)
  return own.map((value, at) => {
    const inside = smoothStep(near[at]!, 0.6, 0.95) * parts.hair[at]!
    const head =
      Math.max(inside, onHead.share[at]!, smoothStep(value, 0.7, 0.35) * smoothStep(near[at]!, 0.06, 0.35)) *
      smoothStep(person[at]!, 0.1, 0.6)
    // What shines on a cheek lies alone.
    const beard = bearded && thin[at]! * bearded * beardAt(at) * smoothStep(dense[at]!, 0.2, 0.5)
    return Math.max(head, beard) * (1 - others[at]!) * (1 - parts.things[at]!)
  })
}
