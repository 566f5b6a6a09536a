/*
 * Draws the parts of a view of batch results: a header, a row of chips and the tiles. The
 * components keep no state and load nothing themselves; what they show comes in through props, and
 * closing and sharing go back to the caller as callbacks. A tile chooses its view by `state`
 * alone, so `result` counts only once that is `completed`.
 */
import styles from '@/funnel_stylmo/batch/BatchResults.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

/** One photo of a batch and what became of it. */
export interface BatchResult {
  readonly source: string
  /** Null until it is there. */
  readonly result: string | null
  /**
   * Must change together with `result`: a tile that is `completed` draws the result and offers to
   * share it, `running` draws the source under a veil, and `failed` draws a sign without a
   * picture.
   */
  readonly state: 'running' | 'completed' | 'failed'
}

/**
 * The name is that of the file without its ending: `close` becomes `assets/icons/close.svg` in the
 * funnel's package.
 */
const funnelIcon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'funnel_stylmo' })

export function BatchResultsHeader({ title, onClose }: { title: string; onClose: () => void }) {
  const texts = useTexts('common')
  return (
    <header className={styles.header}>
      <button type="button" className={styles.close} aria-label={texts.dismiss} onClick={onClose}>
        <AppIcon icon={funnelIcon('close')} size={16} label="" />
      </button>
      <h1>{title}</h1>
    </header>
  )
}

/** Names the looks that were applied, and says how many results there are. */
export function BatchLooksChips({ looks, resultCount }: { looks: readonly string[]; resultCount: number }) {
  const texts = useTexts('common')
  // The names double as React keys, so they must differ within one list. The count has its chip
  // even when there are no looks.
  return (
    <ul className={styles.looks}>
      {looks.map((look) => (
        <li key={look}>{look}</li>
      ))}
      <li className={styles.count}>{texts.photoCount({ count: resultCount })}</li>
    </ul>
  )
}

/** A result in its grid; it fills its cell. */
export function BatchResultTile({ result, onShare }: { result: BatchResult; onShare: () => void }) {
  const texts = useTexts('common')
  const { source, state } = result
  return (
    <div className={styles.tile}>
      {state === 'failed' && <AppIcon icon="report" size={20} label={texts.failed} className={styles.failed} />}
      {state === 'running' && (
        <>
          <MediaImage src={source} fit="cover" width="100%" height="100%" />
          <span className={styles.veil}>
            <ProgressRing size={28} stroke={2} label={texts.processingImage} />
          </span>
        </>
      )}
      {state === 'completed' && (
        <>
          <MediaImage src={result.result ?? ''} fit="cover" width="100%" height="100%" />
          <button type="button" className={styles.share} aria-label={texts.share} onClick={onShare}>
            <AppIcon icon={funnelIcon('share')} size={10} label="" />
          </button>
        </>
      )}
    </div>
  )
}
