import styles from '@/generate/JobCover.module.css'
import { JobTile } from '@/generate/JobTile'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { backgroundJobs, isActive, type JobRecord, pictureOfJob } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'

interface JobCoverProps {
  job: JobRecord
  /** The photo or clip that the result is made of. */
  photo?: string | null
  /** Off where the page has its own way to give the job up. */
  cancels?: boolean
  onCancel?: () => void
}

/** Fills the place of a result that is on its way, or says there why none came. */
export const JobCover = ({ job, photo = pictureOfJob(job), cancels = true, onCancel }: JobCoverProps) => {
  const { cancel } = useTexts('common')
  const hasFailed = job.status === 'failed'
  return (
    <div className={styles.cover}>
      {photo && (
        <div className={styles.photo}>
          <Thumbnail src={photo} />
        </div>
      )}
      <div className={`${styles.tile} ${hasFailed ? styles.failed : ''}`}>
        <JobTile job={job} ground={photo ? 'picture' : 'surface'} aspectRatio={hasFailed ? 0 : 1} />
      </div>
      {cancels && isActive(job) && !job.onDevice && (
        <IconButton
          icon="cancel"
          label={cancel}
          size={40}
          iconSize={18}
          surface="glass"
          className={styles.cancel}
          onClick={() => {
            void backgroundJobs().cancelJob(job.id)
            onCancel?.()
          }}
        />
      )}
    </div>
  )
}
