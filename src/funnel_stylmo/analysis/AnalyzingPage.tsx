/*
 * Has the chosen photo measured while it is on the screen, then replaces itself with the page of
 * results. The measuring leaves its answer in the shared try-on state, where the result pages read
 * it, so nothing is passed along. A failure shows a button that starts a new try. Leaving the page
 * or trying again aborts the run before, whose outcome is then ignored.
 */
import { useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { replacePage } from '@/app/routing/pages'
import styles from '@/funnel_stylmo/analysis/analysis.module.css'
import { keepMeasured, lookAtPhoto } from '@/funnel_stylmo/analysis/freeLook'
import { projectOfPhoto } from '@/funnel_stylmo/photoProjects'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { TryOnHeader, TryOnPageFrame } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'

/** So long somebody sees at least that their photo is looked at. */
const leastMs = 1000

/** Measures the photo, and leaves the answer with it. */
async function measure(photo: string, signal: AbortSignal): Promise<void> {
  // The clock starts before the work and is awaited after it, so the two overlap: work of 300 ms
  // is held for 700 ms more, work of 3 seconds for none.
  const shown = new Promise((resolve) => setTimeout(resolve, leastMs))
  // A photo measured before goes on without asking the backend again, after the shortest wait.
  if (!tryOnState().value.measured) {
    const { measured } = await lookAtPhoto(await projectOfPhoto(photo), { signal })
    // An answer without measurements counts as a failure, so that no result page opens with
    // nothing to show.
    if (!measured) throw new Error('The backend did not measure this photo')
    // Has to be done before this function ends, as the next page reads the state as soon as it
    // opens.
    await keepMeasured(photo, measured)
  }
  await shown
}

/** Shows the photo while it is measured. */
export function AnalyzingPage() {
  const texts = useTexts('stylmo')
  const { tryAgain } = useTexts('common')
  // The number itself is not shown. Raising it makes the effect below run again for the same
  // photo.
  const [tries, setTries] = useState(0)
  const [hasFailed, setFailed] = useState(false)
  const photo = tryOnState().measuredPhoto
  useEffect(() => logScreenView('sty_analyzing'), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each try begins anew
  useEffect(() => {
    // Without a photo nothing is begun, and the page shows the same message as after a failure.
    if (!photo) return
    const given = new AbortController()
    // Takes the message of the last try away, so that the photo and the rings show again.
    setFailed(false)
    measure(photo, given.signal).then(
      () => {
        // An aborted run may still succeed, and must not move somebody who has already left.
        if (given.signal.aborted) return
        // The intent 'skin' skips the face shape. Any other opens the face result first.
        const isSkin = tryOnState().value.intent === 'skin'
        void replacePage(isSkin ? 'page_stylmo_skin_result' : 'page_stylmo_face_result')
      },
      (error) => {
        // An abort can itself end in an error here, which is neither logged nor shown.
        if (given.signal.aborted) return
        logError('Stylmo: the photo could not be measured', error)
        setFailed(true)
      },
    )
    // React calls this when the page goes and before each new run of the effect, so at most one
    // run can still change the page.
    return () => given.abort()
  }, [photo, tries])
  return (
    <TryOnPageFrame header={<TryOnHeader />}>
      {hasFailed || !photo ? (
        <EmptyState icon="warning2" title={texts.photoNotLookedAt}>
          <Button kind="next" icon="refresh" onClick={() => setTries((count) => count + 1)}>
            {tryAgain}
          </Button>
        </EmptyState>
      ) : (
        <div className={styles.looking}>
          <span className={styles.photo}>
            <Thumbnail src={photo} size="large" />
          </span>
          <ul className={styles.tasks}>
            {[texts.detectingFaceShape, texts.readingSkinUndertone, texts.matchingYourBestLooks].map((task) => (
              <li key={task}>
                <ProgressRing size={20} />
                {task}
              </li>
            ))}
          </ul>
        </div>
      )}
    </TryOnPageFrame>
  )
}
