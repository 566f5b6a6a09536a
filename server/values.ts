/** A text that somebody sent; anything else reads as none, and is refused where a text is needed. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
