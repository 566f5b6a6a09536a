/*
 * Makes pictures of one face with other emotions, on a page with a frame of its own. The face is
 * either picked here or taken from the result being shown, and `startPortraitFlow` sends it off
 * under the `emotions` kind. That flow gets no option, so no earlier result is reused: each run
 * that starts asks for a new job.
 */
import { useEffect } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { usePickedFace } from '@/features/portrait/pages/usePickedFace'
import { PortraitFrame } from '@/generate/PortraitFrame'
import { PortraitPage } from '@/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { useTexts } from '@/l10n/useTexts'
import { photoOfResult, projectOf } from '@/projects/projectFolder'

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
  const [picked, pick] = usePickedFace('femo_face_pick', shown)
  const run = usePortraitRun('emotions', 'femo_proc_done', shown, { project: null, photos: [picked] })
  // A result of an earlier visit brings its photo along.
  const face = picked ?? photoOfResult(run.result)
  useEffect(() => logScreenView('femo_init'), [])

  const generate = (photo: string) => {
    logAnalyticsEvent('femo_gen_tap')
    // A photo that already lies in a project goes on there. With null the flow first looks whether
    // the selected project was made of the same face, and only then creates one.
    void run.start(() => startPortraitFlow({ kind: 'emotions', faces: [photo], project: projectOf(photo) }))
  }
  // `face` and not `picked` decides whether one can generate, so a result of an earlier visit can
  // be followed by another run on its photo without picking again.
  return (
    <PortraitPage
      name="face_emotions"
      kind="emotions"
      run={run}
      placeholder={emotionsPhotoWillBeHere}
      example="packages/funnel_avatars/assets/emotions.jpg"
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: pick }]}
      onGenerate={face ? () => generate(face) : undefined}
    />
  )
}
