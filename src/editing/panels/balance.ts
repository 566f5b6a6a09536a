import { clamp } from '@/platform/numbers'

/** How much more or less of each colour a picture gets, from -50 to 50. */
export interface Balance {
  readonly colorRed: number
  readonly colorGreen: number
  readonly colorBlue: number
}

export const evenBalance: Balance = { colorRed: 0, colorGreen: 0, colorBlue: 0 }

/** What a wholly saturated colour takes away from the others. */
const strongest = 36

/** Leans a picture towards a colour like "#ff9800" and keeps its light; white and greys change nothing. */
export function balanceTowards(color: string): Balance {
  const channels = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255)
  const mean = channels.reduce((sum, one) => sum + one, 0) / 3
  const [colorRed, colorGreen, colorBlue] = channels.map((one) =>
    clamp(Math.round((one - mean) * strongest) + 0, -50, 50),
  ) as [number, number, number]
  return { colorRed, colorGreen, colorBlue }
}

export const isEven = (balance: Balance): boolean => Object.values(balance).every((value) => value === 0)
