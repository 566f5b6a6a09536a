import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import type { CreateForm } from '@/features/create_chat/create/useCreateForm'
import { textsOf } from '@/l10n/useTexts'

const textOr = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

const openAiCreateProject = async (projectDir: string) => void resetToPage('page_result_imgen', { projectDir })

export const aiCreateModule: FeatureModule = {
  key: 'aicreate',
  contributions: {
    jobKinds: ['imageGenerate', 'textAnimate'],
    jobTitles: { imageGenerate: () => textsOf('common').aiCreate, textAnimate: () => textsOf('common').aiCreate },
    features: ['textToImage', 'textToVideo'],
    featureTitles: { textToImage: () => textsOf('common').aiCreate },
    featureOfJob: { imageGenerate: 'textToImage' },
    notificationTypes: { textToImage: 'aiCreate' },
    imageEndpoints: { imageGenerate: '/flow/run', textAnimate: '/flow/run' },
    projectNames: { textToImage: 'aiCreate' },
    featureByProjectName: { 'ai create': 'textToImage' },
    projectOpeners: { textToImage: openAiCreateProject, textToVideo: openAiCreateProject },
  },
  pages: {
    page_init_img_gen: async ({ prompt }) => {
      const { AiCreateInputPage } = await import('@/features/create_chat/create/AiCreateInputPage')
      return <AiCreateInputPage prompt={textOr(prompt)} />
    },
    page_result_imgen: async ({ resultImagePath, projectDir, form }) => {
      const { AiCreateResultPage } = await import('@/features/create_chat/create/AiCreateResultPage')
      return (
        <AiCreateResultPage
          resultPath={textOr(resultImagePath)}
          project={textOr(projectDir)}
          start={form as CreateForm | undefined}
        />
      )
    },
  },
  storageRoots: [contentRoot('packages/funnel_aicreate/assets/imgen/')],
}

export const aiChatModule: FeatureModule = {
  key: 'aichat',
  contributions: {
    jobKinds: ['aiChatEdit'],
    jobTitles: { aiChatEdit: () => textsOf('aichat').aiChat },
    features: ['aiChatEdit'],
    featureTitles: { aiChatEdit: () => textsOf('aichat').aiChat },
    featureOfJob: { aiChatEdit: 'aiChatEdit' },
    imageEndpoints: { aiChatEdit: '/flow/run' },
    videoEndpoints: { aiChatEdit: '/flow/run' },
    projectOpeners: {
      aiChatEdit: async (projectDir) => void resetToPage('page_aichat', { projectDir }),
    },
  },
  pages: {
    page_aichat: async ({ projectDir }) => {
      const { AiChatPage } = await import('@/features/create_chat/chat/AiChatPage')
      return <AiChatPage project={textOr(projectDir)} />
    },
  },
  handleLaunchLink: async (link) => (await import('@/features/create_chat/chat/chatLink')).openChatProject(link),
}
