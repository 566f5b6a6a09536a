import { jobKindByName } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import type { PageId } from '@/app/routing/pageId'
import { buildPage, pageIdForRoute, pageRouteName, pushPage, type RouteArguments } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import type { MediaItem } from '@/content/catalogue'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'

/** Pages that need more than a layout can give them. */
const refused: readonly PageId[] = [
  'page_folder_displayer',
  'page_folder_displayer_2',
  'page_password_reset',
  'page_webview',
  'page_splash',
  'page_template_trim',
  'page_stylmo_listing',
  'page_stylmo_style_upload',
  'page_stylmo_editor',
]

/** Portrait tools that the avatars page shows beside each other where there is room. */
const besideAvatars: readonly PageId[] = [
  'page_init_little_figures',
  'page_init_child_maker',
  'page_faceswap',
  'page_init_age_changer',
]

/** The "navigate" event of layouts: opens the page that "route" names. */
export async function navigateFromHome({ route, plain, appState }: RouteArguments): Promise<void> {
  const page = typeof route === 'string' ? pageIdForRoute(route) : null
  if (!page) {
    logWarning(`rfw home fired navigate to unknown route "${route}"`)
    return
  }
  if (refused.includes(page) || (plain === true && page === 'page_editor_init')) {
    logWarning(`rfw home fired navigate to refused route "${route}"`)
    return
  }
  if (plain === true) return openPageFromHome(page)
  await openRoutePage(page, route as string, appState)
}

/** Where a catalogue item leads. The app's own items may open any page; a path that names none opens nothing. */
export async function openItemRoute({ path, params }: NonNullable<MediaItem['route']>): Promise<void> {
  const page = pageIdForRoute(path)
  if (page) await openRoutePage(page, path, params.appState)
}

async function openRoutePage(page: PageId, route: string, appState: unknown): Promise<void> {
  const args: RouteArguments = {
    imageSource: 'gallery',
    isVideo: false,
    ...(typeof appState === 'string' && { appState: jobKindByName(appState) }),
  }
  if (!route.startsWith('dialog_')) return openPageFromHome(page, args)
  logAnalyticsEvent('home_route_nav', { route })
  await showPageAsPopup(...placeInLayout(page, args))
}

export async function openPageFromHome(id: PageId, args: RouteArguments = {}): Promise<void> {
  await pushPage(...placeInLayout(id, args))
}

const placeInLayout = (id: PageId, args: RouteArguments): [PageId, RouteArguments] =>
  !isPortraitLayout().value && besideAvatars.includes(id)
    ? ['page_init_avatars', { avatar_feature_route: id }]
    : [id, args]

/** Shows a page as a dialog above the current one; answers with what it is closed with. */
export async function showPageAsPopup<T>(id: PageId, args: RouteArguments = {}): Promise<T | undefined> {
  const content = await buildPage(id, args)
  if (content === null) return undefined
  return showAppPopup<T>(content, { routeName: pageRouteName(id), markDialogOpen: false })
}
