/*
 * Makes a little figure from a single face. The face is the picked one or, without a pick, the
 * photo that belongs to the result the run reports. The flow then starts with that face and the
 * project it lies in, and without a face there is nothing to generate from.
 */
import { useEffect } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { usePickedFace } from '@/features/portrait/pages/usePickedFace'
import { PortraitPage } from '@/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { useTexts } from '@/l10n/useTexts'
import { photoOfResult, projectOf } from '@/projects/projectFolder'

interface LittleFiguresProps {
  shown: ShownResult
  /** A face that lies in a project already. */
  initialFace?: string | null
}

/** Makes a little figure of a person. */
export function LittleFigures({ shown, initialFace = null }: LittleFiguresProps) {
  const texts = useTexts('common')
  const { littleFigureWillBeHere } = useTexts('avatars')
  const [picked, pick] = usePickedFace('ltfig_face_pick', shown, initialFace)
  // Takes picked and not face, because face is itself derived from run.result below.
  const run = usePortraitRun('littleFigure', 'ltfig_proc_done', shown, {
    project: projectOf(picked),
    photos: [picked],
  })
  // A result of an earlier visit brings its photo along.
  const face = picked ?? photoOfResult(run.result)
  useEffect(() => logScreenView('ltfig_init'), [])

  const generate = (photo: string) => {
    logAnalyticsEvent('ltfig_gen_tap')
    // The project is asked of the photo that is sent, not of picked, so a photo that came with an
    // earlier result brings its own project.
    void run.start(() => startPortraitFlow({ kind: 'littleFigure', faces: [photo], project: projectOf(photo) }))
  }
  return (
    <PortraitPage
      name="little_figures"
      kind="littleFigure"
      run={run}
      placeholder={littleFigureWillBeHere}
      example="assets/home/videos/littleFiguresPortrait.mp4"
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: pick }]}
      onGenerate={face ? () => generate(face) : undefined}
    />
  )
}
