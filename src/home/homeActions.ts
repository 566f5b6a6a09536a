import { service } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { flavour } from '@/app/flavour'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { type Door, leadsSomewhere, openDoor } from '@/app/routing/doors'
import { pushPage, type RouteArguments } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { contentFeedActions } from '@/catalogue/contentFeeds'
import { doorOfTool } from '@/home/quickEdit'
import type { HomeTile } from '@/home/sections'
import { navigateFromHome, openPageFromHome } from '@/remote_ui/view/navigation'
import { openUrlAction } from '@/remote_ui/view/openUrl'
import { shareApp } from '@/settings/shareApp'

type HomeAction = (args: RouteArguments) => unknown

const fromGallery = { imageSource: 'gallery' }

/** Where the home's controls lead, by the actions that open them. */
const doors = {
  edit: ['page_editor_init', { ...fromGallery, isVideo: false }],
  cutVideo: ['page_editor_init', { ...fromGallery, isVideo: true }],
  aiPhoto: ['page_init_avatars'],
  aiCreate: ['page_init_img_gen'],
  aiVideoFilter: ['page_init_aivideofilter'],
  motion: 'motionHome',
  // The key alone asks for a collage; without paths the editor lets the person choose the photos.
  collageEditor: [
    'page_editor_init',
    { isVideo: false, imagePathsIn: null, collageInitConfig: { margin: 0.95, spacing: 0.36, corner: 0.3 } },
  ],
  vintagecam: 'vintageCamera',
  stylmo: ['page_stylmo_home', { isFull: true }],
  autoEnhance: 'autoEnhance',
  restoreOld: 'restoreOld',
  autoBackground: 'autoBackground',
  aiChat: ['page_aichat'],
} as const satisfies Record<string, Door>

const logged =
  (event: string, action: HomeAction): HomeAction =>
  (args) => {
    logAnalyticsEvent(event)
    return action(args)
  }

const opening =
  (name: keyof typeof doors): HomeAction =>
  () =>
    openDoor(doors[name])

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
  const walkthrough = appRegistry().entrances.get('walkthrough')
  if (walkthrough) return walkthrough()
  const { popupHost } = await import('@/remote_ui/popups/popupHost')
  return popupHost().showPopup('onb_tour', 'home')
}

/** Announces the sibling app for collages. Without a store page for it, collages are made here. */
async function showCollagePromo(): Promise<unknown> {
  if (!flavour.siblingStoreListing) return openDoor(doors.collageEditor)
  const [{ popupHost }, { collagePromoPopup }] = await Promise.all([
    import('@/remote_ui/popups/popupHost'),
    import('@/home/promo/CollagePromo'),
  ])
  return popupHost().showPopup('collage_promo', 'home', { builtIn: collagePromoPopup })
}

/** Everything that the home can start, by the names that its controls, layouts and links use. */
export const homeActions = service(
  (): Readonly<Record<string, HomeAction>> => ({
    edit: logged('home_editor_tap', opening('edit')),
    cutVideo: logged('home_video_tap', opening('cutVideo')),
    aiPhoto: logged('home_pshoot_tap', withAd(opening('aiPhoto'))),
    aiCreate: logged(
      'home_aicrt_tap',
      withAd(() => pushPage(isPortraitLayout().value ? 'page_init_img_gen' : 'page_result_imgen')),
    ),
    aiVideoFilter: logged('home_aivid_tap', opening('aiVideoFilter')),
    motion: logged('home_motion_tap', withAd(opening('motion'))),
    collageEditor: logged('home_cedit_tap', opening('collageEditor')),
    vintagecam: ({ source }) => {
      logAnalyticsEvent('home_vcam_tap', typeof source === 'string' ? { source } : {})
      return openDoor(doors.vintagecam)
    },
    stylmo: logged('home_style_tap', opening('stylmo')),
    // These log their own taps.
    autoEnhance: opening('autoEnhance'),
    restoreOld: opening('restoreOld'),
    autoBackground: opening('autoBackground'),
    collageCard: logged('home_collage_tap', showCollagePromo),
    tutorial: logged('home_walk_tap', showTour),
    share: logged('home_app_share', shareApp),
    aiChat: logged('home_aichat_tap', opening('aiChat')),
    openUrl: ({ url, title }) => openUrlAction(url, title),
    ...contentFeedActions(),
  }),
)

/** Whether a control with this action is shown: what the action opens has to be there. */
export const canRun = (action: string): boolean => {
  if (action === 'collageCard') return Boolean(flavour.siblingStoreListing) || canRun('collageEditor')
  return !Object.hasOwn(doors, action) || leadsSomewhere(doors[action as keyof typeof doors])
}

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

export function openHomeTile({ opens }: HomeTile): void {
  if (typeof opens === 'string') openTool(opens)
  else void openPageFromHome(...opens)
}

/** Begins with a photo, and the tool for it. */
export function openTool(tool: JobKind): void {
  const door = doorOfTool(tool)
  if (door) void openDoor(door)
}
