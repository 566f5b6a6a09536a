/*
 * Maps page names to async builders that turn the arguments of a route into an element. Apart from
 * the maintenance page, a builder imports the code of its page when it is called, so that code is
 * not loaded with the start. Arguments come in untyped, so builders either check them here or hand
 * them on whole to the page's own code. `runBootstrap` gives both tables to `registerModules`,
 * next to the modules' own pages.
 */
import type { IncomingLink } from '@/app/routing/links/launchContext'
import type { AppPages } from '@/startup/appConfig'
import { MaintenancePage } from '@/startup/MaintenancePage'

/** Pages that no module can replace. */
export const corePages: AppPages = {
  page_init_base: async () => {
    const { HomePage } = await import('@/home/HomePage')
    return <HomePage />
  },
  // Imported at the top and not on demand: it can be shown without loading another file of code.
  page_maintenance: async () => <MaintenancePage />,
  // Only a real `true` counts as new. A missing argument or the text "true" opens the page as for
  // a known person.
  page_login: async ({ isNew }) => {
    const { LoginPage } = await import('@/accounts/pages/LoginPage')
    return <LoginPage isNew={isNew === true} />
  },
  // The cast checks nothing at run time. A missing link becomes `{ url: null }`, so the page gets
  // an object in either case.
  page_password_reset: async ({ deepLink }) => {
    const { ResetPasswordPage } = await import('@/accounts/pages/ResetPasswordPage')
    return <ResetPasswordPage deepLink={(deepLink as IncomingLink | undefined) ?? { url: null }} />
  },
  page_profile: async () => {
    const { ProfilePage } = await import('@/accounts/profile/ProfilePage')
    return <ProfilePage />
  },
  page_template_feed: async (args) => {
    const { buildTemplateFeed } = await import('@/accounts/profile/TemplateFeedPage')
    return buildTemplateFeed(args)
  },
  // Both must be texts, though an empty one passes. The check stands before the import, so a wrong
  // call fails without loading the page.
  page_webview: async ({ title, url }) => {
    if (typeof title !== 'string' || typeof url !== 'string')
      throw new TypeError('A web page needs a title and an address')
    const { WebViewPage } = await import('@/startup/WebViewPage')
    return <WebViewPage title={title} url={url} />
  },
  page_settings: async () => {
    const { SettingsPage } = await import('@/settings/SettingsPage')
    return <SettingsPage />
  },
  page_debug: async ({ openLogViewer }) => {
    const { DebugConsolePage } = await import('@/settings/console/DebugConsolePage')
    return <DebugConsolePage openLogViewer={openLogViewer === true} />
  },
  page_referral_status: async () => {
    const { ReferralPage } = await import('@/engagement/referrals/ReferralPage')
    return <ReferralPage />
  },
}

/** Further pages of the app itself. */
export const appPages: AppPages = {
  page_init_enhancer: async () => {
    const { EnhancerPage } = await import('@/features/portrait/quick_tools/Enhancer')
    return <EnhancerPage />
  },
  page_init_face_emotions: async () => {
    const { FaceEmotionsPage } = await import('@/features/portrait/quick_tools/FaceEmotions')
    return <FaceEmotionsPage />
  },
  // The arguments are spread into the dialog's props unchecked, so their names have to match those
  // props.
  dialog_init_remove_background: async (args) => {
    const { BackgroundRemoverDialog } = await import('@/features/portrait/quick_tools/QuickToolDialogs')
    return <BackgroundRemoverDialog {...args} />
  },
  dialog_init_enhancer: async (args) => {
    const { EnhancerDialog } = await import('@/features/portrait/quick_tools/QuickToolDialogs')
    return <EnhancerDialog {...args} />
  },
  // These three modules export functions that build the page from the arguments, so there is no
  // component to render here.
  page_folder_displayer: async (args) => (await import('@/media/projects/FolderViewPage')).buildFolderDisplayer(args),
  page_folder_displayer_2: async (args) => (await import('@/media/projects/FolderViewPage')).buildFolderGrid(args),
  page_template_trim: async (args) => (await import('@/media/pick/TrimPage')).buildTrimPage(args),
}
