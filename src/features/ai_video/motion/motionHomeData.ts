/*
 * Turns parsed sections and showcase groups into the plain data that the hub's layout draws.
 * Sections and the aiVideo row share one sizing step, while the hero and the banners are mapped
 * directly. The refs and play keys made here have to keep matching the showcase ids and the keys
 * of motionCards, because taps are looked up by them.
 */
import { videoThumbName } from '@/catalogue/browseModel'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import type { ShowcaseGroup, ShowcaseItem } from '@/features/ai_video/motion/showcase'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

/**
 * A missing text becomes '', which sectionData reports as hasTitle or hasSubtitle false.
 */
const shown = (text: LocalizedText | undefined): string => (text ? resolveLanguageCode(text) : '')

interface RowCard {
  item: MediaItem
  ref: string
  playKey: string
}

/**
 * The first number bounds cards both ways: none is lower or narrower than 150.
 */
const [lowestRow, edge, gap] = [150, 25, 7]

/** A row of cards in their own shapes: as high as its widest shape needs. */
function cardRow(cards: readonly RowCard[]) {
  // The smallest aspect ratio decides: shapes 0.5 and 2 give max(150, 300, 75) = 300, so the cards
  // are 150 and 600 wide. An empty row stays at 150.
  const rowHeight = Math.max(lowestRow, ...cards.map(({ item }) => lowestRow / item.aspectRatio))
  return {
    rowHeight,
    tiles: cards.map(({ item, ref, playKey }, index) => {
      const { aspectRatio } = item
      // Index 0 is falsy, so only the first card gets the edge of 25; later ones get 7.
      const [cardWidth, padLeft] = [rowHeight * aspectRatio, index ? gap : edge]
      return {
        ...{ ref, playKey, aspectRatio, cardWidth, padLeft, padRight: gap, width: cardWidth + padLeft + gap },
        src: item.filePath,
        preview: videoThumbName(item.filePath),
        animated: item.metadata.animated,
      }
    }),
  }
}

/**
 * place counts through all sections, not within a group, as motionCards does.
 */
function sectionData(section: ContentSection, place: number) {
  const [title, subtitle] = [shown(section.title), shown(section.subtitle)]
  return {
    name: section.name,
    ...{ title, hasTitle: title !== '', subtitle, hasSubtitle: subtitle !== '' },
    ...cardRow(
      section.mediaItems.map((item, index) => ({ item, ref: `${place}/${index}`, playKey: `${place}_${index}` })),
    ),
  }
}

/**
 * Needs a group with a card and an after letter; the caller filters on after first.
 */
const bannerData = ({ items: [card], after, title, subtitle }: ShowcaseGroup) => ({
  ref: card!.id,
  group: after!,
  title: shown(title),
  subtitle: shown(subtitle),
  src: card!.item.filePath,
})

/** What the layout of the hub reads of its content. The rows come in four groups, each with the banners that follow it. */
export function motionHomeContent(sections: readonly ContentSection[], showcase: readonly ShowcaseGroup[]) {
  const group = (name: string) => showcase.find((one) => one.name === name)
  const itemsOf = (name: string): readonly ShowcaseItem[] => group(name)?.items ?? []
  const all = sections.map(sectionData)
  // Having an after is what marks a group as a banner.
  const banners = showcase.filter(({ after }) => after !== undefined).map(bannerData)
  const after = (letter: string) => banners.filter((banner) => banner.group === letter)
  // The state depends on the sections alone, so a showcase without sections is still 'empty'.
  // Seven sections split into 2, 2, 1 and 2; with fewer, the later slices are empty lists.
  return {
    state: sections.length ? 'ready' : 'empty',
    hero: itemsOf('hero').map(({ item }, index) => ({ index, src: item.filePath, title: itemName(item) })),
    aiVideo: {
      title: shown(group('aiVideo')?.title),
      subtitle: shown(group('aiVideo')?.subtitle),
      ...cardRow(itemsOf('aiVideo').map(({ item, id }, index) => ({ item, ref: id, playKey: `aivideo_${index}` }))),
    },
    banners: { a: after('a'), b: after('b'), c: after('c'), d: after('d'), all: banners },
    sections: { a: all.slice(0, 2), b: all.slice(2, 4), c: all.slice(4, 5), d: all.slice(5), all },
  }
}
