import styles from '@/generate/JobCover.module.css'
import { JobTile, type JobTileProps } from '@/generate/JobTile'
import { pictureOfJob } from '@/jobs/backgroundJobs'
import { Thumbnail } from '@/media/views/Thumbnail'

interface JobCoverProps extends Pick<JobTileProps, 'job' | 'onCancel'> {
  /** The photo or clip that the result is made of. */
  photo?: string | null
}

/** Fills the place of a result that is on its way, or says there why none came. */
export const JobCover = ({ job, photo = pictureOfJob(job), onCancel }: JobCoverProps) => {
  const hasFailed = job.status === 'failed'
  return (
    <div className={styles.cover}>
      {photo && (
        <div className={styles.photo}>
          <Thumbnail src={photo} />
        </div>
      )}
      <div className={`${styles.tile} ${hasFailed ? styles.failed : ''}`}>
        <JobTile job={job} ground={photo ? 'picture' : 'surface'} aspectRatio={hasFailed ? 0 : 1} onCancel={onCancel} />
      </div>
    </div>
  )
}
