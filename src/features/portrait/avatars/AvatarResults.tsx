import type { JobKind } from '@/app/jobKind'
import type { AvatarProject } from '@/features/portrait/avatars/avatarProject'
import { useProjectCarousel } from '@/generate/ProjectCarousel'

const styleJobs: readonly JobKind[] = ['avatar', 'flow']
const pageJobs: readonly JobKind[] = ['ageChanging', 'coupleChild', 'emotions', 'littleFigure']

/**
 * What a project has made and is making, and which of it shows. Portrait pages work in the same projects: `besidePage`
 * leaves their jobs to the one that is open at the same time.
 */
export const useAvatarResults = (project: AvatarProject | null, besidePage = false) =>
  useProjectCarousel(project?.folder, besidePage ? styleJobs : [...styleJobs, ...pageJobs], { photo: project?.source })
