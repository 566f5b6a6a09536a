import { service } from '@/app/environment'
import { appRegistry, type EntranceName } from '@/app/features'
import { flavour } from '@/app/flavour'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { PageId } from '@/app/routing/pageId'
import { pushPage, type RouteArguments } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { contentFeedActions } from '@/catalogue/contentFeeds'
import { showComingPage } from '@/home/coming/comingPages'
import type { HomeTile } from '@/home/sections'
import { navigateFromHome, openItemRoute } from '@/remote_ui/view/navigation'
import { openUrlAction } from '@/remote_ui/view/openUrl'
import { shareApp } from '@/settings/shareApp'

type HomeAction = (args: RouteArguments) => unknown

const fromGallery = { imageSource: 'gallery' }

/** The key alone asks for a collage; without paths the editor lets the person choose the photos. */
const openCollageEditor: HomeAction = () =>
  pushPage('page_editor_init', {
    isVideo: false,
    imagePathsIn: null,
    collageInitConfig: { margin: 0.95, spacing: 0.36, corner: 0.3 },
  })

const logged =
  (event: string, action: HomeAction): HomeAction =>
  (args) => {
    logAnalyticsEvent(event)
    return action(args)
  }

const opening =
  (page: PageId, args?: RouteArguments): HomeAction =>
  () =>
    pushPage(page, args)

/** Starts what a feature offers beside its pages; until the feature is there, tells what it will do. */
const entering =
  (name: EntranceName, otherwise: () => unknown = () => showComingPage(name)): HomeAction =>
  () =>
    (appRegistry().entrances.get(name) ?? otherwise)()

/** Opens a feature, and behind it the advertisement that may follow. */
const withAd =
  (open: HomeAction): HomeAction =>
  (args) => {
    const opened = open(args)
    void appRegistry().entrances.get('interstitialAd')?.()
    return opened
  }

/** Shows on a few cards what the app is good for. */
async function showTour(): Promise<unknown> {
  const { popupHost } = await import('@/remote_ui/popups/popupHost')
  return popupHost().showPopup('onb_tour', 'home')
}

/** Announces the sibling app for collages. Without a store page for it, collages are made here. */
async function showCollagePromo(): Promise<unknown> {
  if (!flavour.siblingStoreListing) return openCollageEditor({})
  const [{ popupHost }, { collagePromoPopup }] = await Promise.all([
    import('@/remote_ui/popups/popupHost'),
    import('@/home/promo/CollagePromo'),
  ])
  return popupHost().showPopup('collage_promo', 'home', { builtIn: collagePromoPopup })
}

/** Everything that the home can start, by the names that its controls, layouts and links use. */
export const homeActions = service(
  (): Readonly<Record<string, HomeAction>> => ({
    edit: logged('home_editor_tap', opening('page_editor_init', { ...fromGallery, isVideo: false })),
    cutVideo: logged('home_video_tap', opening('page_editor_init', { ...fromGallery, isVideo: true })),
    aiPhoto: logged('home_pshoot_tap', withAd(opening('page_init_avatars'))),
    aiCreate: logged(
      'home_aicrt_tap',
      withAd(() => pushPage(isPortraitLayout().value ? 'page_init_img_gen' : 'page_result_imgen')),
    ),
    aiVideoFilter: logged('home_aivid_tap', opening('page_init_aivideofilter')),
    motion: logged('home_motion_tap', withAd(entering('motionHome'))),
    collageEditor: logged('home_cedit_tap', openCollageEditor),
    vintagecam: ({ source }) => {
      logAnalyticsEvent('home_vcam_tap', typeof source === 'string' ? { source } : {})
      return entering('vintageCamera')({})
    },
    stylmo: logged('home_style_tap', opening('page_stylmo_home')),
    // These log their own taps.
    autoEnhance: entering('autoEnhance'),
    restoreOld: entering('restoreOld'),
    autoBackground: entering('autoBackground'),
    collageCard: logged('home_collage_tap', showCollagePromo),
    tutorial: logged('home_walk_tap', entering('walkthrough', showTour)),
    share: logged('home_app_share', shareApp),
    aiChat: logged('home_aichat_tap', opening('page_aichat')),
    openUrl: ({ url, title }) => openUrlAction(url, title),
    ...contentFeedActions(),
  }),
)

/** The events of the home's layout. */
export function handleHomeEvent(name: string, args: RouteArguments): void {
  if (name === 'navigate') {
    void navigateFromHome(args)
    return
  }
  if (name !== 'action') {
    logWarning(`rfw home fired unhandled event "${name}"`)
    return
  }
  const { id } = args
  if (typeof id === 'string' && Object.hasOwn(homeActions(), id)) void homeActions()[id]!(args)
  else logWarning(`rfw home fired unknown action "${id}"`)
}

export const openHomeTile = ({ page, tool }: HomeTile): Promise<void> =>
  openItemRoute({ path: page, params: tool ? { appState: tool } : {} })

/** Opens the photo editor with a tool, once a photo is picked. */
export const openEditorForJob = (tool: JobKind): Promise<unknown> =>
  pushPage('page_editor_init', { ...fromGallery, appState: tool, isVideo: false })
