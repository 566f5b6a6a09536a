import { service } from '@/app/environment'
import { logInfo } from '@/app/logging/log'
import type { Metrics } from '@/platform/device'
import { useValue, type Value, ValueNotifier } from '@/platform/notifier'

export interface ScreenMetrics {
  width: number
  height: number
  safe: Metrics['safe']
  /** Width and height without the safe insets. */
  usableWidth: number
  usableHeight: number
  /** The height without a keyboard on the screen: only who turns a phone changes its width. */
  fullHeight: number
}

const screen = service(({ platform }) => {
  const { metrics } = platform.device
  const screen = { metrics: new ValueNotifier(measure(metrics.value)), portrait: new ValueNotifier(true) }
  screen.portrait.value = needsPortraitLayout(screen.metrics.value)
  metrics.listen((next) => updateScreenMetrics(next))
  return screen
})

/** The measured screen; follows the device. */
export const screenMetrics = (): Value<ScreenMetrics> => screen().metrics

/** Whether pages use their portrait layout: on every phone, and on a large screen that is not wide. */
export const isPortraitLayout = (): Value<boolean> => screen().portrait

export const useScreenMetrics = (): ScreenMetrics => useValue(screenMetrics())
export const usePortraitLayout = (): boolean => useValue(isPortraitLayout())

export function updateScreenMetrics(size: Pick<Metrics, 'width' | 'height' | 'safe'>): void {
  const { metrics, portrait } = screen()
  const next = measure(size, metrics.value)
  if (JSON.stringify(next) === JSON.stringify(metrics.value)) return
  logInfo('Setting sizes...')
  metrics.value = next
  portrait.value = needsPortraitLayout(next)
}

/** Whether the screen is at least 6.5 inches across, at 160 pixels an inch. */
export const isLargeScreen = ({ width, height }: Pick<Metrics, 'width' | 'height'> = screenMetrics().value): boolean =>
  Math.hypot(width / 160, height / 160) >= 6.5

const aspectOfUsableArea = ({ usableWidth, usableHeight } = screenMetrics().value): number => usableWidth / usableHeight

/** Heights of the parts that tall pages are divided into. */
export const heightBands = ({ usableHeight: height } = screenMetrics().value) => ({
  header: 0.05 * height,
  canvas: 0.74 * height,
  panel: 0.15 * height,
  page: 0.94 * height,
  tallPanel: 0.45 * height,
  halfPanel: 0.075 * height,
})

const needsPortraitLayout = (metrics: ScreenMetrics) => !isLargeScreen(metrics) || aspectOfUsableArea(metrics) < 0.9

const measure = (
  { width, height, safe }: Pick<Metrics, 'width' | 'height' | 'safe'>,
  before?: ScreenMetrics,
): ScreenMetrics => ({
  width,
  height,
  safe,
  usableWidth: width - safe.left - safe.right,
  usableHeight: height - safe.top - safe.bottom,
  fullHeight: before?.width === width ? Math.max(before.fullHeight, height) : height,
})
