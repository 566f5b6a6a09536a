import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { aiVideoTools } from '@/features/ai_video/aiVideoTools'
import { setSelectedProject } from '@/projects/projectFolder'

export const aiVideoFilterModule: FeatureModule = {
  key: 'aivideofilter',
  tools: aiVideoTools,
  projects: { aiVideoFilter: { name: 'common.aiVideo' } },
  storageRoots: [contentRoot('packages/funnel_aivideofilter/assets/')],
}

export const motionModule: FeatureModule = {
  key: 'motion',
  projects: {
    customMotion: { name: 'common.motion', setApart: true },
    danceMotion: { name: 'common.motion', setApart: true },
    faceMotion: { name: 'common.motion', setApart: true },
    imageMotion: {
      name: 'common.motion',
      setApart: true,
      open: async (folder) => {
        await setSelectedProject(folder)
        void resetToPage('page_picture_motion', { loadProject: true })
      },
    },
  },
  pages: {
    page_picture_motion: async (args) => {
      const { PictureMotionPage } = await import('@/features/ai_video/PictureMotionPage')
      return <PictureMotionPage {...args} />
    },
  },
  storageRoots: [contentRoot('packages/funnel_motion/assets/')],
}
