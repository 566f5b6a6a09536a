/*
 * Turns taps on tiles of the home into opened catalogue sections or cards. Each feed yields two
 * handlers, and `contentFeedActions` merges those of all feeds into one flat table keyed by action
 * name. A handler reads and parses the catalogue anew on a tap, looks up what the layout named,
 * and logs the tap just before opening it. Content that cannot be read ends in a toast, an unknown
 * name in a warning.
 */
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { buildAvatarBrowseModel } from '@/catalogue/browseModel'
import { type CatalogueName, catalogues, openCatalogueSection, openItem } from '@/catalogue/openItem'
import { type ContentSection, parseContentFile } from '@/content/catalogue'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { readPackageContent } from '@/remote_ui/packages/surfaces'
import type { ActionHandlers } from '@/remote_ui/view/RemoteSurfaceView'

interface Feed {
  /** Its actions are "<prefix>Section" and "<prefix>Template". */
  readonly prefix: string
  /**
   * Serves both as the package whose content is read and as the key into `catalogues`.
   */
  readonly catalogue: CatalogueName
  readonly tapEvent: string
}

/**
 * The prefix need not equal the catalogue: `aiVideo` answers to "aiVideoSection" and
 * "aiVideoTemplate" but reads `aivideofilter`. Prefixes have to differ, since a later feed would
 * overwrite the handlers of an earlier one with the same prefix.
 */
const feeds: readonly Feed[] = [
  { prefix: 'avatars', catalogue: 'avatars', tapEvent: 'home_pshoot_tap' },
  { prefix: 'aiVideo', catalogue: 'aivideofilter', tapEvent: 'home_aivid_tap' },
  { prefix: 'motion', catalogue: 'motion', tapEvent: 'home_motion_tap' },
]

/** What layouts of the home may open out of the catalogues: a whole section, or one card. */
export const contentFeedActions = (): ActionHandlers => Object.assign({}, ...feeds.map(actionsOf))

function actionsOf({ prefix, catalogue, tapEvent }: Feed): ActionHandlers {
  // Called after the lookup has succeeded, so a tap that opens nothing is not counted.
  const logTap = () => logAnalyticsEvent(tapEvent, { source: 'tile' })
  return {
    [`${prefix}Section`]: async ({ section: name }) => {
      const sections = await loadSections(catalogue)
      if (!sections) return
      const section = sections.find((one) => one.name === name)
      if (!section) return logWarning(`rfw home fired ${prefix}Section with unknown section "${name}"`)
      logTap()
      // The avatars have a page for their sections.
      if (catalogue === 'avatars') void pushPage('page_init_avatars', { avatar_category: section.name })
      else void openCatalogueSection(catalogue, sections, section)
    },
    [`${prefix}Template`]: async ({ ref }) => {
      const sections = await loadSections(catalogue)
      if (!sections) return
      // The refs are built again from the content just read, so a layout has to use the refs that
      // `buildAvatarBrowseModel` gives out, for all three catalogues. The type check comes first
      // because the argument is whatever the layout sends.
      const card = typeof ref === 'string' ? buildAvatarBrowseModel(sections).refs.get(ref) : undefined
      if (!card) return logWarning(`rfw home fired ${prefix}Template with unknown ref "${ref}"`)
      logTap()
      await openItem(catalogue, card.item, card.section)
    },
  }
}

/** A catalogue that cannot be read says so and opens nothing. */
async function loadSections(catalogue: CatalogueName): Promise<readonly ContentSection[] | null> {
  // Reading and parsing both lie inside the `try`, and the `await` makes a failed read land in the
  // `catch`. Null means that the failure has been reported, so callers just return; an empty list
  // would go on to their warning about an unknown name.
  try {
    return parseContentFile(await readPackageContent(catalogue), catalogues[catalogue].list).sections
  } catch (error) {
    logError(`rfw home could not read the ${catalogue} content; the tile opens nothing`, error)
    showOverlayToast(generalErrorText(), { type: 'error' })
    return null
  }
}
