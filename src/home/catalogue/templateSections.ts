import type { ContentSection, MediaItem } from '@/content/catalogue'
import { clamp } from '@/platform/numbers'

export type TemplateFilter = (item: MediaItem) => boolean

/** The sections with the templates that every filter accepts. One without any is left out. */
export const filteredSections = (
  sections: readonly ContentSection[],
  filters: readonly TemplateFilter[],
): readonly ContentSection[] =>
  sections
    .map((section) => ({
      ...section,
      mediaItems: section.mediaItems.filter((item) => filters.every((accepts) => accepts(item))),
    }))
    .filter(({ mediaItems }) => mediaItems.length > 0)

/** The shape that the tiles of a section share: the first one that an item asks for. */
export function tileAspectOf({ mediaItems }: ContentSection): number {
  const asked = mediaItems.flatMap(({ metadata }) => metadata.aspectRatio ?? [])
  return asked.find((aspect) => aspect !== 1) ?? 1
}

const gridColumns = 3
const rowGap = 18
/** What stands above the grid: heading and chips. */
const headHeight = 208

/** Where the grid scrolls to, so that the row of a tapped tile comes to the middle. */
export function tappedRowTop(index: number, scroller: { top: number; height: number; highest: number }): number {
  const { top, height, highest } = scroller
  const row = Math.floor(index / gridColumns)
  const tile = clamp(height / 4, 80, 150)
  const headLeft = clamp(headHeight - top, 0, headHeight)
  const margin = clamp(0.18 * tile, 8, 0.12 * height)
  const middle = row * (tile + rowGap) + headHeight - height / 2 + tile / 2
  return clamp(middle + headLeft / 2 - margin, 0, highest)
}
