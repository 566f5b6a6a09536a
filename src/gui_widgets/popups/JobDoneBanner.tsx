import { service } from '@/app/environment'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import styles from '@/gui_widgets/popups/JobDoneBanner.module.css'
import { dismissCurrentNotice, showBanner } from '@/gui_widgets/popups/notices'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface JobDoneBannerProps {
  /** Path of the result, or of what stands for it. */
  picture: string
  /** Opens the result; without it the banner only tells. */
  onOpen?: () => void
}

/** Tells that something that was left running is ready. */
function JobDoneBanner({ picture, onOpen }: JobDoneBannerProps) {
  const texts = useTexts('common')
  const { yourRequestIsDone } = useTexts('homepage')
  return (
    <div className={styles.card}>
      <span className={styles.picture}>
        <MediaImage src={picture} fit="cover" />
      </span>
      <div className={styles.text}>
        <KitText style="textStyle13" maxLines={2}>
          {yourRequestIsDone}
        </KitText>
        {onOpen && (
          <button
            type="button"
            className={styles.action}
            onClick={() => {
              dismissCurrentNotice()
              onOpen()
            }}
          >
            {texts.showProject}
          </button>
        )}
      </div>
      <IconButton icon="cancel" label={texts.dismiss} size={36} iconSize={18} onClick={dismissCurrentNotice} />
    </div>
  )
}

interface WatchedJob extends JobDoneBannerProps {
  id: string
  completed: boolean
  /** Whether a page shows its result anyway. */
  pageHandled: boolean
}

const announcedJobs = service(() => new Set<string>())

/**
 * Called whenever the list of jobs has changed: announces the first finished one that was not announced before. The
 * others follow with the next changes.
 */
export function announceFinishedJob(jobs: Iterable<WatchedJob>): void {
  const announced = announcedJobs()
  for (const { id, completed, pageHandled, ...banner } of jobs) {
    if (!completed || pageHandled || announced.has(id)) continue
    announced.add(id)
    showBanner({
      content: <JobDoneBanner key={id} {...banner} />,
      duration: 8000,
      position: 'top',
      verticalOffset: 10,
      horizontalMargin: 16,
    })
    return
  }
}
