/*
 * Enhances one picked photo and lets the person compare the result with it under a lens. The frame
 * hands down the shown result, and `usePortraitRun` ties it to the photo and the job. Picking a
 * photo takes the old result away, which makes way for a new run; each run begins in a fresh
 * source project.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { takeFirstUse } from '@/features/portrait/quick_tools/firstUse'
import { LoupeView } from '@/features/portrait/quick_tools/LoupeView'
import { startToolJob } from '@/features/portrait/quick_tools/toolJobs'
import { PortraitFrame } from '@/generate/PortraitFrame'
import { PortraitPage } from '@/generate/PortraitPage'
import { StandInNote } from '@/generate/StandInNote'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { createSourceProject } from '@/media/projects/inputProject'
import { photoOfResult } from '@/projects/projectFolder'

/** The enhancer as a page of its own. */
export function EnhancerPage() {
  const texts = useTexts('common')
  return (
    <PortraitFrame title={texts.autoEnhance} feature="aiFilters">
      {(shown) => <Enhancer shown={shown} />}
    </PortraitFrame>
  )
}

function Enhancer({ shown }: { shown: ShownResult }) {
  const texts = useTexts('common')
  // Holds only what was picked on this visit. What the page displays is `before`, which prefers
  // the photo that belongs to the result.
  const [photo, setPhoto] = useState<string | null>(null)
  const [hint, setHint] = useState(false)
  const run = usePortraitRun('enhance', 'enh_proc_done', shown, { project: null, photos: [photo] })
  const { result } = run
  useEffect(() => logScreenView('enh_init'), [])
  // Waits for a result because the lens that the hint explains is not on the page before.
  useEffect(() => {
    if (result) void takeFirstUse().then(setHint)
  }, [result])

  const pick = async () => {
    logAnalyticsEvent('enh_photo_pick')
    const picked = await getImage()
    if (!picked) return
    setPhoto(picked)
    // The old result belongs to the former photo. Left in place it would keep that photo on the
    // stage, since `before` asks the result first, and it would withhold the generate button.
    shown.value = null
  }
  const generate = (source: string) => {
    logAnalyticsEvent('enh_btn_tap')
    // The project is made inside the callback, so a failure there rejects the same promise as a
    // job that could not start, and `run` gets to deal with both.
    void run.start(async () => startToolJob('enhance', await createSourceProject({ feature: 'edit' }, source)))
  }
  // A result of an earlier visit brings its photo along.
  const before = photoOfResult(result) ?? photo
  // Generating needs a photo picked here and no result on the page. A result of an earlier visit
  // shows its photo but leaves `photo` null, so there is nothing to generate until another one is
  // picked.
  return (
    <PortraitPage
      name="enhancer"
      kind="enhance"
      run={run}
      placeholder={texts.yourEnhancedPhotoWillAppearHere}
      stage={
        before
          ? {
              shape: before,
              content: result ? (
                <>
                  <LoupeView before={before} after={result} hint={hint} onHintSeen={() => setHint(false)} />
                  <StandInNote path={result} />
                </>
              ) : (
                <MediaImage key={before} src={before} fit="contain" width="100%" height="100%" />
              ),
            }
          : undefined
      }
      photos={[{ photo: before, label: texts.selectImage, onPick: () => void pick() }]}
      generateLabel={texts.autoEnhance}
      onGenerate={photo && !result ? () => generate(photo) : undefined}
    />
  )
}
