import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { textsOf } from '@/l10n/useTexts'
import { setSelectedProject } from '@/projects/projectFolder'

export const aiVideoFilterModule: FeatureModule = {
  key: 'aivideofilter',
  contributions: {
    jobKinds: ['aiVideoEdit'],
    jobTitles: { aiVideoEdit: () => textsOf('common').aiVideo },
    features: ['aiVideoFilter'],
    imageEndpoints: { aiVideoEdit: '/flow/run' },
    videoEndpoints: { aiVideoEdit: '/flow/run' },
  },
  storageRoots: [contentRoot('packages/funnel_aivideofilter/assets/')],
}

export const motionModule: FeatureModule = {
  key: 'motion',
  contributions: {
    jobKinds: ['aiVideoEdit', 'bodyAnimate', 'faceAnimate', 'flow', 'imageAnimate', 'matchWorkflow', 'textAnimate'],
    jobTitles: {
      faceAnimate: () => textsOf('common').motion,
      bodyAnimate: () => textsOf('common').motion,
      imageAnimate: () => textsOf('common').motion,
    },
    features: ['aiFilters', 'customMotion', 'danceMotion', 'faceMotion', 'imageMotion'],
    featureOfJob: {
      faceAnimate: 'faceMotion',
      bodyAnimate: 'faceMotion',
      imageAnimate: 'imageMotion',
      textAnimate: 'customMotion',
    },
    imageEndpoints: {
      aiVideoEdit: '/flow/run',
      bodyAnimate: '/flow/run',
      faceAnimate: '/flow/run',
      imageAnimate: '/flow/run',
      matchWorkflow: '/match/workflow',
      textAnimate: '/flow/run',
    },
    projectOpeners: {
      imageMotion: async (folder) => {
        await setSelectedProject(folder)
        void resetToPage('page_picture_motion', { loadProject: true })
      },
    },
    setApart: ['customMotion', 'danceMotion', 'faceMotion', 'imageMotion'],
  },
  pages: {
    page_picture_motion: async (args) => {
      const { PictureMotionPage } = await import('@/features/ai_video/PictureMotionPage')
      return <PictureMotionPage {...args} />
    },
  },
  storageRoots: [contentRoot('packages/funnel_motion/assets/')],
}
