import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { resetToPage } from '@/app/routing/pages'
import { perCounter, type VideoProjectDocument } from '@/engine/film/film'
import { isSame } from '@/gui_editor_video/film/isSame'
import { readProjectHistory, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { askEither } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { procFolderOf } from '@/projects/projectFolder'

/** Lies beside an exported file, and tells the film that it shows. */
const exportedPath = (project: string): string => `${procFolderOf(project)}export_final.film`

/** The file is whole without it: nobody is told then that the film has changed. */
export async function noteExported(project: string, film: VideoProjectDocument): Promise<void> {
  const path = exportedPath(project)
  const text = writeProjectHistory({ all: [film], at: 0 })
  await platform()
    .files.write(path, text)
    .catch((error) => logWarning(`No "${path}"`, error))
}

/** All that somebody sees and hears of a film. */
const asShown = (film: VideoProjectDocument): VideoProjectDocument => ({
  ...film,
  ...perCounter(() => 0),
  ...{ description: '', createdAt: '', linkMode: false },
})

/** Whether a film has become another one since its file was written. */
export async function hasChangedSince(project: string): Promise<boolean> {
  const filmIn = async (path: string) => {
    const { all, at } = readProjectHistory(new TextDecoder().decode(await platform().files.read(path)))
    return all[at]
  }
  const paths = [exportedPath(project), projectStatePath(project)]
  if (!paths.every((path) => platform().files.has(path))) return false
  try {
    const [exported, now] = await Promise.all(paths.map(filmIn))
    return !exported || !now || !isSame(asShown(exported), asShown(now))
  } catch (error) {
    logWarning(`Nobody knows whether the export of ${project} is up to date`, error)
    return false
  }
}

/** Whether the exported file is what a person wants to have. Of a film that has changed they may make a new one. */
export async function mayHandOn(project: string): Promise<boolean> {
  if (!(await hasChangedSince(project))) return true
  const { exportIsOld, exportAnew, takeOldExport } = textsOf('video')
  const wantsNew = await askEither(exportIsOld, {
    confirmLabel: exportAnew,
    cancelLabel: takeOldExport,
    harmless: true,
  })
  if (wantsNew) void resetToPage('page_editor_load', { projectDir: project, exports: true })
  return wantsNew === false
}
