import { type ReactNode, useState, useSyncExternalStore } from 'react'
import type { JobKind } from '@/app/jobKind'
import { OverStage } from '@/editing/canvas/OverPicture'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import { JobTile } from '@/generate/JobTile'
import { ProcessingOverlay } from '@/generate/ProcessingOverlay'
import { type EditorJobRequest, editorJobs } from '@/gui_editor/jobs/EditorJobs'
import { hasResult } from '@/gui_editor/session/editState'
import { useSession } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/ai/AiTool.module.css'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The panel of an AI tool. While a job of the picture runs, whichever tool began it, it shows that job and starts none. */
export function AiTool({ children }: { children: ReactNode }) {
  const jobs = editorJobs(useSession())
  const tracked = useSyncExternalStore(
    (listener) => backgroundJobs().listen(listener),
    () => jobs.job,
  )
  const arriving = useValue(jobs.arriving)
  const job = tracked ?? arriving ?? undefined
  return (
    <>
      <div className={styles.tool} inert={job !== undefined}>
        {children}
      </div>
      {job && (
        <OverStage>
          {job.status === 'failed' ? (
            <div className={styles.failed}>
              <JobTile job={job} aspectRatio={0} ground="surface" />
            </div>
          ) : (
            <ProcessingOverlay
              job={job}
              onCancel={arriving ? null : () => void runWithBusyIndicator(() => jobs.cancel())}
            />
          )}
        </OverStage>
      )}
    </>
  )
}

/** The tool whose panel this is: it stays the same while the panel goes. */
export function useOpenTool(): JobKind {
  const session = useSession()
  return useState(() => session.state.value.tool?.kind ?? 'none')[0]
}

/** Starts a job of the tool, which a person may give up before the backend has it; a failure is told. */
export function useStart(kind: JobKind): (request: () => EditorJobRequest | Promise<EditorJobRequest>) => void {
  const jobs = editorJobs(useSession())
  const { workingOnYourPhoto } = useTexts('io')
  return (request) =>
    void runWithBusyIndicator(() =>
      unlessGivenUp(async (given) => jobs.start(kind, await request(), given), workingOnYourPhoto),
    )
}

interface ApplyThenAdjustProps {
  kind: JobKind
  label?: string
  /** Whether the result that shows is of what is chosen now. */
  applied?: boolean
  disabled?: boolean
  onApply: () => void
}

/** Starts a tool, and once its result shows, sets how much of it does. */
export function ApplyThenAdjust({ applied = true, ...apply }: ApplyThenAdjustProps) {
  const session = useSession()
  const { intensity } = useTexts('common')
  const state = useValue(session.state)
  const [strength, setStrength] = useState(100)
  if (!applied || !hasResult(state)) return <ApplyButtonBar {...apply} />
  const change = (value: number) => {
    setStrength(value)
    const { startPath } = editorJobs(session)
    session.preview(value < 100 ? ['fade', startPath, value / 100] : null)
  }
  // Undo takes a weaker result back to the whole one.
  const shown = state.tool?.previews ? strength : 100
  return (
    <div className={styles.strength}>
      <OptionSlider label={intensity} value={shown} onChange={change} />
    </div>
  )
}
