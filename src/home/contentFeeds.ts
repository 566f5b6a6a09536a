/*
 * Lets tiles in home layouts open sections and cards of three content packages. Each entry of
 * `feeds` says where the cards lie and what opening means, tileOf brings it into the form that
 * contentTileActions takes, and contentFeedActions merges the handlers of all feeds into one
 * object. There a later handler would replace an earlier one of the same name.
 */
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { buildAvatarBrowseModel } from '@/content/browseModel'
import { type ContentData, type ContentSection, type MediaItem, parseContentFile } from '@/content/catalogue'
import { openAiVideoFilter, openAiVideoSeeAll, openMotionCard, openMotionSeeAll } from '@/home/catalogue/templateCards'
import { avatarCardInputSpec, faceModeOf } from '@/media/pick/mediaPickSpec'
import { startAvatarCategory } from '@/media/projects/categoryStart'
import { type ContentTile, contentTileActions } from '@/remote_ui/view/contentTiles'
import type { ActionHandlers } from '@/remote_ui/view/RemoteSurfaceView'

interface Feed {
  prefix: string
  package: string
  /** The list of the package's content that holds the cards. */
  list: string
  tapEvent: string
  /**
   * tileOf drops the result, so an opener may return a promise or nothing.
   */
  openSection: (content: ContentData, section: ContentSection) => unknown
  openItem: (item: MediaItem, section: ContentSection) => unknown
}

const feeds: readonly Feed[] = [
  {
    prefix: 'avatars',
    package: 'avatars',
    list: 'thumbnails',
    tapEvent: 'home_pshoot_tap',
    openSection: (_content, { name }) => pushPage('page_init_avatars', { avatar_category: name }),
    // The card only settles the face mode; what starts is the category named by its section.
    openItem: (item, section) =>
      startAvatarCategory({ key: section.name, mode: faceModeOf(avatarCardInputSpec(item)) }),
  },
  {
    prefix: 'aiVideo',
    package: 'aivideofilter',
    list: 'styles',
    tapEvent: 'home_aivid_tap',
    // The see-all page needs the other sections too, which is why the whole content is passed in.
    openSection: ({ sections }, section) => openAiVideoSeeAll(sections, section),
    openItem: openAiVideoFilter,
  },
  {
    prefix: 'motion',
    package: 'motion',
    list: 'home',
    tapEvent: 'home_motion_tap',
    openSection: ({ sections }, section) => openMotionSeeAll(sections, section),
    openItem: openMotionCard,
  },
]

const tileOf = (feed: Feed): ContentTile<ContentData, ContentSection, MediaItem> => ({
  prefix: feed.prefix,
  package: feed.package,
  parse: (content) => parseContentFile(content, feed.list),
  findSection: ({ sections }, name) => sections.find((section) => section.name === name),
  findTemplate: ({ sections }, ref) => {
    // The lookup gives the card together with its section, as openItem needs both. An unknown ref
    // gives undefined.
    const card = buildAvatarBrowseModel(sections).refs.get(ref)
    return card && { template: card.item, section: card.section }
  },
  isAllowed: () => true,
  before: () => logAnalyticsEvent(feed.tapEvent, { source: 'tile' }),
  openSection: (content, section) => void feed.openSection(content, section),
  openTemplate: (_content, item, section) => void feed.openItem(item, section),
})

/** What layouts of the home may open out of the catalogues: a whole section, or one card. */
export const contentFeedActions = (): ActionHandlers =>
  Object.assign({}, ...feeds.map((feed) => contentTileActions(tileOf(feed))))
