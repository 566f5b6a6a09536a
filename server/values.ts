/** A text that somebody sent; anything else reads as none, and is refused where a text is needed. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** A whole number out of the remote configuration. */
export function numberOf(config: Readonly<Record<string, string>>, name: string, usual = 0): number {
  const value = Number.parseInt(config[name] ?? '', 10)
  return Number.isNaN(value) ? usual : value
}
