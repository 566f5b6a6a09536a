import type { FeatureKind } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import { textsOf } from '@/l10n/useTexts'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { listProjectsByFeature } from '@/projects/projectFolder'

const kinds: ReadonlySet<FeatureKind> = new Set(['textToImage', 'textToVideo'])

export const hasAiCreateProjects = async (): Promise<boolean> => (await listProjectsByFeature(kinds)).length > 0

const openInNewPage = (folder: string) => void pushPage('page_result_imgen', { projectDir: folder })

/** Lists what AI create has made before; a chosen project opens. */
export function openAiCreateProjects(onUse: (folder: string) => void = openInNewPage): void {
  void showProjectsScreen({
    title: textsOf('common').aiCreate,
    featureKind: 'textToImage',
    resolveKindPerEntry: true,
    listProjects: () => listProjectsByFeature(kinds),
    onUse: (folder) => {
      navigator().pop()
      onUse(folder)
    },
  })
}
