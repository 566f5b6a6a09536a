/*
 * Browses the app's files, one folder at a time, and opens a file according to its kind. The path
 * of the current folder is the state that drives the browser: going down sets it to the tapped
 * entry, going back sets it to the parent, and at the root going back closes the page. Images and
 * videos open in a popup, while other files get a page that shows text or says why it cannot.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { Card } from '@/gui_widgets/controls/Card'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { nameOf } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'
import { ConsolePage, openConsolePage } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/FileBrowserPage.module.css'
import { compareBrowserEntries, parentOf } from '@/settings/console/fileEntries'

/** Everything that the app keeps on this device. It changes nothing. */
export function FileBrowserPage() {
  const close = useClose()
  const [folder, setFolder] = useState('')
  // Listed anew on every draw, with no copy in state, so changing the folder is enough to show its
  // content. Nothing here listens for changes on disk.
  const entries = platform().files.list(folder).sort(compareBrowserEntries)
  // The folder test comes first, so a folder whose name ends like a picture's is still entered,
  // not previewed.
  const open = (entry: Entry) => {
    if (entry.folder) setFolder(entry.path)
    else if (isMedia(entry.path)) void showAppPopup(<MediaPreview path={entry.path} />)
    else void openConsolePage('file', <TextFileViewerPage path={entry.path} />)
  }
  return (
    <ConsolePage title={nameOf(folder) || 'Root'} onBack={() => (folder ? setFolder(parentOf(folder)) : close())}>
      {entries.map((entry) => (
        <Card key={entry.path} className={styles.entry} onClick={() => open(entry)}>
          {!entry.folder && mediaKindOf(entry.path) === 'image' ? (
            <span className={styles.picture}>
              <MediaImage src={entry.path} fit="cover" width="100%" height="100%" />
            </span>
          ) : (
            <AppIcon icon={entry.folder ? 'folder' : 'feedback'} size={32} label="" />
          )}
          <span className={styles.name}>{nameOf(entry.path)}</span>
          {!entry.folder && <span className={styles.size}>{entry.size.toLocaleString('en')} B</span>}
        </Card>
      ))}
      {entries.length === 0 && <p className={styles.none}>No files or folders</p>}
    </ConsolePage>
  )
}

/**
 * The fallback covers a path with no media kind: it matches neither name, and the file goes to the
 * text viewer.
 */
const isMedia = (path: string): boolean => ['image', 'video'].includes(mediaKindOf(path) ?? '')

/**
 * Serves both images and videos, fitted whole into the popup, whereas the thumbnails in the list
 * are cropped to fill their frame.
 */
function MediaPreview({ path }: { path: string }) {
  const close = useClose()
  return (
    <PopupCard className={styles.preview}>
      <header>
        <h2>{nameOf(path)}</h2>
        <IconButton icon="cancel" label="Close" onClick={() => close()} />
      </header>
      <div>
        <MediaImage src={path} fit="contain" width="100%" height="100%" />
      </div>
    </PopupCard>
  )
}

/**
 * Looks only at the end of the path, and case counts: notes.txt passes, notes.TXT and
 * notes.txt.bak do not.
 */
const isText = (path: string): boolean => /\.(txt|json|rfwtxt)$/.test(path)

/**
 * Draws one of three states: a failure wins over everything, undefined text means still loading,
 * and other text is shown. The test is against undefined because an empty file gives an empty
 * string, which must not leave the ring turning.
 */
function TextFileViewerPage({ path }: { path: string }) {
  const [failure, setFailure] = useState('')
  // With fatal set, bytes that are not valid UTF-8 throw, so a binary file with a text ending
  // shows an error in place of garbled characters.
  const read = async () => new TextDecoder('utf-8', { fatal: true }).decode(await platform().files.read(path))
  // An unsupported file hands over no reader, so its bytes are not fetched merely to be refused.
  const text = useLoaded(isText(path) ? read : null, [path], { failed: (error) => setFailure(String(error)) })
  // Gives the unsupported file its message, without which the page would show the ring, and wipes
  // the failure of an earlier path when the path changes.
  useEffect(() => setFailure(isText(path) ? '' : 'Unsupported file type'), [path])
  return (
    <ConsolePage title={nameOf(path)}>
      {failure ? (
        <p className={styles.none}>{failure}</p>
      ) : text === undefined ? (
        <ProgressRing size={32} label="Loading" />
      ) : (
        <pre className={styles.text}>{text}</pre>
      )}
    </ConsolePage>
  )
}
