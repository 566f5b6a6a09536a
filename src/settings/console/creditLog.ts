export interface CreditLogRow {
  readonly time: string
  readonly feature: string
  readonly source: string
  readonly amount: number
}

/** Reads a line of the credit log; nothing for one of another form. */
export function parseCreditLogLine(line: string): CreditLogRow | null {
  const [time, feature, source, amount, ...more] = line.split(',')
  if (amount === undefined || more.length) return null
  return { time: time!, feature: feature!, source: source!, amount: /^-?\d+$/.test(amount) ? Number(amount) : 0 }
}

/** "+" for what was gained; everything else counts as taken. */
export const writtenAmount = (amount: number): string => `${amount >= 1 ? '+' : '-'}${Math.abs(amount)}`
