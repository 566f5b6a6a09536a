/*
 * Holds two picked faces and a chosen gender, and starts the coupleChild flow once both faces are
 * there. A picked crop goes through saveParentFace before it enters the state, so that a reload
 * can bring the pair back, while leaving the page clears the stored files. Each new face also sets
 * shown to null, because the result on view was made of other parents. The run gets the current
 * faces and, as long as both initial faces are untouched, the project they lie in.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import styles from '@/features/portrait/pages/ChildMaker.module.css'
import {
  clearParentFaces,
  type ParentSlot,
  restoreParentFaces,
  saveParentFace,
} from '@/features/portrait/pages/parentFaces'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { PortraitPage } from '@/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { useTexts } from '@/l10n/useTexts'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { projectOf } from '@/projects/projectFolder'

/** The flow's word for each choice. */
const options = { girl: 'female', boy: 'male' } as const
type Gender = keyof typeof options

interface ChildMakerProps {
  shown: ShownResult
  /** Faces that lie in a project already. */
  initialFace?: string | null
  initialFace2?: string | null
}

/** Shows a child that two people could have. */
export function ChildMaker({ shown, initialFace = null, initialFace2 = null }: ChildMakerProps) {
  const own = useTexts('avatars')
  // With an initialFace the stored faces are not looked at, even when initialFace2 is null: the
  // second place then starts empty.
  const [faces, setFaces] = useState(() => (initialFace ? [initialFace, initialFace2] : restoreParentFaces()))
  const [gender, setGender] = useState<Gender>('boy')
  // Both places must still hold their initial faces. Replacing either one makes this false, and
  // the next run gets null instead of the old project.
  const isInitial = initialFace !== null && faces[0] === initialFace && faces[1] === initialFace2
  const run = usePortraitRun('coupleChild', 'child_proc_done', shown, {
    project: isInitial ? projectOf(initialFace) : null,
    photos: faces,
  })
  useEffect(() => {
    logScreenView('child_init')
    return () => void clearParentFaces()
  }, [])

  const pick = async (slot: ParentSlot) => {
    logAnalyticsEvent('child_face_pick', { parent_number: slot })
    const crop = (await pickFaceFromGallery())?.face
    // Without a crop the earlier face and the shown result stay as they are.
    if (!crop) return
    const face = await saveParentFace(slot, crop)
    // The updater gets the pair as it is after the awaits, so a pick for the other parent that
    // ended meanwhile is not lost. From [a, b], slot 1 gives [face, b] and slot 2 gives [a, face].
    // The cast hides that the other place may still be null.
    setFaces(([one, other]) => (slot === 1 ? [face, other] : [one, face]) as [string, string])
    shown.value = null
  }
  const generate = (parents: readonly [string, string]) => {
    const parameters = { gender }
    logAnalyticsEvent('child_gen_tap', parameters)
    // The flow gets 'male' for 'boy', while the analytics parameters keep the page's own word.
    const option = options[gender]
    void run.start(
      () =>
        startPortraitFlow({
          kind: 'coupleChild',
          option,
          faces: parents,
          project: isInitial ? projectOf(initialFace) : null,
        }),
      parameters,
    )
  }
  const [one, other] = faces
  return (
    <PortraitPage
      name="child_maker"
      kind="coupleChild"
      run={run}
      placeholder={own.childPhotoWillAppearHere}
      example="assets/home/videos/futureChildPortrait.mp4"
      options={
        <Choices
          role="radiogroup"
          aria-label={own.futureChild}
          className={`${styles.toggle} ${gender === 'girl' ? styles.girl : ''}`}
        >
          {(['girl', 'boy'] as const).map((one) => (
            // biome-ignore lint/a11y/useSemanticElements: a native one would need a label beside it
            <button key={one} type="button" role="radio" aria-checked={gender === one} onClick={() => setGender(one)}>
              <KitText>{own[one]}</KitText>
            </button>
          ))}
        </Choices>
      }
      photos={[
        { photo: one ?? null, label: own.firstParent, onPick: () => void pick(1) },
        { photo: other ?? null, label: own.secondParent, onPick: () => void pick(2) },
      ]}
      onGenerate={one && other ? () => generate([one, other]) : undefined}
    />
  )
}
