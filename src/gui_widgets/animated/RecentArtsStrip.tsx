import { useRef, useState } from 'react'
import { service } from '@/app/environment'
import { pushPage } from '@/app/routing/pages'
import styles from '@/gui_widgets/animated/RecentArtsStrip.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** The newest creations, and when the running one is expected. Whoever follows the jobs keeps them up to date. */
export const recentArts = service(() => ({
  paths: new ValueNotifier<readonly string[]>([]),
  expectedEndMs: new ValueNotifier<number | null>(null),
}))

const shownArts = 3

/** A floating strip with the last creations; a tap opens their folder. It goes when there are none. */
export function RecentArtsStrip() {
  const { paths, expectedEndMs } = recentArts()
  const all = useValue(paths)
  const waited = useWaitedShare(useValue(expectedEndMs))
  const texts = useTexts('common')
  // Kept while the strip leaves, so that it does not empty before it is gone.
  const [last, setLast] = useState(all)
  if (all.length > 0 && all !== last) setLast(all)
  const shown = (all.length > 0 ? all : last).slice(-shownArts)
  return (
    <button
      type="button"
      className={styles.strip}
      aria-label={texts.recentCreations}
      inert={all.length === 0}
      onClick={() => void pushPage('page_folder_displayer', { folderPath: 'arts/' })}
    >
      <span key={all.length} className={styles.row}>
        {shown.map((path) => (
          <span key={path} className={styles.art}>
            <MediaImage src={path} fit="cover" radius={12} />
          </span>
        ))}
        {waited !== null && <ProgressRing size={32} stroke={3} share={waited} />}
      </span>
    </button>
  )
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
