/*
 * Ends the home with the collage promotion, the tutorial and share buttons and a closing line.
 * Both buttons look up their action when pressed, so drawing the footer does not need the actions.
 */
import { Button } from '@/gui_widgets/controls/Button'
import styles from '@/home/blocks/HomeFooter.module.css'
import { homeActions } from '@/home/homeActions'
import { CollagePromoCard } from '@/home/promo/CollagePromoCard'
import { useTexts } from '@/l10n/useTexts'

export function HomeFooter() {
  const texts = useTexts('common')
  return (
    <footer className={styles.footer}>
      <CollagePromoCard />
      <div className={styles.buttons}>
        <Button icon="info" onClick={() => void homeActions().tutorial!({})}>
          {texts.tutorial}
        </Button>
        <Button icon="share" onClick={() => void homeActions().share!({})}>
          {texts.share}
        </Button>
      </div>
      <p className={styles.closing}>{texts.poweredByVelmora}</p>
    </footer>
  )
}
