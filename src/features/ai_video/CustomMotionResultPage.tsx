/*
 * Shows the film of a project, or the job that is still making it, above a prompt from which
 * another can be ordered. `useCustomMotionResult` holds the result, the prompt and the jobs.
 * `recreate` submits the prompt and points that state at the new project, while `cancel` gives a
 * job up. The remote layout arranges the page: it gets plain values as data, and calls back
 * through the `media` and `prompt` slots and the `recreate` action.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logScreenView } from '@/app/logging/analytics'
import { usePriceText } from '@/credits/prices'
import { openCustomMotionProjects } from '@/features/ai_video/CustomMotionPage'
import styles from '@/features/ai_video/CustomMotionPage.module.css'
import { submitCustomMotion } from '@/features/ai_video/customMotionJob'
import { useCustomMotionResult } from '@/features/ai_video/customMotionStart'
import { JobCover } from '@/generate/JobCover'
import { StandInNote } from '@/generate/StandInNote'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { TextField } from '@/gui_widgets/controls/TextField'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { withAlpha } from '@/gui_widgets/theme/color'
import { roleColor } from '@/gui_widgets/theme/palette'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { backgroundJobs, type JobRecord } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { projectResults } from '@/projects/projectFolder'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/**
 * Both are optional: from the list of projects the page is opened with a folder and no prompt.
 */
interface CustomMotionResultArguments {
  projectDir?: string
  prompt?: string
}

/** The film that was made from words, and the words for another one. */
export function CustomMotionResultPage({ projectDir, prompt: first }: CustomMotionResultArguments) {
  useEffect(() => logScreenView('custm_result'), [])
  const texts = useTexts('homepage')
  const { yourResult } = useTexts('common')
  const colors = useColorScheme()
  // An empty text means that there is no price to show, and `hasCredit` tells the layout so.
  const credit = usePriceText({ kind: 'textAnimate' })
  // The keyboard's height is part of the space kept free below the media: at 300, `mediaBottom` is
  // 300 + 232 = 532, so the film moves up while someone types.
  const { keyboard } = useValue(platform().device.metrics)
  // Starts as the folder the page was opened with and moves on to the new one after each
  // successful `recreate`.
  const [project, setProject] = useState(projectDir ?? null)
  // The result path is the last video in the folder that the page was opened with. Without a
  // folder it is undefined, and the page can begin with its empty state.
  const shown = useCustomMotionResult({
    resultPath: projectDir && projectResults(projectDir, ['video']).at(-1),
    project,
    prompt: first,
  })
  const { result, prompt, setPrompt, canCreate } = shown
  // A running job wins over a failed one, and within each list the last counts. An earlier failure
  // is therefore hidden as soon as a new attempt runs.
  const job = shown.running.at(-1) ?? shown.failed.at(-1)
  const recreate = async () => {
    // Stops a quick double tap from submitting, and paying for, the same film twice.
    if (isSecondTap()) return
    const next = await submitCustomMotion(prompt, true)
    // The state changes only after the submission has given a folder; if it gives none, the old
    // film and its project stay on the page. After that the old result is cleared, and the prompt
    // is noted as the last one asked for.
    if (!next) return
    setProject(next)
    shown.setResult(null)
    shown.setLastPrompt(prompt)
  }
  // What was given up can be asked for again.
  const cancel = async ({ id }: JobRecord) => {
    if (await backgroundJobs().giveUpJob(id)) shown.setLastPrompt('')
  }
  // The result and the job's cover can be present together, the cover being drawn after the film.
  // The path is the key of the film, so another result mounts a new player instead of reusing the
  // one that is playing.
  const media = () => (
    <div className={styles.media}>
      {job || result ? (
        <div className={styles.frame}>
          {result && (
            <MediaImage key={result} src={result} fit="contain" width="100%" height="100%" looping label={yourResult} />
          )}
          <StandInNote path={result} />
          {job && <JobCover job={job} onCancel={cancel} />}
        </div>
      ) : (
        <EmptyState icon="effect" title={texts.yourVideoWillAppearHere} />
      )}
    </div>
  )
  return (
    <FeaturePageScaffold
      title={texts.customMotion}
      backIcon="back_arrow"
      feature="customMotion"
      backdrop
      media={{ feature: 'customMotion', path: result, onReported: () => shown.setResult(null) }}
      onProjects={() => void openCustomMotionProjects()}
      scrolls={false}
    >
      <RemoteSurfaceView
        package="motion"
        page="custom_result"
        data={{
          page: {
            canRecreate: canCreate,
            recreate: texts.reGenerate,
            credit,
            hasCredit: credit !== '',
            keyboardInset: keyboard,
            mediaTop: 0, // the frame keeps the page clear of its bar
            mediaBottom: keyboard + 232,
            icons: { apply: kitIcon('apply'), lightning: kitIcon('lightning') },
            colors: {
              tertiaryFixed: roleColor(colors, 'tertiaryFixed'),
              tertiaryFixedPill: withAlpha(roleColor(colors, 'tertiaryFixed')!, 0.2),
              surfaceContainerHigh: roleColor(colors, 'surfaceContainerHigh') ?? colors.surface1,
              surfaceContainerHighestPill: withAlpha(colors.surface1, 0.2),
            },
          },
        }}
        slots={{
          media,
          // The hint comes from the layout and has no fixed type, so it is used only if it is a
          // text with something in it; otherwise the app's own text stands in.
          prompt: ({ hint }) => (
            <TextField
              multiline
              value={prompt}
              onChange={setPrompt}
              aria-label={texts.describeYourVideo}
              placeholder={typeof hint === 'string' && hint ? hint : texts.describeYourVideo}
            />
          ),
        }}
        actions={{
          // `canRecreate` only informs the layout. The condition is checked again here so that an
          // action sent regardless starts nothing.
          recreate: () => {
            if (canCreate) void recreate()
          },
        }}
      />
    </FeaturePageScaffold>
  )
}
