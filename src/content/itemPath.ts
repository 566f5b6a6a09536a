/** The path of a catalogue item: its key, below the folder of its list unless it names one of its own. */
export const itemPathOf = (root: string, key: string): string =>
  /^(assets\/|packages\/|\/)/.test(key) ? key : root + key
