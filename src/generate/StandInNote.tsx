import styles from '@/generate/StandInNote.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { isStandInResult, shortfallAt } from '@/jobs/standIns'
import { useTexts } from '@/l10n/useTexts'

/** Lies in a corner of a result that only stands in for what was asked, and explains itself. */
export function StandInNote({ path }: { path: string | null | undefined }) {
  const texts = useTexts('common')
  if (!path || !isStandInResult(path)) return null
  // With no shortfall recorded all three stay empty, and the tap gives the general sample text.
  const { missing = [], drawing, cropped } = shortfallAt(path) ?? {}
  // Reasons add up: a cropped result with things missing gets both sentences, and the label
  // "sample", since "cropped" needs cropping alone.
  const reasons = [
    ...(cropped ? [texts.croppedExplained] : []),
    ...(drawing ? [texts.drawnNotPhotographed] : []),
    ...(missing.length ? [texts.notInResult({ things: missing.join(', ') })] : []),
  ]
  return (
    <button
      type="button"
      className={styles.note}
      onClick={() => void showMessageBar(reasons.join(' ') || texts.sampleExplained, { success: true, maxLines: 6 })}
    >
      <AppIcon icon="info" size={16} label="" />
      {cropped && !drawing && !missing.length ? texts.cropped : texts.sample}
    </button>
  )
}
