import { fullScale } from '@/engine/audio/soundLevels'
import { clamp } from '@/platform/numbers'

const loudest = 200

/** How far a sound can be turned up, in percent, before its largest sample would be cut. */
export const loudestVolume = (peak?: number): number =>
  peak ? clamp(Math.floor((fullScale / peak) * 100), 0, loudest) : loudest

/** Half of the slider goes to the sound as it was recorded, the other half to the loudest that there is. */
export const sliderMiddle = 100

/** The volume at a place of the slider. */
export const volumeAt = (place: number, most: number): number =>
  Math.round(
    place <= sliderMiddle
      ? place
      : sliderMiddle + ((place - sliderMiddle) / sliderMiddle) * Math.max(0, most - sliderMiddle),
  )

/** The place of a volume on the slider. */
export function placeOf(volume: number, most: number): number {
  if (volume <= sliderMiddle) return volume
  return most > sliderMiddle
    ? sliderMiddle + ((volume - sliderMiddle) / (most - sliderMiddle)) * sliderMiddle
    : sliderMiddle
}
