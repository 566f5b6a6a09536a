import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logError } from '@/app/logging/log'

/** Opens an address outside the app. What cannot be opened is logged; the page that asked stays as it is. */
export function launchExternalUrl(address: string): void {
  if (!platform().handover.openUrl(address)) logError(`Failed to launch url: ${address}`)
}

/** A web app is updated by loading it again; in a store, by its page there. */
export function openStoreListing(): void {
  if (flavour.storeListing) launchExternalUrl(flavour.storeListing)
  else location.reload()
}

export const openSiblingCollageAppStore = (): void => launchExternalUrl(flavour.siblingStoreListing)
