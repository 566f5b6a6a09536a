import type { CameraMode } from '@/funnel_vintagecam/shots/catalogue'
import { clamp } from '@/platform/numbers'

/** What a person sets before a shot, besides what the device itself does. */
export interface CaptureSettings {
  readonly mode: CameraMode
  /** The chosen camera of each mode; null for its first one. */
  readonly cameraIds: { readonly [mode in CameraMode]: string | null }
  readonly lookStrength: number
  /** Seconds. */
  readonly timer: number | null
}

export const firstSettings: CaptureSettings = {
  mode: 'photo',
  cameraIds: { photo: null, video: null },
  lookStrength: 100,
  timer: null,
}

const timerChoices: readonly (number | null)[] = [null, 3, 5, 10]
export const nextTimerValue = (timer: number | null): number | null =>
  timerChoices[(timerChoices.indexOf(timer) + 1) % timerChoices.length]!

/** A finger that moves by so many pixels changes the exposure by 4 EV. */
const exposureReach = 176
export const draggedExposure = (start: number, up: number): number => clamp(start + (up / exposureReach) * 4, -2, 2)

export const longestClipSec = 60
export const warnSec = 55

/** "01:05" */
export const clockText = (seconds: number): string =>
  [Math.floor(seconds / 60), Math.floor(seconds % 60)].map((part) => String(part).padStart(2, '0')).join(':')
