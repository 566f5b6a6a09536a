import type { ComponentType, ReactNode } from 'react'
import { platform, service } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { pushPage } from '@/app/routing/pages'
import type { FlowPackage } from '@/remote_ui/packages/copies'
import type { Values } from '@/remote_ui/view/liveValues'
import type { LayoutFailure } from '@/remote_ui/view/RemoteLayoutView'

/** A popup of several screens, to be shown as pages that a person walks through. */
export interface PopupFlowProps {
  flow: FlowPackage
  data: Values
  /** Every event of the pages, also those that only move the flow. */
  onEvent: (name: string, args: Values) => void
  onFinish: () => void
  /** Shows while a page has no layout that works. */
  fallback: ReactNode
  onFailures: (failures: readonly LayoutFailure[]) => void
}

type PopupAction = (args: Values) => unknown

interface PopupHooks {
  /** Shows popups of several screens. Without it only those of a single screen can show. */
  flow: ComponentType<PopupFlowProps> | null
  /** What layouts may ask for by name. */
  actions: Record<string, PopupAction>
  rateApp: (page: string, placement: string) => unknown
  requestNotificationPermission: () => unknown
  /** Whether a tour points at something on the screen. */
  isTourStepOnScreen: () => boolean
  /** Whether this run is the first one of an installed version. */
  isNewVersion: () => boolean
}

const openStore = (address: string): void => void platform().handover.openUrl(address)

/** What popups use of folders that are built on this one. Their owners enter themselves here at the start. */
export const popupHooks = service(
  (): PopupHooks => ({
    flow: null,
    actions: {
      onbAvatars: () => pushPage('page_init_avatars'),
      onbEditor: () => pushPage('page_editor_init', { imageSource: 'gallery', isVideo: false }),
      collageStore: () => openStore(flavour.siblingStoreListing),
    },
    rateApp: () => openStore(flavour.storeListing),
    requestNotificationPermission: () => platform().permissions.request('notifications'),
    isTourStepOnScreen: () => false,
    isNewVersion: () => false,
  }),
)
