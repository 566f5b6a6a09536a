/*
 * Shows one entry beside the photo that it will be worn on, and opens the editor to put it on. The
 * photo isn't kept here: the gallery and camera buttons store it in the shared try-on state, and
 * the page draws itself again from there. The entry comes in as a prop and is passed on by its id.
 */
import { useEffect } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { useCategoryNames } from '@/funnel_stylmo/editor/PickerPanel'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { type EntrySelection, entryName } from '@/funnel_stylmo/looks/look'
import { openTryOnEditor, pickPhotoAndStart } from '@/funnel_stylmo/navigation'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { TryOnHeader, TryOnPageFrame, tryOnIcon } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useValue } from '@/platform/notifier'

/** One entry, and the photo that it is to be worn on. */
export function StyleUploadPage({ selection }: { selection: EntrySelection }) {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const names = useCategoryNames()
  // Can be set already from an earlier page. A cancelled pick writes nothing, so the photo from
  // before stays.
  const { photo } = useValue(tryOnState())
  const { entry, category } = selection
  // The empty list logs one view per mount, not one more for each photo that is picked.
  useEffect(() => logScreenView('sty_supload'), [])
  // The button in the footer waits for a photo. It uses the category as the intent, leaves the
  // entry's id in the shared state and asks for it to be run at once, which reaches the editor as
  // itemRun. An entry with 0 credits passes no number as its price.
  return (
    <TryOnPageFrame
      header={<TryOnHeader title={texts.tryThisStyle} />}
      footer={
        <div className={styles.sources}>
          <Button
            kind="next"
            size="large"
            wide
            disabled={!photo}
            price={entry.item.credit || ''}
            onClick={() => void openTryOnEditor(category, { entry: entry.id, runs: true })}
          >
            {texts.tryIt}
          </Button>
        </div>
      }
    >
      <div className={`${funnel.column} ${funnel.narrow}`}>
        <div className={styles.hero}>
          <MediaImage src={entry.item.filePath} fit="cover" width="100%" height="100%" />
          <div>
            <span className={styles.caption}>{names[category]}</span>
            <h2>{entryName(entry)}</h2>
          </div>
        </div>
        <section className={styles.chosen}>
          <span className={styles.thumb}>
            {photo ? <Thumbnail src={photo} /> : <AppIcon icon={tryOnIcon('photo')} size={28} label="" />}
          </span>
          <div>
            <p className={funnel.caption}>{photo ? `✓ ${texts.uploadedLabel}` : texts.yourPhoto}</p>
            <p className={funnel.lead}>{texts.yourPhotoIsOnlyUsed}</p>
          </div>
        </section>
        <div className={styles.sources}>
          <Button kind="outlined" icon={tryOnIcon('photo')} onClick={() => void pickPhotoAndStart('gallery')}>
            {common.gallery}
          </Button>
          <Button kind="outlined" icon={tryOnIcon('camera')} onClick={() => void pickPhotoAndStart('camera')}>
            {common.camera}
          </Button>
        </div>
      </div>
    </TryOnPageFrame>
  )
}
