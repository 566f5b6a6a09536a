import { textsOf } from '@/l10n/useTexts'

const parts = (seconds: number) =>
  [Math.floor(seconds / 60), String(Math.floor(seconds % 60)).padStart(2, '0')] as const

/** A time as clocks of players show it: 01:15. */
export function timeCode(seconds: number): string {
  const [minutes, rest] = parts(Math.max(0, seconds))
  return `${String(minutes).padStart(2, '0')}:${rest}`
}

/** The shorter form on the ruler: 1:15. */
export const rulerTime = (seconds: number): string => parts(Math.round(seconds)).join(':')

/** So many seconds, such as 0.75s. */
export const secondsText = (seconds: number, digits = 2): string =>
  textsOf('common').secondsUnitShort({ seconds: seconds.toFixed(digits) })
