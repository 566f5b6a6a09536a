/*
 * Groups gallery items by the calendar month of their capture and writes clip lengths as minutes
 * and seconds; both functions leave their input untouched.
 */
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'

export interface GalleryMonthGroup {
  /** Its first day, on the clock of this place. */
  readonly month: Date
  readonly items: readonly GalleryItem[]
}

/** Newest first, the months and what lies in them. */
export function groupByMonth(items: readonly GalleryItem[]): GalleryMonthGroup[] {
  // A Map keeps insertion order, so filling it from the sorted list gives months newest first
  // without a second sort.
  const months = new Map<number, GalleryItem[]>()
  const newestFirst = [...items].sort((one, other) => other.capturedAt.getTime() - one.capturedAt.getTime())
  for (const item of newestFirst) {
    const key = new Date(item.capturedAt.getFullYear(), item.capturedAt.getMonth()).getTime()
    months.set(key, [...(months.get(key) ?? []), item])
  }
  return [...months].map(([key, own]) => ({ month: new Date(key), items: own }))
}

/** "1:05" */
export function formatClipTime(seconds: number): string {
  // NaN, infinite and negative lengths show as "0:00". Rounding comes before the split, so 59.6
  // becomes "1:00" and not "0:60".
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.round(seconds) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
