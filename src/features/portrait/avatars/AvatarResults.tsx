import type { JobKind } from '@/app/jobKind'
import { pickForItem } from '@/catalogue/openItem'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import styles from '@/features/portrait/avatars/AvatarResults.module.css'
import { type AvatarProject, changeAvatarPhoto } from '@/features/portrait/avatars/avatarProject'
import { ProjectCarousel, useProjectCarousel } from '@/generate/ProjectCarousel'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

const styleJobs: readonly JobKind[] = ['avatar', 'flow']
const pageJobs: readonly JobKind[] = ['ageChanging', 'coupleChild', 'emotions', 'littleFigure']

/**
 * What a project has made and is making, and which of it shows. Portrait pages work in the same projects: `besidePage`
 * leaves their jobs to the one that is open at the same time.
 */
export const useAvatarResults = (project: AvatarProject | null, besidePage = false) =>
  useProjectCarousel(project?.folder, besidePage ? styleJobs : [...styleJobs, ...pageJobs], { photo: project?.source })

interface AvatarResultsProps {
  project: AvatarProject | null
  shown: ReturnType<typeof useAvatarResults>
  portrait: boolean
  /** The chosen style: it says which photos are needed. */
  style?: MediaItem
}

/** What has become of the photos; until then the photo itself, or the way to one. */
export function AvatarResults({ project, shown, portrait, style }: AvatarResultsProps) {
  const { addPhoto } = useTexts('common')
  const { chooseAStyle, nowAddAPhoto, avatarTourHint } = useTexts('avatars')
  if (shown.count > 0) return <ProjectCarousel shown={shown} portrait={portrait} />
  return (
    <div className={styles.fill}>
      {project?.source ? (
        <MediaImage src={project.source} fit="contain" width="100%" height="100%" radius={20} />
      ) : (
        <EmptyState
          icon="effect"
          title={style ? nowAddAPhoto : chooseAStyle}
          text={style ? itemName(style) : avatarTourHint}
        >
          {!project && (
            <Button icon="gallery" onClick={() => void (style ? pickForItem('avatars', style) : changeAvatarPhoto())}>
              {addPhoto}
            </Button>
          )}
        </EmptyState>
      )}
    </div>
  )
}
