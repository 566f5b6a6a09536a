import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { useTexts } from '@/l10n/useTexts'
import { PortraitPage } from '@/media/generate/PortraitPage'
import { projectOf } from '@/media/generate/projectOf'
import { photoOfResult } from '@/media/generate/sourceProject'
import { type ShownResult, usePortraitRun } from '@/media/generate/usePortraitRun'
import { pickFaceFromGallery } from '@/media/pick/pickFace'

interface LittleFiguresProps {
  shown: ShownResult
  /** A face that lies in a project already. */
  initialFace?: string | null
}

/** Makes a little figure of a person. */
export function LittleFigures({ shown, initialFace = null }: LittleFiguresProps) {
  const texts = useTexts('common')
  const { littleFigureWillBeHere } = useTexts('avatars')
  const [picked, setPicked] = useState(initialFace)
  const run = usePortraitRun('littleFigure', 'ltfig_proc_done', shown)
  // A result of an earlier visit brings its photo along.
  const face = picked ?? photoOfResult(run.result)
  useEffect(() => logScreenView('ltfig_init'), [])

  const pick = async () => {
    logAnalyticsEvent('ltfig_face_pick')
    const crop = (await pickFaceFromGallery())?.face
    if (!crop) return
    setPicked(crop)
    shown.value = null
  }
  const generate = (photo: string) => {
    logAnalyticsEvent('ltfig_gen_tap')
    void run.start(() =>
      startPortraitFlow({ kind: 'littleFigure', flow: 'littlefigure', faces: [photo], project: projectOf(photo) }),
    )
  }
  return (
    <PortraitPage
      name="little_figures"
      kind="littleFigure"
      run={run}
      placeholder={littleFigureWillBeHere}
      example="assets/home/videos/littleFiguresPortrait.mp4"
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: () => void pick() }]}
      onGenerate={face ? () => generate(face) : undefined}
    />
  )
}
