import { useRef, useSyncExternalStore } from 'react'
import type { JobKind } from '@/app/jobKind'
import { pushPage } from '@/app/routing/pages'
import styles from '@/features/create_chat/create/RecentArtsStrip.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { backgroundJobs, isActive, isForVideo } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { artsFolder, loadFolderMedia } from '@/media/projects/folderMedia'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useLiveFolder } from '@/media/views/useLiveFolder'
import { projectsFolder } from '@/projects/projectFolder'

const shownArts = 3
const artJobs: ReadonlySet<string> = new Set<JobKind>(['imageGenerate', 'textAnimate'])

/** The last creations, and how far the next one is; a tap opens all of them. It takes no room before the first is asked for. */
export function RecentArtsStrip() {
  const texts = useTexts('common')
  const { makingYourPicture, workingOnYourVideo } = useTexts('io')
  const arts = useLiveFolder(projectsFolder, () => loadFolderMedia(artsFolder)) ?? []
  const waited = useWaitedShare(useSyncExternalStore(listenToJobs, lastExpectedEnd))
  if (!arts.length && waited === null) return null
  return (
    <button
      type="button"
      className={styles.strip}
      aria-label={arts.length ? texts.recentCreations : undefined}
      disabled={!arts.length}
      onClick={() => void pushPage('page_folder_displayer', { folderPath: artsFolder })}
    >
      <span key={arts.length} className={styles.row}>
        {arts
          .slice(0, shownArts)
          .reverse()
          .map((path) => (
            <span key={path} className={styles.art}>
              <Thumbnail src={path} />
            </span>
          ))}
        {waited !== null && <ProgressRing size={32} stroke={3} share={waited} />}
        {!arts.length && (runningArts().some(isForVideo) ? workingOnYourVideo : makingYourPicture)}
      </span>
    </button>
  )
}

const listenToJobs = (listener: () => void) => backgroundJobs().listen(listener)

const runningArts = () => backgroundJobs().jobs.filter((job) => isActive(job) && artJobs.has(job.featureName))

/** When the last of the running creations is expected, in milliseconds. */
function lastExpectedEnd(): number | null {
  const ends = runningArts().flatMap(({ expectedEnd }) => expectedEnd?.getTime() ?? [])
  return ends.length ? Math.max(...ends) : null
}

/** How much of the wait for `endMs` has passed, from the longest one seen; null without a wait. */
function useWaitedShare(endMs: number | null): number | null {
  const now = useSeconds(endMs !== null)
  const longest = useRef(0)
  if (endMs === null) return null
  const left = Math.max(0, Math.floor((endMs - now) / 1000))
  longest.current = Math.max(longest.current, left)
  return longest.current > 0 ? 1 - left / longest.current : 1
}
