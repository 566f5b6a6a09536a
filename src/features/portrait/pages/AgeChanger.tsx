/*
 * Lets a person pick a face and an age, and starts a job that shows the face at that age. The
 * chosen option and the photo go to `startPortraitFlow`, while `usePortraitRun` follows the job
 * and supplies the result. `PortraitPage` draws the common frame; this component adds the age
 * buttons and the photo slot. The `ages` table ties each option to its picture, its text and its
 * button id.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import styles from '@/features/portrait/pages/AgeChanger.module.css'
import { startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { usePickedFace } from '@/features/portrait/pages/usePickedFace'
import { PortraitPage } from '@/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { photoOfResult, projectOf } from '@/projects/projectFolder'

/** From the youngest to the oldest: the option of the flow, and the name of its picture and text. */
const ages = [
  { option: 'young1', name: 'kid' },
  { option: 'young2', name: 'young' },
  { option: 'old3', name: 'adult' },
  { option: 'old2', name: 'old' },
  { option: 'old1', name: 'elder' },
] as const

/**
 * Derived from the table, so an age added there is accepted here too. The numbers in the options
 * do not follow age: `old3` goes with `adult`, `old1` with `elder`.
 */
type AgeOption = (typeof ages)[number]['option']

interface AgeChangerProps {
  /**
   * Owned by the caller and passed to both the photo picker and the run, which therefore work with
   * the same shown result.
   */
  shown: ShownResult
  /** A face that lies in a project already. */
  initialFace?: string | null
}

/** Shows a face at another age. */
export function AgeChanger({ shown, initialFace = null }: AgeChangerProps) {
  // `common` texts serve the photo labels, `own` those of the avatars; the age names are looked up
  // in `own` by `name`, for example `own.kid`.
  const texts = useTexts('common')
  const own = useTexts('avatars')
  // `picked` may be empty even when the page shows a photo, because the photo can also come from
  // an earlier result.
  const [picked, pick] = usePickedFace('age_face_pick', shown, initialFace)
  // Matches the first entry of the table. While it is chosen, the placeholder speaks of a kid's
  // picture instead of a photo in general.
  const [option, setOption] = useState<AgeOption>('young1')
  // Uses the picked photo and its project, not `face`, since `face` is itself worked out from the
  // result of this run.
  const run = usePortraitRun('ageChanging', 'age_proc_done', shown, {
    project: projectOf(picked),
    photos: [picked],
  })
  // A result of an earlier visit brings its photo along.
  const face = picked ?? photoOfResult(run.result)
  useEffect(() => logScreenView('age_init'), [])

  // Takes the photo as an argument, so it is known to exist: the button gets a handler only when
  // `face` is set.
  const generate = (photo: string) => {
    // One object for both the tap event and `run.start`, so the two report the same age.
    const parameters = { age_target: option }
    logAnalyticsEvent('age_gen_tap', parameters)
    // The project is found from the photo that is used. A photo recovered from an earlier result
    // thus continues in the project it lies in.
    void run.start(
      () =>
        startPortraitFlow({
          kind: 'ageChanging',
          option,
          faces: [photo],
          project: projectOf(photo),
        }),
      parameters,
    )
  }
  // The `name` of an age selects its picture, so `old3` shows `adult.png`, whereas its `option` is
  // what is compared and stored. A new age needs a picture and a text under the same `name`.
  return (
    <PortraitPage
      name="age_changer"
      kind="ageChanging"
      run={run}
      placeholder={option === 'young1' ? own.kidPictureWillAppearHere : texts.yourPhotoWillAppearHere}
      example="assets/home/videos/ageChangerPortrait.mp4"
      options={
        <fieldset className={styles.ages} aria-label={own.selectAgeGroup}>
          <div className={styles.row}>
            {ages.map((age) => (
              <button
                key={age.option}
                type="button"
                id={`age_selection_button_${age.name}`}
                className={styles.age}
                aria-pressed={age.option === option}
                onClick={() => setOption(age.option)}
              >
                <span className={styles.picture}>
                  <MediaImage
                    src={`packages/funnel_avatars/assets/agechanger/${age.name}.png`}
                    fit="cover"
                    width="100%"
                    height="100%"
                  />
                  {age.option === option && <AppIcon icon="tick" size={20} label="" className={styles.mark} />}
                </span>
                <KitText mode="fit" minSize={9} maxLines={2} align="center" className={styles.name}>
                  {own[age.name]}
                </KitText>
              </button>
            ))}
          </div>
        </fieldset>
      }
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: pick }]}
      onGenerate={face ? () => generate(face) : undefined}
    />
  )
}
