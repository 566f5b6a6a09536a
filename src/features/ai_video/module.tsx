/*
 * Registers two features with the app, video filters and motion. Each module maps its project
 * kinds to the way they reopen, and its page ids to builders that import the page component when
 * it is first asked for. Most projects reopen by becoming the selected project and then resetting
 * to a result page; custom motion passes its folder as a page argument instead.
 */
import type { FeatureModule } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { aiVideoTools } from '@/features/ai_video/aiVideoTools'
import { projectNamed, readProjectConfig, setSelectedProject } from '@/projects/projectFolder'

/**
 * Both filter pages come from this one import, so opening the second does not load the module
 * again.
 */
const videoFilterPages = () => import('@/features/ai_video/VideoFilterPage')

export const aiVideoFilterModule: FeatureModule = {
  key: 'aivideofilter',
  tools: aiVideoTools,
  projects: {
    aiVideoFilter: {
      name: 'common.aiVideo',
      // The reset carries no folder, so the selection has to be stored before the page is built.
      open: async (folder) => {
        await setSelectedProject(folder)
        void resetToPage('page_result_aivideofilter')
      },
    },
  },
  pages: {
    page_init_aivideofilter: async () => {
      const { VideoFilterBrowsePage } = await videoFilterPages()
      return <VideoFilterBrowsePage />
    },
    page_result_aivideofilter: async (args) => {
      const { VideoFilterResultPage } = await videoFilterPages()
      return <VideoFilterResultPage {...args} />
    },
  },
  storageRoots: [contentRoot('packages/funnel_aivideofilter/assets/')],
}

/**
 * Shared by dance and face projects. MotionResultPage finds its project through the selection and
 * accepts just these two features.
 */
const openFaceMotion = async (folder: string) => {
  await setSelectedProject(folder)
  void resetToPage('page_motion_result')
}

export const motionModule: FeatureModule = {
  key: 'motion',
  entrances: {
    motionHome: async () => {
      const { MotionHomePage } = await import('@/features/ai_video/motion/MotionHomePage')
      return navigator().push({ name: 'motion/home', kind: 'page', content: <MotionHomePage /> })
    },
  },
  projects: {
    customMotion: {
      name: 'common.motion',
      setApart: true,
      // The selection stays untouched here; the page builder below turns projectDir into the
      // project.
      open: async (projectDir) => void resetToPage('page_custom_motion_result', { projectDir }),
    },
    danceMotion: { name: 'common.motion', setApart: true, open: openFaceMotion },
    faceMotion: { name: 'common.motion', setApart: true, open: openFaceMotion },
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
    page_motion_result: async (args) => {
      const { MotionResultPage } = await import('@/features/ai_video/motion/MotionResultPage')
      return <MotionResultPage {...args} />
    },
    page_custom_motion: async () => {
      const { CustomMotionPage } = await import('@/features/ai_video/CustomMotionPage')
      return <CustomMotionPage />
    },
    page_custom_motion_result: async ({ projectDir, prompt }) => {
      const { CustomMotionResultPage } = await import('@/features/ai_video/CustomMotionResultPage')
      const project = projectNamed(projectDir)
      // A prompt argument wins, even an empty one, since ?? passes over only null and undefined.
      // Otherwise the prompt saved in the project's config is used, if there is a project.
      const asked = prompt ?? (project && (await readProjectConfig(project))?.prompt)
      // The config value is not known to be text, so anything but a string becomes undefined.
      return <CustomMotionResultPage projectDir={project} prompt={typeof asked === 'string' ? asked : undefined} />
    },
  },
  storageRoots: [contentRoot('packages/funnel_motion/assets/'), contentRoot('assets/motion/')],
}
