/*
 * Collects one photo or several together with a gender, then leads on to the analysis or straight
 * to the editor, depending on the intent. Photos, gender and intent live in the shared try-on
 * state, so they outlast the page and the next one reads them there. Only the switch between one
 * and several is local. The intent has to be set before the page is drawn, which its route does.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { mostPhotos } from '@/funnel_stylmo/batch/batch'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { openTryOnEditor, pickPhotoAndStart } from '@/funnel_stylmo/navigation'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { TryOnHeader, TryOnPageFrame, tryOnIcon } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useTexts } from '@/l10n/useTexts'
import { getImages } from '@/media/pick/mediaPicker'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useValue } from '@/platform/notifier'

/** The intents that begin with a look at the photo. */
const measuring = ['full', 'face', 'skin'] as const

/** One photo or several, and for whom. */
export function UploadPage() {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const { male, female } = useTexts('avatars')
  const state = tryOnState()
  const { photo, photos, gender, intent } = useValue(state)
  // Opens on several if some were picked before. This is only the start value: later picks don't
  // move the switch.
  const [isMultiple, setMultiple] = useState(photos.length > 0)
  useEffect(() => logScreenView('sty_upload'), [])

  const pickSeveral = async () => {
    // One more shows that somebody wants more than there is room for.
    const picked = await getImages(mostPhotos + 1)
    // Closing the picker empty-handed keeps the photos that were there.
    if (!picked.length) return
    // With room for 10 the picker allows 11: whoever takes 11 keeps the first 10 and gets the
    // message, whoever takes 10 sees none.
    state.setPickedPhotos(picked.slice(0, mostPhotos))
    if (picked.length > mostPhotos) void showMessageBar(texts.onlyTenPhotos)
  }
  const confirm = () => {
    // The button is disabled without a gender, so 'none' mainly satisfies the type.
    logAnalyticsEvent('sty_upload_confirm', { gender: gender ?? 'none', mode: isMultiple ? 'batch' : 'single' })
    // Compared one by one because includes on this narrow tuple would not accept the wider intent
    // type.
    if (measuring.some((one) => one === intent)) void pushPage('page_stylmo_analyzing')
    else void openTryOnEditor(intent)
  }
  // Only the photos of the current mode count: a single photo doesn't unlock the button once the
  // switch is on several.
  const hasPhoto = isMultiple ? photos.length > 0 : photo !== null
  // One choice in a radio group, used for the mode and for the gender. The group's own role sits
  // on the Choices around it.
  const option = (label: string, isChosen: boolean, onTap: () => void) => (
    // biome-ignore lint/a11y/useSemanticElements: a button of the app's own look
    <button type="button" role="radio" aria-checked={isChosen} className={styles.option} onClick={onTap}>
      {label}
    </button>
  )
  // The hint asks for the gender only once a photo is there, since that is then the last thing
  // missing. The button reads plain "continue" for a single photo or an empty list, and has
  // separate texts for 1 and for more. In multiple mode the camera button goes away, because the
  // list is filled from the gallery alone.
  return (
    <TryOnPageFrame
      header={<TryOnHeader />}
      footer={
        <>
          <p className={funnel.hint}>{hasPhoto && !gender ? texts.sayWhoYouAre : texts.yourPhotoIsOnlyUsed}</p>
          <div className={styles.sources}>
            <Button kind="next" size="large" wide disabled={!hasPhoto || !gender} onClick={confirm}>
              {!isMultiple || !photos.length
                ? common.continue
                : photos.length === 1
                  ? texts.continueWithOnePhoto
                  : texts.continueWithPhotos({ count: photos.length })}
            </Button>
          </div>
        </>
      }
    >
      <div className={`${funnel.column} ${funnel.narrow}`}>
        <div>
          <h2 className={funnel.title}>{texts.letsGetStarted}</h2>
          <p className={funnel.lead}>{texts.tellUsAboutYou}</p>
        </div>
        <Choices role="radiogroup" className={styles.switch}>
          {option(texts.singlePhoto, !isMultiple, () => setMultiple(false))}
          {option(texts.multiplePhotos, isMultiple, () => setMultiple(true))}
        </Choices>
        <section>
          <p className={`${funnel.caption} ${styles.counted}`}>{texts.iAm}</p>
          <Choices role="radiogroup" className={styles.pair}>
            {option(female, gender === 'female', () => state.setLookGender('female'))}
            {option(male, gender === 'male', () => state.setLookGender('male'))}
          </Choices>
        </section>
        <section>
          <p className={`${funnel.caption} ${styles.counted}`}>
            <span>{isMultiple ? texts.selectPhotos : texts.yourPhotoLabel}</span>
            {isMultiple && <span>{texts.photosSelectedOfTen({ count: photos.length })}</span>}
          </p>
          <div className={styles.preview}>
            {isMultiple && photos.length ? (
              <PhotoMosaic photos={photos} />
            ) : !isMultiple && photo ? (
              <Thumbnail src={photo} size="large" />
            ) : (
              <>
                <AppIcon icon={tryOnIcon('photo')} size={28} label="" />
                {texts.dropYourPhotoHere}
              </>
            )}
          </div>
        </section>
        <div className={styles.sources}>
          <Button
            kind="outlined"
            icon={tryOnIcon('photo')}
            onClick={() => void (isMultiple ? pickSeveral() : pickPhotoAndStart('gallery'))}
          >
            {common.gallery}
          </Button>
          {!isMultiple && (
            <Button kind="outlined" icon={tryOnIcon('camera')} onClick={() => void pickPhotoAndStart('camera')}>
              {common.camera}
            </Button>
          )}
        </div>
      </div>
    </TryOnPageFrame>
  )
}

/** Up to four photos, and how many more there are. */
function PhotoMosaic({ photos }: { photos: readonly string[] }) {
  const shown = photos.slice(0, 4)
  // Seven photos show four tiles, with +3 on the fourth; four or fewer leave 0 and no badge.
  const rest = photos.length - shown.length
  // One to three photos stand side by side in as many columns, while four make two rows of two.
  // The caller makes sure that there is at least one. Paths serve as keys, so the list should not
  // hold the same one twice.
  return (
    <div
      className={styles.mosaic}
      style={{ gridTemplateColumns: `repeat(${shown.length === 4 ? 2 : shown.length}, 1fr)` }}
    >
      {shown.map((photo, index) => (
        <span key={photo}>
          <Thumbnail src={photo} />
          {rest > 0 && index === 3 && <span className={styles.rest}>+{rest}</span>}
        </span>
      ))}
    </div>
  )
}
