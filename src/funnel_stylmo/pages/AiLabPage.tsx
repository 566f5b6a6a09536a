/*
 * Offers two analyses as cards, one of the face and one of the colours. Nothing is measured here:
 * a tap pushes the upload page with the card's intent, and that page goes on to the analysis once
 * it has a photo and a gender.
 */
import funnel from '@/funnel_stylmo/funnel.module.css'
import { openUploadWithIntent } from '@/funnel_stylmo/navigation'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { tryOnIcon } from '@/funnel_stylmo/views'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/** What the app can tell somebody about their face and colours. */
export function AiLabPage() {
  const texts = useTexts('stylmo')
  // The icon's label stays empty because the title next to it already names the button.
  const card = (icon: string, title: string, text: string, intent: 'face' | 'skin') => (
    <button type="button" className={styles.lab} onClick={() => void openUploadWithIntent(intent)}>
      <AppIcon icon={tryOnIcon(icon)} size={26} label="" />
      <strong>{title}</strong>
      <span>{text}</span>
    </button>
  )
  return (
    <div className={`${funnel.column} ${funnel.narrow}`}>
      <div>
        <h2 className={funnel.title}>{texts.aiLab}</h2>
        <p className={funnel.lead}>{texts.deeperFaceColoringAnalysis}</p>
      </div>
      {card('face', texts.faceAnalysis, texts.findYourFaceShape, 'face')}
      {card('droplet', texts.colorAnalysis, texts.findYourUndertone, 'skin')}
    </div>
  )
}
