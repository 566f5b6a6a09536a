/*
 * Registers the logo maker and the avatar features with the app: their pages, project types, tools
 * and link handlers. Dialogs and page components are imported inside the handlers, so their code
 * is loaded when it is first needed and not with this module. Opening a project leads to a page
 * that depends on the feature and, for avatars and face swaps, on the screen layout.
 */
import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { contentRoot } from '@/app/storage/storageRoot'
import { portraitTools } from '@/features/portrait/portraitTools'
import { setSelectedProject } from '@/projects/projectFolder'

/**
 * Taken from the function's own signature, so the names stay in step with it. A `typeof import`
 * exists for the type checker alone and loads nothing at run time.
 */
type AutoToolName = Parameters<typeof import('@/features/portrait/quick_tools/QuickToolDialogs')['openAutoTool']>[0]

/**
 * The outer call fixes the name while the module is set up; the dialogs are imported when the
 * returned function runs.
 */
const openAutoTool = (name: AutoToolName) => async () =>
  (await import('@/features/portrait/quick_tools/QuickToolDialogs')).openAutoTool(name)

type PortraitPages = typeof import('@/features/portrait/pages/portraitPages')

/**
 * Has the same parameters as `buildPortraitPage`, but imports its module first. Four pages below
 * share it and differ in the name they pass.
 */
const portraitPage = async (...args: Parameters<PortraitPages['buildPortraitPage']>) =>
  (await import('@/features/portrait/pages/portraitPages')).buildPortraitPage(...args)

export const logoMakerModule: FeatureModule = {
  key: 'logomaker',
  projects: {
    logoMaker: {
      name: 'common.logoCreator',
      // `void` drops the result of the navigation, so `open` does not wait for it.
      open: async (projectDir) => void resetToPage('page_init_logo_maker', { projectDir }),
    },
  },
  pages: {
    page_init_logo_maker: async (args) => {
      const { LogoMakerPage } = await import('@/features/portrait/logo_maker/LogoMakerPage')
      return <LogoMakerPage {...args} />
    },
  },
}

export const avatarsModule: FeatureModule = {
  key: 'avatars',
  tools: portraitTools,
  entrances: {
    autoEnhance: openAutoTool('enhance'),
    restoreOld: openAutoTool('restore'),
    autoBackground: openAutoTool('background'),
  },
  projects: {
    aiFilters: {
      name: 'common.autoTools',
      open: async (folder) => (await import('@/features/portrait/quick_tools/QuickToolDialogs')).reopenAutoTool(folder),
    },
    avatar: {
      name: 'common.aiPhoto',
      oldNames: ['little figure', 'child maker', 'age changer'],
      // The folder must be selected before the page opens, because it is not passed as an
      // argument. Portrait screens go to the results, wide ones to the main avatars page.
      open: async (folder) => {
        await setSelectedProject(folder)
        void resetToPage(isPortraitLayout().value ? 'page_result_avatars' : 'page_init_avatars')
      },
    },
    faceSwap: {
      name: 'common.faceSwap',
      oldNames: ['face swap'],
      // Here the folder does travel with the navigation, under a name that depends on the target:
      // `projectDir` for the page of its own, `avatar_faceswap_project` for the avatars page on
      // wide screens.
      open: async (folder) =>
        void (isPortraitLayout().value
          ? resetToPage('page_faceswap', { projectDir: folder })
          : resetToPage('page_init_avatars', { avatar_faceswap_project: folder })),
    },
  },
  pages: {
    // Opens as the projects dialog that every feature uses, so there is no page to build.
    dialog_avatar_projects: async () => {
      // `startAvatars` is started without waiting for it, and null is returned right away.
      const { startAvatars } = await import('@/features/portrait/avatars/avatarProject')
      void startAvatars()
      return null
    },
    // Page arguments are spread into props, so their names must match the props of the component.
    page_init_avatars: async (args) => {
      const { AvatarsPage } = await import('@/features/portrait/avatars/AvatarsPage')
      return <AvatarsPage {...args} />
    },
    page_result_avatars: async (args) => {
      const { AvatarResultsPage } = await import('@/features/portrait/avatars/AvatarResultsPage')
      return <AvatarResultsPage {...args} />
    },
    page_init_age_changer: (args) => portraitPage('ageChanger', args),
    page_init_child_maker: (args) => portraitPage('futureChild', args),
    page_init_little_figures: (args) => portraitPage('littleFigures', args),
    page_faceswap: (args) => portraitPage('faceSwap', args),
  },
  storageRoots: [contentRoot('packages/funnel_avatars/assets/')],
  // Both link handlers live in one module, which is loaded when the first link arrives.
  handleLaunchLink: async (link) => (await import('@/features/portrait/avatars/avatarLinks')).openAvatarCategory(link),
  onWebSignInLink: async (link) => (await import('@/features/portrait/avatars/avatarLinks')).takeWebAvatar(link),
}
