import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { contentRoot } from '@/app/storage/storageRoot'
import { textsOf } from '@/l10n/useTexts'
import { setSelectedProject } from '@/projects/projectFolder'

type AutoToolName = Parameters<typeof import('@/features/portrait/quick_tools/QuickToolDialogs')['openAutoTool']>[0]

const openAutoTool = (name: AutoToolName) => async () =>
  (await import('@/features/portrait/quick_tools/QuickToolDialogs')).openAutoTool(name)

type PortraitPages = typeof import('@/features/portrait/pages/portraitPages')

const portraitPage = async (...args: Parameters<PortraitPages['buildPortraitPage']>) =>
  (await import('@/features/portrait/pages/portraitPages')).buildPortraitPage(...args)

export const logoMakerModule: FeatureModule = {
  key: 'logomaker',
  contributions: {
    jobKinds: ['logoGenerate'],
    jobTitles: { logoGenerate: () => textsOf('common').logoCreator },
    features: ['logoMaker'],
    featureTitles: { logoMaker: () => textsOf('common').logoCreator },
    featureOfJob: { logoGenerate: 'logoMaker' },
    projectOpeners: {
      logoMaker: async (projectDir) => void resetToPage('page_init_logo_maker', { projectDir }),
    },
    imageEndpoints: { logoGenerate: '/image/logo' },
    projectNames: { logoMaker: 'logoMaker' },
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
  contributions: {
    entrances: {
      autoEnhance: openAutoTool('enhance'),
      restoreOld: openAutoTool('restore'),
      autoBackground: openAutoTool('background'),
    },
    jobKinds: ['ageChanging', 'avatar', 'coupleChild', 'emotions', 'faceSwap', 'flow', 'littleFigure'],
    jobTitles: {
      avatar: () => textsOf('common').avatar,
      ageChanging: () => textsOf('avatars').ageChanger,
      littleFigure: () => textsOf('avatars').littleFigures,
      faceSwap: () => textsOf('common').faceSwap,
      coupleChild: () => textsOf('avatars').futureChild,
      emotions: () => textsOf('avatars').faceEmotions,
    },
    features: ['avatar', 'faceSwap'],
    featureTitles: { avatar: () => textsOf('common').avatar, faceSwap: () => textsOf('common').faceSwap },
    featureOfJob: {
      avatar: 'avatar',
      littleFigure: 'avatar',
      ageChanging: 'avatar',
      coupleChild: 'avatar',
      emotions: 'avatar',
      faceSwap: 'faceSwap',
    },
    notificationTypes: { avatar: 'avatarCreate' },
    imageEndpoints: {
      ageChanging: '/flow/run',
      avatar: '/image/avatarize',
      coupleChild: '/flow/run',
      emotions: '/flow/run',
      faceSwap: '/image/faceswap_single',
      flow: '/flow/run',
      littleFigure: '/flow/run',
    },
    projectNames: { avatar: 'avatar' },
    projectOpeners: {
      aiFilters: async (folder) =>
        (await import('@/features/portrait/quick_tools/QuickToolDialogs')).reopenAutoTool(folder),
      avatar: async (folder) => {
        await setSelectedProject(folder)
        void resetToPage(isPortraitLayout().value ? 'page_result_avatars' : 'page_init_avatars')
      },
      faceSwap: async (folder) =>
        void (isPortraitLayout().value
          ? resetToPage('page_faceswap', { projectDir: folder })
          : resetToPage('page_init_avatars', { avatar_faceswap_project: folder })),
    },
    featureByProjectName: {
      'little figure': 'avatar',
      'child maker': 'avatar',
      'age changer': 'avatar',
      'face swap': 'faceSwap',
    },
  },
  pages: {
    // Opens as the projects dialog that every feature uses, so there is no page to build.
    dialog_avatar_projects: async () => {
      const { startAvatars } = await import('@/features/portrait/avatars/avatarProject')
      void startAvatars()
      return null
    },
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
  handleLaunchLink: async (link) => (await import('@/features/portrait/avatars/avatarLinks')).openAvatarCategory(link),
  onWebSignInLink: async (link) => (await import('@/features/portrait/avatars/avatarLinks')).takeWebAvatar(link),
}
