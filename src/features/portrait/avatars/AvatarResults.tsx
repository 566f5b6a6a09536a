import { useEffect, useRef, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { editorFor, leadsSomewhere, openDoor } from '@/app/routing/doors'
import type { AvatarProject } from '@/features/portrait/avatars/avatarProject'
import { JobCover } from '@/generate/JobCover'
import { ResultCarousel } from '@/generate/ResultCarousel'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

/** Takes no jobs of other projects while none is selected. */
const noProject = 'none/'

const styleJobs: readonly JobKind[] = ['avatar', 'flow']
const pageJobs: readonly JobKind[] = ['ageChanging', 'coupleChild', 'emotions', 'littleFigure']

/**
 * What a project has made and is making, and which of it shows. Portrait pages work in the same projects: `besidePage`
 * leaves their jobs to the one that is open at the same time.
 */
export function useAvatarResults(project: AvatarProject | null, besidePage = false) {
  const results = useProjectResults(project?.folder)
  const feed = useJobFeed(besidePage ? styleJobs : [...styleJobs, ...pageJobs], {
    project: project?.folder ?? noProject,
  })
  const jobs = [...feed.failed, ...feed.running]
  const wheel = useRef<Wheel>(null)
  const [index, setIndex] = useState(0)

  // What is new shows: the newest result, or the place of the one that has just begun.
  const [made, waiting] = [results.length, jobs.length]
  const before = useRef({ made: 0, waiting: 0 })
  useEffect(() => {
    const { current: old } = before
    before.current = { made, waiting }
    if (waiting > old.waiting) wheel.current?.choose(made + waiting - 1)
    else if (made !== old.made) wheel.current?.choose(Math.max(0, made - 1))
  }, [made, waiting])
  return {
    results,
    jobs,
    photo: project?.source ?? null,
    wheel,
    index,
    setIndex,
    current: results[index] ?? null,
    count: made + waiting,
  }
}

interface AvatarCarouselProps {
  shown: ReturnType<typeof useAvatarResults>
  portrait: boolean
}

/** The results of a project in one row, with those on their way behind them. */
export function AvatarCarousel({ shown, portrait }: AvatarCarouselProps) {
  const { edit } = useTexts('common')
  const { results, jobs, photo, wheel, index, setIndex, current, count } = shown
  return (
    <ResultCarousel
      portrait={portrait}
      controller={wheel}
      media={results}
      extraCards={jobs.map((job) => <JobCover key={job.id} job={job} photo={photo} />)}
      initialIndex={Math.max(0, results.length - 1)}
      onChange={setIndex}
      previousDisabled={index === 0}
      nextDisabled={index + 1 >= count}
      onPrevious={() => wheel.current?.advance(-1)}
      onNext={() => wheel.current?.advance(1)}
      gap={portrait ? 12 : 60}
      bottomReserve={0}
      action={
        current &&
        leadsSomewhere(editorFor(current)) && (
          <IconButton icon="edit" surface="glass" label={edit} onClick={() => void openDoor(editorFor(current))} />
        )
      }
    />
  )
}
