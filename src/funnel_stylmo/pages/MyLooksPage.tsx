/*
 * Shows looks recommended for the person above the looks that they saved. The recommendations are
 * worked out from the catalogues and the face shape, season and other values in the shared state;
 * the saved ones come from their own store. Both kinds of card hand their look to the navigation,
 * which checks that it can still be worn and sees to the photos before the editor opens.
 */
import { useMemo } from 'react'
import { mostPhotos } from '@/funnel_stylmo/batch/batch'
import { useCatalogues } from '@/funnel_stylmo/editor/useCatalogues'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { colorSection } from '@/funnel_stylmo/looks/look'
import { type RecommendedLook, recommendedLooks } from '@/funnel_stylmo/looks/recommendedLooks'
import { deleteSavedLook, type SavedLook, useSavedLooks } from '@/funnel_stylmo/looks/savedLooks'
import { openLookInTryOn, openLookOnSeveral, startTryOn } from '@/funnel_stylmo/navigation'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { type TryOn, tryOnState } from '@/funnel_stylmo/tryOnState'
import { tryOnIcon } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { activeLanguage } from '@/l10n/languages'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useValue } from '@/platform/notifier'

/** What suits somebody, and the looks that they kept. */
export function MyLooksPage({ onAiLab }: { onAiLab: () => void }) {
  const texts = useTexts('stylmo')
  const person = useValue(tryOnState())
  const { catalogues } = useCatalogues()
  const saved = useSavedLooks()
  // Worked out again only when the catalogues or the person's values change. Without catalogues
  // the list is empty, and the way to the analysis is shown in its place.
  const recommended = useMemo(() => (catalogues ? recommendedLooks(catalogues, person) : []), [catalogues, person])
  // useSummary is a hook although it is called inside the markup, so that call must stay outside
  // any condition. While saved has no value yet, neither the looks nor the empty state is drawn,
  // which keeps "no saved looks" from flashing up too early.
  return (
    <div className={funnel.column}>
      <div>
        <h2 className={funnel.title}>{texts.myLooks}</h2>
        <p className={funnel.lead}>{useSummary(person)}</p>
      </div>
      {recommended.length ? (
        <div className={funnel.row}>
          <TileRow gap={14}>
            {recommended.map((look) => (
              <RecommendedLookCard key={look.id} look={look} />
            ))}
          </TileRow>
        </div>
      ) : (
        <section className={styles.promo}>
          <AppIcon icon={tryOnIcon('nav_ai_lab')} size={26} label="" />
          <strong>{texts.forYouPicksEmpty}</strong>
          <p className={funnel.lead}>{texts.runAnalysisToFillForYou}</p>
          <Button kind="filled" onClick={onAiLab}>
            {texts.goToAiLab}
          </Button>
        </section>
      )}
      <section>
        <h3 className={`${funnel.caption} ${styles.counted}`}>{texts.saveLooks}</h3>
        {saved?.length ? (
          <div className={styles.looks}>
            {saved.map((look) => (
              <SavedLookCard key={look.id} look={look} />
            ))}
          </div>
        ) : (
          saved && (
            <EmptyState title={texts.noSavedLooksYet}>
              <Button kind="filled" onClick={() => void startTryOn()}>
                {texts.tryThisStyle}
              </Button>
            </EmptyState>
          )
        )}
      </section>
    </div>
  )
}

/**
 * Builds the line under the title from what is known about the person, with the names in the app's
 * language. A face shape without a season gives the text for the face alone, a season without a
 * shape the one for the colouring, and neither gives the invitation to run the analysis.
 */
function useSummary({ faceShape, season }: TryOn): string {
  const texts = useTexts('stylmo')
  const shape = faceShape && resolveLanguageCode(faceShape.name)
  const coloring = season && resolveLanguageCode(season.name)
  // Has to come first, as the check for the shape alone would also match here.
  if (shape && coloring) return texts.forYourFaceAndColoring({ faceShape: shape, coloring })
  if (shape) return texts.forYourFace({ faceShape: shape })
  return coloring ? texts.forYourColoring({ coloring }) : texts.runAnalysisForPicks
}

/**
 * A recommended look goes through the same two functions as a saved one, so its type has to keep
 * fitting SavedLook. Their difference is the photos: the first uses the one at hand, the second
 * asks for up to mostPhotos.
 */
function RecommendedLookCard({ look }: { look: RecommendedLook }) {
  const { tryIt, applyToMultiple } = useTexts('stylmo')
  return (
    <div className={`${styles.look} ${styles.recommended}`}>
      <span className={styles.worn}>
        <MediaImage src={look.thumbnailPath} fit="cover" width="100%" height="100%" />
      </span>
      <div className={styles.about}>
        <strong>{look.name}</strong>
        <Button kind="filled" size="small" onClick={() => void openLookInTryOn(look)}>
          {tryIt}
        </Button>
        <Button kind="text" size="small" onClick={() => void openLookOnSeveral(look, mostPhotos)}>
          {applyToMultiple}
        </Button>
      </div>
    </div>
  )
}

/**
 * A kept look with its date, its number of steps and the ways to wear or delete it. The preview
 * wears it on the photo at hand.
 */
function SavedLookCard({ look }: { look: SavedLook }) {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const language = useValue(activeLanguage)
  const { operations, name, savedAtMs, thumbnailPath } = look
  // The first hair operation from the colour section lends its name. A look without one shows only
  // the date.
  const colour = operations.find(({ area, section }) => area === 'hair' && section === colorSection)?.name
  // Language codes are written with an underscore, as in pt_BR, while toLocaleDateString wants
  // pt-BR and throws a RangeError on the other form.
  const date = new Date(savedAtMs).toLocaleDateString(language.replace('_', '-'))
  // Nothing is deleted before the person has confirmed it.
  const remove = async () => {
    if (await showWarningConfirm(texts.deleteThisLook, { confirmLabel: common.delete }))
      await runWithBusyIndicator(() => deleteSavedLook(look))
  }
  // The delete button is a sibling of the preview and not inside it, so a tap on it doesn't open
  // the look as well. One operation has a text of its own; other counts go into the plural text.
  return (
    <div className={styles.look}>
      <button type="button" aria-label={name} onClick={() => void openLookInTryOn(look)}>
        <span className={styles.worn}>{thumbnailPath && <Thumbnail src={thumbnailPath} size="large" />}</span>
      </button>
      <button type="button" className={styles.remove} aria-label={common.delete} onClick={() => void remove()}>
        <AppIcon icon={tryOnIcon('close')} size={14} label="" />
      </button>
      <div className={styles.about}>
        <strong>{name}</strong>
        <span className={funnel.lead}>{colour ? `${colour} · ${date}` : date}</span>
        <span className={styles.count}>
          {operations.length === 1 ? texts.oneStep : texts.stepCount({ count: operations.length })}
        </span>
        <Button kind="text" size="small" onClick={() => void openLookOnSeveral(look, mostPhotos)}>
          {texts.applyToMultiple}
        </Button>
      </div>
    </div>
  )
}
