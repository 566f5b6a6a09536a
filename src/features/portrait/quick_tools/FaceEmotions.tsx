import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { runTrackedJob } from '@/backend/jobs/runJob'
import { PortraitFrame } from '@/features/portrait/inputs/PortraitFrame'
import { PortraitPage } from '@/features/portrait/inputs/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/features/portrait/inputs/usePortraitRun'
import { useTexts } from '@/l10n/useTexts'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { nextTimeMs } from '@/platform/files'

export function FaceEmotionsPage() {
  const texts = useTexts('avatars')
  return (
    <PortraitFrame title={texts.faceEmotions} feature="aiFilters">
      {(shown) => <FaceEmotions shown={shown} />}
    </PortraitFrame>
  )
}

/** Shows one face with other emotions. */
function FaceEmotions({ shown }: { shown: ShownResult }) {
  const texts = useTexts('common')
  const { emotionsPhotoWillBeHere } = useTexts('avatars')
  const [face, setFace] = useState<string | null>(null)
  const run = usePortraitRun('emotions', 'femo_proc_done', shown)
  useEffect(() => logScreenView('femo_init'), [])

  const pick = async () => {
    logAnalyticsEvent('femo_face_pick')
    const picked = (await pickFaceFromGallery())?.face
    if (!picked) return
    setFace(picked)
    shown.value = null
  }
  const generate = (photo: string) => {
    logAnalyticsEvent('femo_gen_tap')
    void run.start(async () => ({
      job: await runTrackedJob('emotions', {
        outputPath: `tmp/emotion_${nextTimeMs()}.png`,
        uploads: { 'image.png': photo },
      }),
    }))
  }
  return (
    <PortraitPage
      name="face_emotions"
      kind="emotions"
      run={run}
      placeholder={emotionsPhotoWillBeHere}
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: () => void pick() }]}
      onGenerate={face ? () => generate(face) : undefined}
    />
  )
}
