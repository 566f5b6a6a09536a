const capitalizeFirst = (text: string): string => {
  const trimmed = text.trim()
  return trimmed.charAt(0).toLocaleUpperCase() + trimmed.slice(1)
}

/** Every sentence of a text with a capital at its start. */
export const sentenceCase = (text: string): string =>
  text
    .split(/([.?!]\s*)/)
    .map((part, index) => (index % 2 ? part : capitalizeFirst(part)))
    .join('')
