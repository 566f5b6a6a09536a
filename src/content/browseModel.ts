/*
 * Turns parsed content sections into the plain data that a layout reads, and keeps the way back
 * from each card to its item. The builder files items under the same key that each card carries as
 * its ref, so an event that names a ref can be looked up. Proportions are worked out for a whole
 * section first and then handed to its cards, because the size of an enlarged card depends on the
 * others.
 */
import { mediaKindOf } from '@/app/storage/mediaKind'
import { type ContentSection, itemKey, type MediaItem } from '@/content/catalogue'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'
import { nameOf } from '@/platform/filePaths'

/** What pages that show a catalogue read: its sections and cards as plain data, and the way back from a card to its item. */
export interface AvatarBrowseModel {
  readonly sections: readonly ContentSection[]
  readonly state: 'loading' | 'ready' | 'empty'
  /** By the "ref" of its card. */
  readonly refs: ReadonlyMap<string, { readonly item: MediaItem; readonly section: ContentSection }>
}

/** The model of a page whose content is still on its way. */
export const loadingBrowseModel: AvatarBrowseModel = { sections: [], state: 'loading', refs: new Map() }

export function buildAvatarBrowseModel(sections: readonly ContentSection[]): AvatarBrowseModel {
  const refs = new Map<string, { item: MediaItem; section: ContentSection }>()
  for (const section of sections)
    for (const item of section.mediaItems) {
      const ref = itemKey(section, item)
      // Overwriting silently would make one card open the other's item.
      if (refs.has(ref)) throw new RangeError(`Two items of the content share a section name and file: ${ref}`)
      refs.set(ref, { item, section })
    }
  // Sections that hold no item at all still count as empty.
  return { sections, state: refs.size > 0 ? 'ready' : 'empty', refs }
}

const shown = (text: LocalizedText | undefined): string => (text ? resolveLanguageCode(text) : '')

/**
 * A section with any other name is a grid. The lookup accepts own keys only, so a name such as
 * "constructor" is a grid too.
 */
const sectionTypes: Readonly<Record<string, 'carousel' | 'single'>> = {
  header: 'carousel',
  featured: 'single',
  hero: 'single',
}

/** The still picture that lies beside a video. */
export const videoThumbName = (path: string): string => path.replace(/\.(mp4|mov|avi|webm)$/i, '.webp')

export const cardKind = (path: string): 'video' | 'image' => (mediaKindOf(path) === 'video' ? 'video' : 'image')

/** Everything that a layout reads of a catalogue, under "content". */
export const avatarContentMap = ({ state, sections }: AvatarBrowseModel) => ({
  state,
  sections: sections.map(sectionData),
})

export type SectionData = ReturnType<typeof sectionData>

function sectionData(section: ContentSection, index: number) {
  const items = section.mediaItems
  const aspects = items.map(({ metadata }) => metadata.aspectRatio)
  // Read from the metadata, where a ratio that the file leaves out stays undefined, while the
  // item's own falls back to 1. [undefined, 1, 0.75] gives 0.75, and [1, undefined] gives 1.
  const baseAspect = aspects.find((aspect) => aspect !== undefined && aspect !== 1) ?? aspects[0] ?? 1
  // Only enlarged items count, and the result is at least 1. With one item of size 2 and ratio 1
  // it is 2: a base of 0.75 then gives a rowAspect of 0.375, and that card's tileAspect is 2 / 2 =
  // 1.
  const maxScaleRatio = Math.max(1, ...items.filter((item) => item.multisize > 1).map(scaleRatio))
  return {
    index,
    name: section.name,
    title: shown(section.title),
    subtitle: shown(section.subtitle),
    type: Object.hasOwn(sectionTypes, section.name) ? sectionTypes[section.name]! : 'grid',
    baseAspect,
    rowAspect: baseAspect / maxScaleRatio,
    items: items.map((item, place) => cardData(section, item, place, maxScaleRatio)),
  }
}

const scaleRatio = ({ multisize, aspectRatio }: MediaItem): number => multisize / aspectRatio

function cardData(section: ContentSection, item: MediaItem, index: number, maxScaleRatio: number) {
  const { filePath, aspectRatio, multisize: scale, thumbnails, metadata } = item
  // The thumbnails are looked for beside the item: "a/b.png" gives "a/".
  const folder = filePath.slice(0, filePath.lastIndexOf('/') + 1)
  const names = thumbnails?.names ?? []
  return {
    index,
    ref: itemKey(section, item),
    src: filePath,
    preview: videoThumbName(filePath),
    kind: cardKind(filePath),
    animated: metadata.animated,
    aspectRatio,
    scale,
    tileAspect: scale > 1 ? scale / maxScaleRatio : aspectRatio,
    title: shown(metadata.name),
    ...(item.credit !== undefined && { credit: item.credit }),
    gallery: names.length >= 2,
    thumbs: names.map((name) => folder + nameOf(name)),
    transition: thumbnails?.transition ?? '',
  }
}
