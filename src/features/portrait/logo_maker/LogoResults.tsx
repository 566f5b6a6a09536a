/*
 * Shows one logo large beside a strip of numbered thumbnails of the whole list. The component is
 * controlled: a tap reports an index through `onSelect`, and the parent passes the new `selected`
 * back. Both the large picture and the pressed state of the thumbnails follow from that index.
 */
import styles from '@/features/portrait/logo_maker/LogoResults.module.css'
import { StandInNote } from '@/generate/StandInNote'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface LogoResultsProps {
  /** Newest first. */
  results: readonly string[]
  /**
   * A zero-based index into `results`. The visible number is one higher, so the newest logo is
   * number 1 and the others move up by one when a new logo arrives.
   */
  selected: number
  onSelect: (index: number) => void
  /**
   * Optional like `onShare`: without a handler the button is not drawn.
   */
  onReport?: () => void
  onShare?: () => void
}

/** The chosen logo large, and all of them beside it. */
export function LogoResults({ results, selected, onSelect, onReport, onShare }: LogoResultsProps) {
  const texts = useTexts('common')
  const shown = results[selected]
  // Covers an empty list and an index beyond its end, which can occur for a render when the list
  // has become shorter.
  if (!shown) return null
  return (
    <div className={styles.results}>
      <div className={styles.large}>
        <MediaImage key={shown} src={shown} fit="contain" width="100%" height="100%" label={texts.yourResult} />
        <StandInNote path={shown} />
      </div>
      <div className={styles.side}>
        <div className={styles.strip}>
          {results.map((path, index) => (
            <button
              key={path}
              type="button"
              className={styles.thumbnail}
              aria-label={texts.photoNumber({ number: index + 1 })}
              aria-pressed={index === selected}
              onClick={() => onSelect(index)}
            >
              <MediaImage src={path} fit="contain" width="100%" height="100%" />
              <span className={styles.number}>{index + 1}</span>
            </button>
          ))}
        </div>
        {onReport && (
          <IconButton id="logo_result_report_button" icon="report" size={36} surface="filled" onClick={onReport} />
        )}
        {onShare && <IconButton icon="share" size={36} surface="filled" onClick={onShare} />}
      </div>
    </div>
  )
}
