/*
 * Turns an incoming link into an open editor page: the name from the query is checked, the picture
 * is moved out of the shared folder, and the page starts with its new path. The result tells
 * whether the link was about a shared picture, so one that is refused or missing still gives true.
 */
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import { resetToPage } from '@/app/routing/pages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { textsOf } from '@/l10n/useTexts'

/** Where pictures lie that another app has shared with this one. */
const sharedFolder = 'SharedImages/'

/** Opens a picture in the editor that another app has shared. */
export async function openSharedImage({ query }: IncomingLink): Promise<boolean> {
  const { shared_image: name } = query
  const fail = (reason: string) => logAnalyticsEvent('media_inbox_fail', { reason })
  if (query.shared_image_failed !== undefined) {
    fail('unreadable')
    showOverlayToast(textsOf('common').couldNotOpenThatPhoto, { type: 'error' })
    return true
  }
  if (name === undefined) return false
  const { files } = platform()
  // The name becomes part of a path, so it may not be empty, start with a dot or hold a slash or
  // backslash: a.jpg passes, ../a.jpg does not.
  if (!/^[^./\\][^/\\]*$/.test(name)) {
    logWarning(`Shared-image link rejected, not a bare file name: ${name}`)
    fail('bad_name')
  } else if (!files.has(sharedFolder + name)) {
    logWarning(`Shared image no longer in the hand-over container: ${name}`)
    fail('missing')
  } else {
    const imagePathIn = `shared_${name}`
    await files.move(sharedFolder + name, imagePathIn)
    logAnalyticsEvent('media_file_pick', { type: 'image', source: 'share_target' })
    void resetToPage('page_editor_init', { isVideo: false, imagePathIn })
  }
  return true
}
