import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { PortraitPage } from '@/features/portrait/inputs/PortraitPage'
import { startPortraitFlow } from '@/features/portrait/inputs/portraitFlow'
import { projectOf } from '@/features/portrait/inputs/projectOf'
import { type ShownResult, usePortraitRun } from '@/features/portrait/inputs/usePortraitRun'
import { useTexts } from '@/l10n/useTexts'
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
  const [face, setFace] = useState(initialFace)
  const run = usePortraitRun('littleFigure', 'ltfig_proc_done', shown)
  useEffect(() => logScreenView('ltfig_init'), [])

  const pick = async () => {
    logAnalyticsEvent('ltfig_face_pick')
    const picked = (await pickFaceFromGallery())?.face
    if (!picked) return
    setFace(picked)
    shown.value = null
  }
  const generate = (photo: string) => {
    logAnalyticsEvent('ltfig_gen_tap')
    const project = photo === initialFace ? projectOf(photo) : null
    void run.start(() => startPortraitFlow({ kind: 'littleFigure', flow: 'littlefigure', faces: [photo], project }))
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
