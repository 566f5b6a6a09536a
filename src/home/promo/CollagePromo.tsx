import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import styles from '@/home/promo/CollagePromo.module.css'
import { useTexts } from '@/l10n/useTexts'

const appName = 'Quiltaro'
/** The part of the name that stands out. */
const highlight = 'quilt'

/** Announces the sibling app, for when no published design can. */
function CollagePromoPopup() {
  const texts = useTexts('common')
  const close = useClose()
  const openStore = () => {
    close()
    platform().handover.openUrl(flavour.siblingStoreListing)
  }
  return (
    <div className={styles.popup}>
      <div className={styles.head}>
        <img src="/assets/otherapps/collageLogo.png" alt="" width={52} height={52} />
        <h2>{highlighted(texts.quiltaroIsHere)}</h2>
      </div>
      <div className={styles.video}>
        <MediaImage
          src="assets/otherapps/videos/collageOnboardingPortrait.mp4"
          fit="cover"
          width="100%"
          height="100%"
        />
      </div>
      <button type="button" className={styles.store} onClick={openStore}>
        {texts.downloadNow}
      </button>
    </div>
  )
}

/** The title with the highlight where it stands in the app's name; plain when a translation has changed the name. */
function highlighted(title: string) {
  const name = title.toLowerCase().indexOf(appName.toLowerCase())
  const inName = appName.toLowerCase().indexOf(highlight)
  if (name < 0 || inName < 0) return title
  const from = name + inName
  return (
    <>
      {title.slice(0, from)}
      <em>{title.slice(from, from + highlight.length)}</em>
      {title.slice(from + highlight.length)}
    </>
  )
}

export const collagePromoPopup = <CollagePromoPopup />
