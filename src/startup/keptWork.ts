import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { untilNothingAsks } from '@/app/routing/untilNothingAsks'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { textsOf } from '@/l10n/useTexts'
import { nameOf } from '@/platform/filePaths'
import { galleryName, projectsFolder } from '@/projects/projectFolder'

const toldKey = 'shortStorageTold'

/**
 * Says what no browser says: a private window keeps files for a short while only, and drops them when it is left alone. People
 * hear of it with the first thing that they could lose, and once something is gone.
 */
export function watchKeptWork(): void {
  void tellLostWork().catch((error) => logError('Nobody knows whether projects are gone', error))
  if (runtimeStore().readCachedTyped(toldKey, 'flag')) return
  const { files } = platform()
  const stop = files.changes.listen((changes) => {
    if (!changes.some(({ path, kind }) => kind === 'written' && path.startsWith(projectsFolder))) return
    stop()
    void tellShortStorage().catch((error) => logError('Nobody knows whether this window keeps files', error))
  })
}

async function tellShortStorage(): Promise<void> {
  if (await platform().files.isLasting()) return
  showOverlayToast(textsOf('common').workStaysShortly)
  await runtimeStore().writeStored(toldKey, true)
}

/** The folders of projects stay where their files were dropped. */
async function tellLostWork(): Promise<void> {
  const { files } = platform()
  const empty = files
    .list(projectsFolder)
    .filter(({ path, folder }) => folder && nameOf(path) !== galleryName)
    .filter(({ path }) => files.list(path, true).every(({ folder }) => folder))
  if (!empty.length) return
  await milestones().pageHome.settled()
  await untilNothingAsks()
  await showMessageBar(textsOf('common').workIsGone)
  for (const { path } of empty) await files.remove(path)
}
