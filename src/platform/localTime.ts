/** "1998-07-12T21:47:03.120" on the clock of this place, as files have it. */
export const localTime = (date = new Date()): string =>
  new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().replace('Z', '')
