import { useState } from 'react'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/pick/FaceChoiceDialog.module.css'
import { useThumbnail } from '@/media/views/thumbnails'

interface FaceChoice {
  photo: string
  /** The files of its faces, in the order in which they stand. */
  faces: readonly string[]
  /** The one that is chosen at first. */
  likeliest: string
  /** How many may be chosen. */
  limit?: number
}

/** Lets a person say which faces of a photo are meant. Answers their files; null when the person left. */
export const chooseFaces = async (choice: FaceChoice): Promise<string[] | null> =>
  (await showAppPopup<string[]>(<FaceChoiceDialog {...choice} />, { routeName: 'face_choice' })) ?? null

/** A tap on a face: takes it, in place of the first one when all places are full, or gives it back. */
export function toggleFace(slots: readonly string[], face: string): string[] {
  if (slots.includes(face)) return slots.map((one) => (one === face ? '' : one))
  const free = Math.max(0, slots.indexOf(''))
  return slots.map((one, index) => (index === free ? face : one))
}

function FaceChoiceDialog({ photo, faces, likeliest, limit = 1 }: FaceChoice) {
  const texts = useTexts('common')
  const close = useClose<string[]>()
  const [slots, setSlots] = useState(() =>
    toggleFace(
      Array.from({ length: limit }, () => ''),
      likeliest,
    ),
  )
  const chosen = slots.filter(Boolean)
  const made = useThumbnail(photo, 'large')
  const picture = made === 'failed' ? null : made
  return (
    <PopupCard className={styles.card}>
      <div className={styles.photo}>{picture && <img src={picture} alt={texts.photographWord} />}</div>
      <h2 className={`textStyle08 ${styles.title}`}>{texts.pickOneOfTheSuitableFaces}</h2>
      <div className={styles.strip}>
        {faces.map((face, index) => (
          <button
            key={face}
            type="button"
            className={styles.face}
            aria-label={texts.faceNumber({ number: index + 1 })}
            aria-pressed={slots.includes(face)}
            onClick={() => setSlots(toggleFace(slots, face))}
          >
            <MediaImage src={face} fit="cover" />
            {slots.includes(face) && (
              <span className={styles.mark}>
                <AppIcon icon="done" size={24} label="" />
              </span>
            )}
          </button>
        ))}
      </div>
      <PopupActions>
        <Button icon="cancel" onClick={() => close()}>
          {texts.cancel}
        </Button>
        <Button icon="done" kind="filled" disabled={chosen.length === 0} onClick={() => close(chosen)}>
          {texts.done}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
