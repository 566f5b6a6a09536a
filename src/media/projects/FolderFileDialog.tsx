/*
 * Shows one file of a folder in a popup, from which it can be enlarged, edited, reported or
 * deleted. Enlarging and editing close the popup and push a page. Deleting and reporting ask for
 * confirmation and then meet in remove, which deletes the file, closes the popup and tells the
 * person. The popup's close function is handed down to these helpers, so that it stays open until
 * the deletion has gone through.
 */
import { platform } from '@/app/environment'
import { submitBugReport } from '@/app/feedback'
import { logInfo } from '@/app/logging/log'
import { editorFor, leadsSomewhere } from '@/app/routing/doors'
import { pushPage } from '@/app/routing/pages'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { textsOf, useTexts } from '@/l10n/useTexts'
import styles from '@/media/projects/FolderPages.module.css'
import { isVideo } from '@/media/projects/projectsState'
import { deleteMediaFile } from '@/storage/storedFiles'

/** Shows one medium of a folder with what can be done with it. */
export const showFolderFile = (folder: string, path: string): Promise<unknown> =>
  showAppPopup(<FolderFileDialog folder={folder} path={path} />, { routeName: 'folder_file' })

function FolderFileDialog({ folder, path }: { folder: string; path: string }) {
  const texts = useTexts('common')
  const { report } = useTexts('homepage')
  const close = useClose()
  const aspectRatio = useAspect(path)
  // The popup is closed before the page is pushed, so that it is not left open around the new
  // page.
  const open = (page: 'page_folder_displayer' | 'page_editor_init', args: Record<string, unknown>) => {
    close()
    void pushPage(page, args)
  }
  return (
    <PopupCard padded={false} className={styles.dialog}>
      <div className={styles.media} style={{ aspectRatio }}>
        <MediaImage src={path} fit="cover" muted={false} />
        <div className={styles.corner}>
          <IconButton icon="report" label={report} surface="glass" onClick={() => reportFile(path, close)} />
          <IconButton
            icon="zoomIn"
            label={texts.expand}
            surface="glass"
            onClick={() => open('page_folder_displayer', { folderPath: folder, selectedImagePath: path })}
          />
        </div>
      </div>
      <div className={styles.actions}>
        {leadsSomewhere(editorFor(path, isVideo(path))) && (
          <Button
            icon={{ path: 'assets/icons/retouch.svg', package: 'gui_editor' }}
            onClick={() => open('page_editor_init', { imagePathIn: path, isVideo: isVideo(path) })}
          >
            {texts.edit}
          </Button>
        )}
        <Button icon="clear" onClick={() => deleteFile(path, close)}>
          {texts.delete}
        </Button>
      </div>
    </PopupCard>
  )
}

/** The proportions of a picture; a square while they are not known, or never will be. */
function useAspect(path: string): number {
  // A video passes null instead of a loader, so the codec is asked about pictures only. A picture
  // of 1200 by 800 gives 1.5.
  const size = useLoaded(isVideo(path) ? null : () => platform().codec.size(path), [path])
  return size ? size.width / size.height : 1
}

async function deleteFile(path: string, close: () => void): Promise<void> {
  const texts = textsOf('common')
  // Declining ends here, with the popup still open and the file untouched.
  if (!(await showWarningConfirm(texts.deleteThisContent, { confirmLabel: texts.delete }))) return
  await remove(path, close, texts.contentDeletedSuccessfully)
}

async function reportFile(path: string, close: () => void): Promise<void> {
  const texts = textsOf('common')
  if (!(await showWarningConfirm(texts.confirmReportImage))) return
  // The report goes out before the file is deleted, since it is given the path. Without a truthy
  // result the file is kept and the popup stays.
  if (!(await runWithBusyIndicator(() => submitBugReport(path)))) return
  logInfo('Image reported')
  await remove(path, close, texts.reportedThankYouForYourFeedback)
}

async function remove(path: string, close: () => void, message: string): Promise<void> {
  const done = await runWithBusyIndicator(async () => {
    await deleteMediaFile(path)
    // Only a deletion that did not throw reaches this true; a falsy outcome leaves the popup open
    // and shows no success message.
    return true
  })
  if (!done) return
  close()
  void showMessageBar(message, { success: true })
}
