/*
 * Lists what can be adjusted of a picture, with labels in the person's language; `satisfies` ties
 * the keys to those of `Tune` and still leaves them literal.
 */
import type { Adjustment } from '@/editing/panels/AdjustPanel'
import type { Tune } from '@/engine/looks/looks'
import { useTexts } from '@/l10n/useTexts'

/**
 * Red is the fourth of seven stops, so the middle of the range, 0, lies on red.
 */
const hues = 'linear-gradient(to right, #0ff, #00f, #f0f, #f00, #ff0, #0f0, #0ff)'
/**
 * Blur and sharpness go without this range and name none of their own.
 */
const bothWays = { min: -50, max: 50 }

/** Light, colour and sharpness: what can be adjusted of every picture. */
export function useTuneOptions() {
  const [common, editor] = [useTexts('common'), useTexts('editor')]
  return [
    { key: 'brightness', icon: 'brightness', label: common.brightness, ...bothWays },
    { key: 'contrast', icon: 'contrast', label: common.contrast, ...bothWays },
    { key: 'hue', icon: 'hue', label: editor.hue, ...bothWays, gradient: hues },
    { key: 'saturation', icon: 'saturation', label: common.saturation, ...bothWays },
    { key: 'warmth', icon: 'warmness', label: editor.warmth, ...bothWays },
    { key: 'blur', icon: 'blur', label: editor.smooth },
    { key: 'sharpness', icon: 'sharpness', label: editor.sharpness },
  ] as const satisfies readonly Adjustment<keyof Tune>[]
}
