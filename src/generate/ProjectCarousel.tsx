import { useEffect, useRef, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { editorFor, leadsSomewhere, openDoor } from '@/app/routing/doors'
import { type MediaKind, mediaKindOf } from '@/app/storage/mediaKind'
import { FittedFrame } from '@/generate/FittedFrame'
import { JobCover } from '@/generate/JobCover'
import { ResultCarousel } from '@/generate/ResultCarousel'
import { noProject, useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

/** Also in a flat shape there is room to say what is going on. */
const leastCover = 180

interface Shown {
  /** The photo or clip that the project's results are made of. */
  photo?: string | null
  media?: readonly MediaKind[]
  onPage?: () => void
}

/** What a project has made and is making with these kinds of jobs, and which of it shows. */
export function useProjectCarousel(
  project: string | null | undefined,
  kinds: readonly JobKind[],
  { photo = null, media, onPage }: Shown = {},
) {
  const results = useProjectResults(project, media)
  const feed = useJobFeed(kinds, { project: project ?? noProject })
  const jobs = [...feed.failed, ...feed.running]
  const wheel = useRef<Wheel>(null)
  const [chosen, setChosen] = useState<number | null>(null)
  const index = chosen ?? Math.max(0, results.length - 1)

  // What is new shows: the newest result, or the place of the one that has just begun.
  const [made, waiting] = [results.length, jobs.length]
  const before = useRef({ made: 0, waiting: 0 })
  useEffect(() => {
    const { current: old } = before
    before.current = { made, waiting }
    if (waiting <= old.waiting && made === old.made) return
    const newest = Math.max(0, (waiting > old.waiting ? made + waiting : made) - 1)
    wheel.current?.choose(newest)
    // A carousel that stands there already tells of no change.
    setChosen(newest)
  }, [made, waiting])
  return {
    results,
    jobs,
    photo,
    wheel,
    index,
    setIndex: (next: number) => {
      setChosen(next)
      onPage?.()
    },
    current: results[index] ?? null,
    count: made + waiting,
  }
}

interface ProjectCarouselProps {
  shown: ReturnType<typeof useProjectCarousel>
  portrait: boolean
}

/** The results of a project in one row, with those on their way behind them. */
export function ProjectCarousel({ shown, portrait }: ProjectCarouselProps) {
  const { edit } = useTexts('common')
  const { results, jobs, photo, wheel, index, setIndex, current, count } = shown
  const editor = current && editorFor(current, mediaKindOf(current) === 'video')
  return (
    <ResultCarousel
      portrait={portrait}
      controller={wheel}
      media={results}
      // What is on its way stands in the shape that it will most likely have: that of what it is made of.
      extraCards={jobs.map((job) => (
        <FittedFrame key={job.id} path={photo} least={leastCover}>
          <JobCover job={job} photo={photo} />
        </FittedFrame>
      ))}
      index={index}
      onChange={setIndex}
      previousDisabled={index === 0}
      nextDisabled={index + 1 >= count}
      onPrevious={() => wheel.current?.advance(-1)}
      onNext={() => wheel.current?.advance(1)}
      gap={portrait ? 12 : 60}
      bottomReserve={0}
      action={
        editor &&
        leadsSomewhere(editor) && (
          <IconButton icon="edit" surface="glass" label={edit} onClick={() => void openDoor(editor)} />
        )
      }
    />
  )
}
