import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { textsOf } from '@/l10n/useTexts'

type PortraitPages = typeof import('@/features/portrait/pages/portraitPages')

const portraitPage = async (...args: Parameters<PortraitPages['buildPortraitPage']>) =>
  (await import('@/features/portrait/pages/portraitPages')).buildPortraitPage(...args)

export const logoMakerModule: FeatureModule = {
  key: 'logomaker',
  contributions: {
    jobKinds: ['logoGenerate'],
    features: ['logoMaker'],
    imageEndpoints: { logoGenerate: '/image/logo' },
    projectNames: { logoMaker: 'logoMaker' },
  },
  pages: {
    page_init_logo_maker: async () => {
      const { LogoMakerPage } = await import('@/features/portrait/logo_maker/LogoMakerPage')
      return <LogoMakerPage />
    },
  },
}

export const avatarsModule: FeatureModule = {
  key: 'avatars',
  contributions: {
    jobKinds: ['ageChanging', 'avatar', 'coupleChild', 'emotions', 'faceSwap', 'flow', 'littleFigure'],
    jobTitles: {
      avatar: () => textsOf('common').avatar,
      ageChanging: () => textsOf('avatars').ageChanger,
      littleFigure: () => textsOf('avatars').littleFigures,
      faceSwap: () => textsOf('common').faceSwap,
    },
    features: ['avatar', 'faceSwap'],
    featureTitles: { avatar: () => textsOf('common').avatar, faceSwap: () => textsOf('common').faceSwap },
    featureOfJob: {
      avatar: 'avatar',
      littleFigure: 'avatar',
      ageChanging: 'avatar',
      coupleChild: 'avatar',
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
    featureByProjectName: {
      'little figure': 'avatar',
      'child maker': 'avatar',
      'age changer': 'avatar',
      'face swap': 'faceSwap',
    },
  },
  pages: {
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
