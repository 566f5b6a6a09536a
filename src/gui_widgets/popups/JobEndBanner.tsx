import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import styles from '@/gui_widgets/popups/JobEndBanner.module.css'
import { dismissCurrentNotice, showBanner } from '@/gui_widgets/popups/notices'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface JobEndBannerProps {
  /** Path of the result, or of what stands for it. */
  picture?: string
  /** Why there is no result. */
  failure?: string
  /** Says what is there, in place of the usual words. */
  news?: string
  /** Opens the result; without it the banner only tells. */
  onOpen?: () => void
  /** What opening it is called, where it is not the project. */
  action?: string
}

/** Tells how something ended that was left running. */
function JobEndBanner({ picture, failure, news, onOpen, action }: JobEndBannerProps) {
  const texts = useTexts('common')
  const { yourRequestIsDone } = useTexts('homepage')
  return (
    <div className={styles.card}>
      {picture && (
        <span className={styles.picture}>
          <MediaImage src={picture} fit="cover" />
        </span>
      )}
      <div className={styles.text}>
        <KitText style="textStyle13" maxLines={failure ? 4 : 2}>
          {failure ?? news ?? yourRequestIsDone}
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
            {action ?? texts.showProject}
          </button>
        )}
      </div>
      <IconButton icon="cancel" label={texts.dismiss} size={36} iconSize={18} onClick={dismissCurrentNotice} />
    </div>
  )
}

/** Shows it above every page. */
export const showJobEnd = ({ id, ...banner }: JobEndBannerProps & { id: string }): void =>
  showBanner({
    content: <JobEndBanner key={id} {...banner} />,
    untouchedMs: 8000,
    position: 'top',
    // Below the page's bar, whose buttons stay within reach.
    verticalOffset: 58,
    horizontalMargin: 16,
  })
