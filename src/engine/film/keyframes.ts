import type { Keyframe, KeyframeEasing, Keyframes, ParamKey, TimelineItem } from '@/engine/film/film'
import { clamp } from '@/platform/numbers'

/** Where an item keeps each of its values. */
const places: { readonly [key in ParamKey]: readonly [group: keyof TimelineItem | null, field: string] } = {
  opacity: [null, 'opacity'],
  audioVolume: [null, 'audioVolume'],
  intensity: [null, 'filterIntensity'],
  posX: ['place', 'posX'],
  posY: ['place', 'posY'],
  sizeW: ['place', 'sizeW'],
  sizeH: ['place', 'sizeH'],
  rotation: ['place', 'rotation'],
  canvasPosX: ['transform', 'dx'],
  canvasPosY: ['transform', 'dy'],
  canvasScale: ['transform', 'scale'],
  canvasRotation: ['transform', 'rotation'],
  brightness: ['tuneValues', 'brightness'],
  contrast: ['tuneValues', 'contrast'],
  hue: ['tuneValues', 'hue'],
  saturation: ['tuneValues', 'saturation'],
  warmth: ['tuneValues', 'warmness'],
  blur: ['tuneValues', 'blur'],
  sharpness: ['tuneValues', 'sharpness'],
  colorRed: ['tuneValues', 'colorRed'],
  colorGreen: ['tuneValues', 'colorGreen'],
  colorBlue: ['tuneValues', 'colorBlue'],
}

type Numbers = Readonly<Record<string, number>>

/** The value that an item has where no keyframe says otherwise; 0 for a tune that it lacks. */
export function ownValue(item: TimelineItem, key: ParamKey): number {
  const [group, field] = places[key]
  const values = (group ? item[group] : item) as Numbers | undefined
  return values?.[field] ?? 0
}

export function withOwnValue(item: TimelineItem, key: ParamKey, value: number): TimelineItem {
  if (ownValue(item, key) === value) return item
  const [group, field] = places[key]
  return group ? { ...item, [group]: { ...(item[group] as Numbers), [field]: value } } : { ...item, [field]: value }
}

/** Easings that swing beyond their ends must not turn a size over, or a percentage into what it cannot be. */
const smallestSize = 0.001
const bounds: { readonly [key in ParamKey]?: readonly [low: number, high: number] } = {
  opacity: [0, 100],
  intensity: [0, 100],
  audioVolume: [0, 200],
  sizeW: [smallestSize, Number.POSITIVE_INFINITY],
  sizeH: [smallestSize, Number.POSITIVE_INFINITY],
  canvasScale: [smallestSize, Number.POSITIVE_INFINITY],
}

/** The value of an item so many seconds after its start. */
export const valueAt = (item: TimelineItem, key: ParamKey, seconds: number): number =>
  between(item.keyframes[key], seconds, bounds[key]) ?? ownValue(item, key)

/** The value of these keyframes at a time; outside of them that of the nearest. */
export function between(
  frames: Keyframes | undefined,
  seconds: number,
  [low, high]: readonly [number, number] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
): number | undefined {
  if (!frames?.length) return undefined
  const next = frames.findIndex(({ time }) => time > seconds)
  if (next <= 0) return frames.at(next)!.value
  const [from, to] = [frames[next - 1]!, frames[next]!]
  const share = ease(from.easing, (seconds - from.time) / (to.time - from.time))
  return clamp(from.value + (to.value - from.value) * share, low, high)
}

/** The keyframes with one more. It takes the place of the first one within the tolerance. */
export function putKeyframe(frames: Keyframes, frame: Keyframe, tolerance = 1e-9): Keyframes {
  const same = frames.findIndex(({ time }) => Math.abs(time - frame.time) <= tolerance)
  if (same >= 0) return frames.with(same, frame)
  const later = frames.findIndex(({ time }) => time > frame.time)
  return frames.toSpliced(later < 0 ? frames.length : later, 0, frame)
}

/** How each family of curves begins. */
const beginnings: Readonly<Record<string, (share: number) => number>> = {
  Sine: (x) => 1 - Math.cos((x * Math.PI) / 2),
  Quad: (x) => x ** 2,
  Cubic: (x) => x ** 3,
  Quart: (x) => x ** 4,
  Quint: (x) => x ** 5,
  Expo: (x) => (2 ** (10 * x) - 1) / 1023,
  Circ: (x) => 1 - Math.sqrt(1 - x ** 2),
  Back: (x) => 2.70158 * x ** 3 - 1.70158 * x ** 2,
  Elastic: (x) => -(2 ** (10 * x - 10)) * Math.sin(((10 * x - 10.75) * 2 * Math.PI) / 3),
  Bounce: (x) => 1 - bounce(1 - x),
}

/** A ball that falls and jumps up three more times, each time lower. */
function bounce(x: number): number {
  const [middle, height] =
    x < 1 / 2.75 ? [0, 0] : x < 2 / 2.75 ? [1.5, 0.75] : x < 2.5 / 2.75 ? [2.25, 0.9375] : [2.625, 0.984375]
  return 7.5625 * (x - middle / 2.75) ** 2 + height
}

/** How far a value has changed after a share of the way. */
export function ease(easing: KeyframeEasing, share: number): number {
  const x = clamp(share)
  const [, way, family = ''] = /^ease(InOut|In|Out)(.+)$/.exec(easing) ?? []
  const begin = beginnings[family]
  if (!begin || x === 0 || x === 1) return x
  if (way === 'In') return begin(x)
  if (way === 'Out') return 1 - begin(1 - x)
  return x < 0.5 ? begin(2 * x) / 2 : 1 - begin(2 - 2 * x) / 2
}
