import { useEffect } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import { ToolDialog, type ToolDialogProps } from '@/features/portrait/quick_tools/ToolDialog'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { procFolderOf, readProjectConfig } from '@/projects/projectFolder'

interface EntryProps {
  /** Without a photo the dialog asks for one as soon as it opens. */
  initialImagePath?: string
}

/** Cuts the person or thing out of a photo. */
export function BackgroundRemoverDialog({ initialImagePath: photo }: EntryProps) {
  const texts = useTexts('common')
  useEffect(() => logScreenView('bgrem_init'), [])
  return (
    <ToolDialog
      tool="backgroundImage"
      title={texts.removeBackground}
      doneText={texts.imageBackgroundRemoved}
      eventKey="bgrem"
      projectFeature="edit"
      resultFeature="edit"
      autoStart={{ photo: photo ?? null }}
    />
  )
}

/** Makes a photo larger and sharper. */
export function EnhancerDialog({ initialImagePath: photo }: EntryProps) {
  const texts = useTexts('common')
  useEffect(() => logScreenView('enh_init'), [])
  return (
    <ToolDialog
      tool="enhance"
      title={texts.autoEnhance}
      doneText={texts.photosQualityEnhanced}
      eventKey="enh"
      projectFeature="edit"
      resultFeature="aiFilters"
      autoStart={{ photo: photo ?? null }}
    />
  )
}

type AutoTool = Pick<ToolDialogProps, 'tool' | 'eventKey' | 'resultAction'> & {
  tapEvent: string
  title: 'removeBackground' | 'restoreOldPhotos' | 'autoEnhance'
}

/** The tools that home offers on one photo, without the editor. */
const autoTools = {
  background: {
    tapEvent: 'home_autobg_tap',
    tool: 'backgroundImage',
    title: 'removeBackground',
    eventKey: 'auto_background',
  },
  restore: {
    tapEvent: 'home_aresto_tap',
    tool: 'restoreOld',
    title: 'restoreOldPhotos',
    eventKey: 'auto_restore',
    resultAction: 'share',
  },
  enhance: { tapEvent: 'home_autoenh_tap', tool: 'enhance', title: 'autoEnhance', eventKey: 'auto_enhance' },
} as const satisfies Record<string, AutoTool>

/** Opens one of home's tools; ends when its dialog closes. */
export async function openAutoTool(name: keyof typeof autoTools): Promise<void> {
  logAnalyticsEvent(autoTools[name].tapEvent)
  await showAutoTool(autoTools[name])
}

/** Shows what a photo has become, or how far its tool is. */
export async function reopenAutoTool(project: string): Promise<void> {
  const config = await readProjectConfig(project)
  const request = Object.values(autoTools).find(({ tool }) => tool === config?.tool)
  navigator().popToFirst()
  if (request) await showAutoTool(request, project)
  else await pushPage('page_folder_displayer', { folderPath: procFolderOf(project) })
}

const showAutoTool = ({ tapEvent: _, title, ...request }: AutoTool, project?: string) =>
  showAppDialog(
    <ToolDialog
      {...request}
      project={project}
      title={textsOf('common')[title]}
      projectFeature="aiFilters"
      resultFeature="aiFilters"
    />,
    { routeName: request.eventKey },
  )
