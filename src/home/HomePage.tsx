import { pushPage } from '@/app/routing/pages'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'
import styles from './HomePage.module.css'

export function HomePage() {
  const texts = useTexts('common')
  return (
    <div className={styles.page}>
      <h1 className="textStyle3">Tavimo</h1>
      <Button kind="next" onClick={() => pushPage('page_init_enhancer')}>
        {texts.autoEnhance}
      </Button>
    </div>
  )
}
