import { platform, service } from '@/app/environment'
import { launchExternalUrl, openSiblingCollageAppStore } from '@/app/externalLinks'
import { flavour } from '@/app/flavour'
import { pushPage } from '@/app/routing/pages'
import type { Values } from '@/remote_ui/view/liveValues'

type PopupAction = (args: Values) => unknown

interface PopupHooks {
  /** What layouts may ask for by name. */
  actions: Record<string, PopupAction>
  rateApp: (page: string, placement: string) => unknown
  requestNotificationPermission: () => unknown
  /** Whether a tour points at something on the screen. */
  isTourStepOnScreen: () => boolean
  /** Whether this run is the first one of an installed version. */
  isNewVersion: () => boolean
}

/** What popups use of folders that are built on this one. Their owners enter themselves here at the start. */
export const popupHooks = service(
  (): PopupHooks => ({
    actions: {
      onbAvatars: () => pushPage('page_init_avatars'),
      onbEditor: () => pushPage('page_editor_init', { imageSource: 'gallery', isVideo: false }),
      collageStore: openSiblingCollageAppStore,
    },
    rateApp: () => launchExternalUrl(flavour.storeListing),
    requestNotificationPermission: () => platform().permissions.request('notifications'),
    isTourStepOnScreen: () => false,
    isNewVersion: () => false,
  }),
)
