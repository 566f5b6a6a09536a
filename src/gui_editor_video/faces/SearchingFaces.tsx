/*
 * Draws the state that the session's FaceKeeper publishes: a ring, a percentage, the time left
 * and, where giving up is allowed, a button for it. It starts no search itself, and follows
 * whichever one the keeper is at.
 */
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import styles from '@/gui_editor_video/faces/faces.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { writtenDuration } from '@/jobs/ongoingNotice'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface SearchingFacesProps {
  label: string
  ringSize: number
  className?: string
  onGivenUp?: () => void
}

/** How far the search for faces is and how long it still takes. */
export function SearchingFaces({ label, ringSize, className, onGivenUp }: SearchingFacesProps) {
  const { timeLeft } = useTexts('io')
  const { cancel } = useTexts('common')
  // The keeper holds null while nothing is searched: that reads as 0 %, without a time or a
  // button.
  const { share = 0, end, giveUp } = useValue(faceKeeper(useFilmSession()).search) ?? {}
  // Rounded up, so 1200 ms are told as 2 seconds. An end that has passed gives 0 or less, and the
  // time is left out.
  const left = Math.ceil(((end?.getTime() ?? 0) - useSeconds(Boolean(end))) / 1000)
  const facts = [`${Math.floor(share * 100)} %`, left > 0 && timeLeft.replace('{time}', writtenDuration(left))]
  return (
    <p role="status" className={className}>
      <ProgressRing size={ringSize} share={share} />
      <span>
        {label}
        {/* It changes too often to be read out. */}
        <small aria-hidden className={styles.facts}>
          {facts.filter(Boolean).join(' · ')}
        </small>
      </span>
      {giveUp && (
        <IconButton
          icon="cancel"
          label={cancel}
          size={32}
          iconSize={16}
          onClick={() => {
            // This only aborts the search; onGivenUp runs at once, before the search has settled.
            giveUp()
            onGivenUp?.()
          }}
        />
      )}
    </p>
  )
}
