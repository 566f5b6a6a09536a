import { localTime } from '@/platform/localTime'

/** "1998-07-12T21:47:05" on the clock of this place: what a camera prints has no parts of a second. */
export const clockTime = (date: Date): string => localTime(date).slice(0, 19)

/** Such a time, so many seconds later. */
export const laterTime = (time: string, seconds: number): string =>
  new Date(Date.parse(`${time}Z`) + seconds * 1000).toISOString().slice(0, 19)
