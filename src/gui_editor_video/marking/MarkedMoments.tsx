import styles from '@/gui_editor_video/marking/marking.module.css'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { Chip } from '@/gui_widgets/controls/Chip'
import { useTexts } from '@/l10n/useTexts'

interface MarkedMomentsProps {
  /** Seconds of the clip. */
  moments: readonly number[]
  /** Whether the picture that shows is marked, so that another one can follow. */
  isMarked: boolean
  onAdd: () => void
  onRemove: (index: number) => void
}

/** The moments at which something is marked already. Each more of them leads the cut through harder places. */
export function MarkedMoments({ moments, isMarked, onAdd, onRemove }: MarkedMomentsProps) {
  const texts = useTexts('video')
  return (
    <div className={styles.moments}>
      {moments.map((at, index) => (
        <Chip
          key={at}
          icon="cancel"
          aria-label={texts.unmarkMoment({ time: timeCode(at) })}
          onClick={() => onRemove(index)}
        >
          {timeCode(at)}
        </Chip>
      ))}
      {isMarked || !moments.length ? (
        <Chip icon="plus" disabled={!isMarked} onClick={onAdd}>
          {texts.markOtherMoment}
        </Chip>
      ) : (
        <span className={styles.hint}>{texts.markHereToo}</span>
      )}
    </div>
  )
}
