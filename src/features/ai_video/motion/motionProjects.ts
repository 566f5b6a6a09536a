import type { FeatureKind } from '@/app/features'
import { pushPage } from '@/app/routing/pages'
import { startProject } from '@/catalogue/itemProject'
import { textsOf } from '@/l10n/useTexts'
import { type FaceMode, pickSpecFor } from '@/media/pick/mediaPickSpec'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { openProject } from '@/projects/openProject'
import { listProjectsByFeature } from '@/projects/projectFolder'

/** Everything that the hub leads to makes films. */
const films: ReadonlySet<FeatureKind> = new Set([
  'faceMotion',
  'danceMotion',
  'customMotion',
  'imageMotion',
  'aiVideoFilter',
  'parallax',
])

/** Lists a person's films, each of which opens where it was made, and begins new ones. */
export const openMotionProjects = (): void =>
  void showProjectsScreen({
    title: textsOf('common').projects,
    featureKind: 'faceMotion',
    resolveKindPerEntry: true,
    listProjects: () => listProjectsByFeature(films),
    showClear: true,
    showRename: true,
    showNames: true,
    onAdd: (type) => void begin(type),
    onUse: (folder) => void openProject(folder),
  })

async function begin(type: string | null): Promise<void> {
  if (await startProject('faceMotion', type ? pickSpecFor(type as FaceMode) : undefined))
    await pushPage('page_motion_result')
}
