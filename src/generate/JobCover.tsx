import styles from '@/generate/JobCover.module.css'
import { JobTile } from '@/generate/JobTile'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { type JobRecord, pictureOfJob } from '@/jobs/backgroundJobs'

interface JobCoverProps {
  job: JobRecord
  /** What the result is made of. */
  photo?: string | null
}

/** Fills the place of a result that is on its way, or says there why none came. */
export const JobCover = ({ job, photo = pictureOfJob(job) }: JobCoverProps) => {
  const hasFailed = job.status === 'failed'
  return (
    <div className={styles.cover}>
      {photo && (
        <div className={styles.photo}>
          <MediaImage src={photo} fit="cover" width="100%" height="100%" />
        </div>
      )}
      <div className={`${styles.tile} ${hasFailed ? styles.failed : ''}`}>
        <JobTile job={job} ground={photo ? 'picture' : 'surface'} aspectRatio={hasFailed ? 0 : 1} />
      </div>
    </div>
  )
}
