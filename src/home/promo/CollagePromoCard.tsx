/*
 * Draws a picture button that starts the `collageCard` action, or nothing when the picture is not
 * bundled or the action cannot run.
 */
import { platform } from '@/app/environment'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { canRun, homeActions } from '@/home/homeActions'
import styles from '@/home/promo/CollagePromo.module.css'
import { useTexts } from '@/l10n/useTexts'

const picture = 'assets/otherapps/collage1.png'

/** Leads to the sibling app for collages. */
export function CollagePromoCard() {
  // Stays above the early return, because hooks have to run in the same order at each render.
  const texts = useTexts('common')
  if (!platform().files.bundled(picture) || !canRun('collageCard')) return null
  return (
    <button type="button" className={styles.card} onClick={() => void homeActions().collageCard!({})}>
      <MediaImage src={picture} fit="cover" width="100%" height="100%" />
      <span className={styles.pill}>{texts.createCollages}</span>
    </button>
  )
}
