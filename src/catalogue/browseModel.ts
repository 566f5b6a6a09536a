import { mediaKindOf } from '@/app/storage/mediaKind'
import { type ContentSection, itemKey, type MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'
import { folderOf, nameOf } from '@/platform/filePaths'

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
      if (refs.has(ref)) throw new RangeError(`Two items of the content share a section name and file: ${ref}`)
      refs.set(ref, { item, section })
    }
  return { sections, state: refs.size > 0 ? 'ready' : 'empty', refs }
}

/** The sections with the items that are accepted. One without any is left out. */
export const filteredSections = (
  sections: readonly ContentSection[],
  accepts: (item: MediaItem) => boolean,
): readonly ContentSection[] =>
  sections
    .map((section) => ({ ...section, mediaItems: section.mediaItems.filter(accepts) }))
    .filter(({ mediaItems }) => mediaItems.length > 0)

const shown = (text: LocalizedText | undefined): string => (text ? resolveLanguageCode(text) : '')

const sectionTypes: Readonly<Record<string, 'carousel' | 'single'>> = {
  header: 'carousel',
  featured: 'single',
  hero: 'single',
}

export const sectionType = ({ name }: ContentSection): 'carousel' | 'single' | 'grid' =>
  Object.hasOwn(sectionTypes, name) ? sectionTypes[name]! : 'grid'

/** The still picture that lies beside a video. */
export const videoThumbName = (path: string): string => path.replace(/\.(mp4|mov|avi|webm)$/i, '.webp')

export const cardKind = (path: string): 'video' | 'image' => (mediaKindOf(path) === 'video' ? 'video' : 'image')

/** Further pictures of an item, which lie beside its own. With two of them its card changes from one to the next. */
export const thumbnailsOf = ({ filePath, thumbnails }: MediaItem): readonly string[] =>
  (thumbnails?.names ?? []).map((name) => `${folderOf(filePath)}/${nameOf(name)}`)

/** Everything that a layout reads of a catalogue, under "content". */
export const avatarContentMap = ({ state, sections }: AvatarBrowseModel) => ({
  state,
  sections: sections.map(sectionData),
})

/** The shape that the items of a section share in a grid: the first one that an item asks for. */
export const baseAspectOf = ({ mediaItems }: ContentSection): number =>
  mediaItems.map(({ metadata }) => metadata.aspectRatio).find((aspect) => aspect !== undefined && aspect !== 1) ?? 1

const scaleRatio = ({ multisize, aspectRatio }: MediaItem): number => multisize / aspectRatio

const maxScaleRatioOf = ({ mediaItems }: ContentSection): number =>
  Math.max(1, ...mediaItems.filter((item) => item.multisize > 1).map(scaleRatio))

/** The shapes of a section's items in a row, in their order: larger ones take more of its length. */
export function tileAspectsOf(section: ContentSection): readonly number[] {
  const maxScaleRatio = maxScaleRatioOf(section)
  return section.mediaItems.map(({ multisize, aspectRatio }) =>
    multisize > 1 ? multisize / maxScaleRatio : aspectRatio,
  )
}

function sectionData(section: ContentSection, index: number) {
  const baseAspect = baseAspectOf(section)
  const aspects = tileAspectsOf(section)
  return {
    index,
    name: section.name,
    title: shown(section.title),
    subtitle: shown(section.subtitle),
    type: sectionType(section),
    baseAspect,
    rowAspect: baseAspect / maxScaleRatioOf(section),
    items: section.mediaItems.map((item, place) => cardData(section, item, place, aspects[place]!)),
  }
}

function cardData(section: ContentSection, item: MediaItem, index: number, tileAspect: number) {
  const { filePath, aspectRatio, multisize: scale, thumbnails, metadata } = item
  const thumbs = thumbnailsOf(item)
  return {
    index,
    ref: itemKey(section, item),
    src: filePath,
    preview: videoThumbName(filePath),
    kind: cardKind(filePath),
    animated: metadata.animated,
    aspectRatio,
    scale,
    tileAspect,
    title: itemName(item),
    ...(item.credit !== undefined && { credit: item.credit }),
    gallery: thumbs.length >= 2,
    thumbs,
    transition: thumbnails?.transition ?? '',
  }
}
