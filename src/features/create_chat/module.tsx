/*
 * Describes AI create and AI chat to the app: their tools, how a stored project opens, and a
 * builder for each page id. Page arguments arrive untyped, so the builders narrow most of them
 * before a component sees them. Components are imported inside the builders, which keeps this
 * module from loading them up front.
 */
import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import type { CreateForm } from '@/features/create_chat/create/useCreateForm'
import { chatTools, createTools } from '@/features/create_chat/createTools'

const textOr = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

const openAiCreateProject = async (projectDir: string) => void resetToPage('page_result_imgen', { projectDir })

export const aiCreateModule: FeatureModule = {
  key: 'aicreate',
  tools: createTools,
  projects: {
    textToImage: { name: 'common.aiCreate', oldNames: ['ai create'], open: openAiCreateProject },
    textToVideo: { name: 'common.aiCreate', open: openAiCreateProject },
  },
  pages: {
    page_init_img_gen: async ({ prompt, isVideo }) => {
      const { AiCreateInputPage } = await import('@/features/create_chat/create/AiCreateInputPage')
      // Just the boolean true selects video; the string "true" counts as a picture.
      return <AiCreateInputPage prompt={textOr(prompt)} isVideo={isVideo === true} />
    },
    page_result_imgen: async ({ resultImagePath, projectDir, form }) => {
      const { AiCreateResultPage } = await import('@/features/create_chat/create/AiCreateResultPage')
      const { askedForm } = await import('@/features/create_chat/create/projects')
      const project = textOr(projectDir)
      // A form handed over by the caller wins. The project's config is read only without one, and
      // with neither the page gets no start.
      return (
        <AiCreateResultPage
          resultPath={textOr(resultImagePath)}
          project={project}
          start={(form as CreateForm | undefined) ?? (project ? await askedForm(project) : undefined)}
        />
      )
    },
  },
  storageRoots: [contentRoot('packages/funnel_aicreate/assets/imgen/')],
}

export const aiChatModule: FeatureModule = {
  key: 'aichat',
  tools: chatTools,
  projects: {
    aiChatEdit: { name: 'aichat.aiChat', open: async (projectDir) => void resetToPage('page_aichat', { projectDir }) },
  },
  pages: {
    page_aichat: async ({ projectDir }) => {
      const { AiChatPage } = await import('@/features/create_chat/chat/AiChatPage')
      return <AiChatPage project={textOr(projectDir)} />
    },
  },
  handleLaunchLink: async (link) => (await import('@/features/create_chat/chat/chatLink')).openChatProject(link),
}
