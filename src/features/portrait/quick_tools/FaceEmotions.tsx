import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { useTexts } from '@/l10n/useTexts'
import { PortraitFrame } from '@/media/generate/PortraitFrame'
import { PortraitPage } from '@/media/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/media/generate/usePortraitRun'
import { pickFaceFromGallery } from '@/media/pick/pickFace'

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
    void run.start(() => startPortraitFlow({ kind: 'emotions', faces: [photo], project: null }))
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
