/*
 * Shows the media of one folder in two ways: as a grid whose tiles open a popup, or as a pager
 * with one large medium after another. Two builders turn untyped route arguments into these pages.
 * Both pages read their list from useLiveFolder, where null stands for a list still to come, and
 * share FolderFrame for the bar and the loading state. Files still being made are tiles with a
 * progress ring in the grid and are left out of the pager.
 */
import { useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import type { RouteArguments } from '@/app/routing/pages'
import { usePortraitLayout } from '@/app/screen'
import { ResultAppBar } from '@/gui_widgets/bars/ResultAppBar'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { Fetching, ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { showFolderFile } from '@/media/projects/FolderFileDialog'
import styles from '@/media/projects/FolderPages.module.css'
import { isInProgressFolder, loadFolderMedia, watchedFolder } from '@/media/projects/folderMedia'
import { isVideo } from '@/media/projects/projectsState'
import { showZoomed } from '@/media/views/showZoomed'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useLiveFolder } from '@/media/views/useLiveFolder'

interface FolderPageProps {
  folder: string
  /** A file to open at once. */
  selected?: string
}

/** The media of a folder as a grid that grows while jobs write into it. */
function FolderViewPage({ folder, selected }: FolderPageProps) {
  const texts = useTexts('common')
  const columns = usePortraitLayout() ? 2 : 5
  const files = useLiveFolder(watchedFolder(folder), () => loadFolderMedia(folder))
  useEffect(() => logScreenView('folder_view'), [])
  // Opens the popup 300 ms after the page appears. The cleanup cancels a timer that is still
  // running when the page goes away or its arguments change, so no popup for the old file comes up
  // late.
  useEffect(() => {
    if (!selected) return
    const timer = setTimeout(() => void showFolderFile(folder, selected), 300)
    return () => clearTimeout(timer)
  }, [folder, selected])
  // While files is null the expression below picks the empty state, but FolderFrame shows its
  // loading sign instead of the children, so the person sees "nothing here" only for a list that
  // was loaded and is empty.
  return (
    <FolderFrame loading={files === null}>
      {files?.length ? (
        <div className={styles.grid} style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
          {files.map((path) => (
            <FolderFileTile key={path} path={path} onOpen={() => void showFolderFile(folder, path)} />
          ))}
        </div>
      ) : (
        <EmptyState icon="folder" title={texts.nothingHereYet} />
      )}
    </FolderFrame>
  )
}

function FolderFileTile({ path, onOpen }: { path: string; onOpen: () => void }) {
  const texts = useTexts('common')
  const { workingOnYourPhoto, workingOnYourVideo } = useTexts('io')
  // A file in the making gets no button, so a tap on it opens nothing. One that ends in .txt is no
  // picture to make a thumbnail of, so the logo takes its place.
  if (isInProgressFolder(path))
    return (
      <div className={`${styles.tile} ${styles.coming}`}>
        {path.endsWith('.txt') ? <img src="/assets/logo/logo.png" alt="" /> : <Thumbnail src={path} size="large" />}
        <span className={styles.veil}>
          <ProgressRing size={32} />
          {isVideo(path) ? workingOnYourVideo : workingOnYourPhoto}
        </span>
      </div>
    )
  // The video part is a sibling of the button, not its child, because it holds a play button of
  // its own and HTML does not allow a button inside another.
  return (
    <div className={styles.tile}>
      <button type="button" className={styles.open} aria-label={texts.seeDetails} onClick={onOpen}>
        {!isVideo(path) && <Thumbnail src={path} size="large" />}
      </button>
      {isVideo(path) && <VideoTile path={path} />}
    </div>
  )
}

/** Stands above the tile's own button and lets taps beside its play button through. It gets a player when it is tapped. */
function VideoTile({ path }: { path: string }) {
  const texts = useTexts('common')
  // Never set back to false: once started, the player stays until the tile leaves the grid.
  const [started, setStarted] = useState(false)
  return (
    <div className={styles.video}>
      <Thumbnail src={path} size="large" />
      {started ? (
        <MediaImage src={path} fit="cover" showPlayButton autoPlay looping />
      ) : (
        <IconButton icon="play" label={texts.play} size={52} surface="glass" onClick={() => setStarted(true)} />
      )}
    </div>
  )
}

/** The same media one at a time, each as large as the page; a swipe leads to the next. */
function FolderAltPage({ folder, selected }: FolderPageProps) {
  useEffect(() => logScreenView('folder_alt'), [])
  // The filter runs on each load, so a file joins the pager once its path no longer counts as in
  // progress. A folder with nothing but unfinished files shows the empty state here, though the
  // grid has tiles for them.
  const files = useLiveFolder(watchedFolder(folder), async () =>
    (await loadFolderMedia(folder)).filter((path) => !isInProgressFolder(path)),
  )
  const texts = useTexts('common')
  const { zoomIn } = useTexts('editor')
  return (
    <FolderFrame loading={files === null}>
      {files?.length ? (
        <div className={styles.pager}>
          {files.map((path) => (
            <div
              key={path}
              className={styles.single}
              ref={(page) => {
                // React calls an inline ref again after every render. Without the mark on the
                // element, each new file in the folder would pull the person back to the selected
                // page after they had swiped on.
                if (path === selected && page && !page.dataset.shown) page.scrollIntoView()
                if (page) page.dataset.shown = 'true'
              }}
            >
              {isVideo(path) ? (
                <MediaImage src={path} fit="contain" muted={false} />
              ) : (
                <button type="button" className={styles.zoom} aria-label={zoomIn} onClick={() => void showZoomed(path)}>
                  <MediaImage src={path} fit="contain" width="100%" height="100%" />
                </button>
              )}
            </div>
          ))}
        </div>
      ) : (
        <EmptyState icon="folder" title={texts.nothingHereYet} />
      )}
    </FolderFrame>
  )
}

function FolderFrame({ loading, children }: { loading: boolean; children: React.ReactNode }) {
  const texts = useTexts('common')
  return (
    <div className={styles.page}>
      <ResultAppBar title={texts.gallery} backIcon="back_arrow" />
      <div className={styles.body}>{loading ? <Fetching label={texts.opening} /> : children}</div>
    </div>
  )
}

/**
 * Route arguments can hold anything: a value that is not a string, or is an empty one, counts as
 * absent.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** The folder's grid, or with a file to show all its media in large; nothing without a folder. */
export function buildFolderDisplayer({ folderPath, selectedImagePath }: RouteArguments) {
  const [folder, selected] = [textOf(folderPath), textOf(selectedImagePath)]
  if (!folder) return null
  return selected ? <FolderAltPage folder={folder} selected={selected} /> : <FolderViewPage folder={folder} />
}

/** The folder's grid, with a file to show in front of it. */
export function buildFolderGrid({ folderPath, selectedImagePath }: RouteArguments) {
  const folder = textOf(folderPath)
  return folder ? <FolderViewPage folder={folder} selected={textOf(selectedImagePath)} /> : null
}
