/*
 * Finds the projects of the two AI create kinds, lists them on the projects screen, and turns a
 * project's config back into a form.
 */
import type { FeatureKind } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import { optionsFor } from '@/features/create_chat/create/options'
import type { CreateForm } from '@/features/create_chat/create/useCreateForm'
import { textsOf } from '@/l10n/useTexts'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { listProjectsByFeature, readProjectConfig } from '@/projects/projectFolder'

const kinds: ReadonlySet<FeatureKind> = new Set(['textToImage', 'textToVideo'])

export const hasAiCreateProjects = async (): Promise<boolean> => (await listProjectsByFeature(kinds)).length > 0

/** How the newest result of a project was asked for, as far as the project knows. */
export async function askedForm(project: string): Promise<CreateForm> {
  // Without a config the form gets an empty prompt and picture options; ratio and resolution are
  // defaults, whatever the result was made with.
  const { feature, prompt } = (await readProjectConfig(project)) ?? {}
  return { prompt: typeof prompt === 'string' ? prompt : '', options: optionsFor(feature === 'textToVideo'), style: 0 }
}

const openInNewPage = (folder: string) => void pushPage('page_result_imgen', { projectDir: folder })

/** Lists what AI create has made before; a chosen project opens. */
export function openAiCreateProjects(onUse: (folder: string) => void = openInNewPage): void {
  void showProjectsScreen({
    title: textsOf('common').aiCreate,
    featureKind: 'textToImage',
    resolveKindPerEntry: true,
    listProjects: () => listProjectsByFeature(kinds),
    onUse: (folder) => {
      // The list has to go before the callback runs: openInNewPage pushes a page, and a later pop
      // would take that page away instead of the list.
      navigator().pop()
      onUse(folder)
    },
  })
}
