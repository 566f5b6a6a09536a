/*
 * Shows what was measured on a photo: one page for the shape of the face, one for the season of
 * colours. Both read the shared try-on state and join it with profiles and catalogues that load on
 * their own, so they have to draw sensibly before either is there. A shared frame adds the buttons
 * and puts a refusal in place of the content. Choosing another name changes the profile in the
 * state, and with it the recommendations. Tapped recommendations are kept in the state as well,
 * and the way on leads to the editor, for a full analysis by way of the season page.
 */
import { type CSSProperties, type ReactNode, useEffect } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import styles from '@/funnel_stylmo/analysis/analysis.module.css'
import type { Answer, FaceShape, FormMeasure, ProfileRefusal, ToneMeasure } from '@/funnel_stylmo/analysis/measured'
import {
  type FaceShapeProfile,
  loadFaceShapes,
  loadSeasons,
  pickProfile,
  type SeasonProfile,
} from '@/funnel_stylmo/analysis/profiles'
import { refusalText, sentenceFor } from '@/funnel_stylmo/analysis/sentences'
import { selectionsOf } from '@/funnel_stylmo/editor/picking'
import { useCatalogues } from '@/funnel_stylmo/editor/useCatalogues'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { type EntrySelection, entryName, type LookCategory } from '@/funnel_stylmo/looks/look'
import { openTryOnEditor, openTryOnHome, openUploadWithIntent } from '@/funnel_stylmo/navigation'
import { type RecommendationArea, tryOnState } from '@/funnel_stylmo/tryOnState'
import { EntryCard, TryOnHeader, TryOnPageFrame } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { ChipRow } from '@/gui_widgets/controls/ChipRow'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The outlines that stand for the shapes. */
const figures: Readonly<Record<FaceShape, CSSProperties>> = {
  oval: { borderRadius: '50% / 40%' },
  round: { borderRadius: '50%' },
  square: { borderRadius: '20%' },
  long: { borderRadius: '50% / 30%' },
  heart: { clipPath: 'polygon(50% 100%, 8% 35%, 20% 8%, 50% 22%, 80% 8%, 92% 35%)' },
  diamond: { clipPath: 'polygon(50% 0, 92% 45%, 50% 100%, 8% 45%)' },
}

interface ResultFrameProps {
  title: string
  continueLabel: string
  /**
   * Called by the footer's button, which stays there when the photo was refused.
   */
  onContinue: () => void
  /**
   * Anything but null hides the children and shows the reason with a way to another photo.
   */
  refusal: ProfileRefusal | null
  children: ReactNode
}

function ResultFrame({ title, continueLabel, onContinue, refusal, children }: ResultFrameProps) {
  const texts = useTexts('stylmo')
  const { home } = useTexts('common')
  // Subscribes to the state, so the button for another photo uses the intent that holds now.
  const { intent } = useValue(tryOnState())
  // Kept outside the body, as the same footer serves results and refusals.
  const buttons = (
    <div>
      <Button kind="next" size="large" wide onClick={onContinue}>
        {continueLabel}
      </Button>
      <Button kind="text" wide onClick={openTryOnHome}>
        {home}
      </Button>
    </div>
  )
  return (
    <TryOnPageFrame header={<TryOnHeader title={title} icon="close" onBack={openTryOnHome} />} footer={buttons}>
      <div className={`${funnel.column} ${funnel.narrow}`}>
        {refusal ? (
          <EmptyState title={refusalText(texts, refusal)}>
            <Button
              kind="outlined"
              onClick={() => {
                // The try-on's home is asked for before the upload. The upload gets the old
                // intent, so the new photo goes through the same kind of analysis.
                openTryOnHome()
                void openUploadWithIntent(intent)
              }}
            >
              {texts.anotherPhoto}
            </Button>
          </EmptyState>
        ) : (
          children
        )}
      </div>
    </TryOnPageFrame>
  )
}

/** What was measured, in sentences. */
function Reasons({ answer }: { answer: Pick<Answer<string, FormMeasure | ToneMeasure>, 'reasons'> }) {
  const texts = useTexts('stylmo')
  return (
    <ul className={`${funnel.info} ${styles.reasons}`}>
      {answer.reasons.map((reason) => (
        <li key={reason.measure}>{sentenceFor(texts, reason)}</li>
      ))}
    </ul>
  )
}

/** Several names for what was measured. The person has a mirror, and the last word. */
function NameChoice<P extends FaceShapeProfile | SeasonProfile>(props: {
  /**
   * Shown in the order given, so the caller puts the likeliest names first.
   */
  records: readonly P[]
  /**
   * Compared by id and not by object, so a profile from an earlier load still marks its chip. With
   * null no chip is marked.
   */
  chosen: P | null
  hint: string
  onChoose: (record: P) => void
}) {
  const { records, chosen, hint, onChoose } = props
  return (
    <section className={styles.choices}>
      <p className={funnel.lead}>{hint}</p>
      <ChipRow
        items={records.map((record) => ({
          label: resolveLanguageCode(record.name),
          selected: record.id === chosen?.id,
          // Gives the whole record to the caller, which writes it to the state. This list keeps no
          // choice of its own, and the mark moves when the new `chosen` comes in.
          onTap: () => onChoose(record),
        }))}
      />
    </section>
  )
}

/** Entries that suit the person. The editor begins with those that are tapped. */
function Recommendations({ title, area, entries, round }: StripProps) {
  // The state itself is needed for toggling, and its value below for drawing the mark again after
  // a tap.
  const state = tryOnState()
  const { chosen } = useValue(state)
  // No heading stands over an empty row, as happens while the catalogues load. The return has to
  // stay below the hook above, since React needs the same hooks at every render.
  if (!entries.length) return null
  return (
    <section>
      <h3 className={`${funnel.caption} ${funnel.stripTitle}`}>{title}</h3>
      <div className={funnel.row}>
        <TileRow gap={12}>
          {entries.map(({ entry }) => (
            <div key={entry.id} className={`${funnel.slot} ${round ? styles.circle : ''}`}>
              <EntryCard
                entry={entry}
                selected={chosen[area] === entry.id}
                onTap={() => state.toggleRecommendation(area, entry.id)}
              />
            </div>
          ))}
        </TileRow>
      </div>
    </section>
  )
}
interface StripProps {
  title: string
  /**
   * The key under which the chosen id is kept. The marks of two strips with different areas do not
   * touch each other.
   */
  area: RecommendationArea
  entries: readonly EntrySelection[]
  /** Colours are drawn as circles. */
  round?: boolean
}

/**
 * Reads the intent at the tap and not when the page is drawn, so it needs no subscription.
 */
const continueToEditor = (): void => void openTryOnEditor(tryOnState().value.intent)

/** The shape of the person's face. */
export function FaceResultPage() {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const state = tryOnState()
  // `measured` is what was seen in the photo, `faceShape` the profile that goes for the person
  // now. The two differ once somebody picks another name.
  const { measured, faceShape, gender, intent } = useValue(state)
  const { catalogues } = useCatalogues()
  // An empty list while the profiles load. The page then draws without chips for other shapes and
  // fills in later.
  const shapes = useLoaded(loadFaceShapes, []) ?? []
  useEffect(() => logScreenView('sty_face_result'), [])
  // A string in place of the shape is a refusal, which goes to the frame instead. Null stands for
  // a refusal as well as for nothing measured.
  const answer = measured && typeof measured.shape !== 'string' ? measured.shape : null
  // Filled when the measurement lies between two shapes: with 'oval' first and 'round' second,
  // those two lead the chips and the rest follow. Without a second it is empty. An id without a
  // profile drops out, since `flatMap` flattens the empty array to nothing.
  const near = answer?.second ? [answer.first, answer.second].flatMap((id) => pickProfile(shapes, id) ?? []) : []
  // With fewer than two profiles `other` is undefined, and the hint calls the shape a suggestion
  // instead of naming two.
  const [one, other] = near.map(({ name }) => resolveLanguageCode(name))
  // A full analysis goes on to the colours, and the editor opens from there. With any other intent
  // the editor comes next.
  const next = () => (intent === 'full' ? void pushPage('page_stylmo_skin_result') : continueToEditor())
  return (
    <ResultFrame
      title={texts.faceShapeAnalysis}
      continueLabel={common.continue}
      onContinue={next}
      refusal={typeof measured?.shape === 'string' ? measured.shape : null}
    >
      {answer && <Reasons answer={answer} />}
      {faceShape && (
        <>
          <header className={styles.answer}>
            <span className={styles.figure} style={figures[faceShape.id as FaceShape] ?? figures.oval} />
            <p className={funnel.caption}>{texts.yourFaceShape}</p>
            <h2>{resolveLanguageCode(faceShape.name)}</h2>
            <p className={funnel.lead}>{resolveLanguageCode(faceShape.trait)}</p>
          </header>
          <NameChoice
            records={[...near, ...shapes.filter((shape) => !near.includes(shape))]}
            chosen={faceShape}
            hint={one && other ? texts.betweenTwoShapes({ one, other }) : texts.shapeIsSuggestion}
            onChoose={(shape) => state.setProfile(state.measuredPhoto!, { faceShape: shape })}
          />
          <p className={funnel.info}>{resolveLanguageCode(faceShape.reasoning)}</p>
          <Recommendations
            title={texts.bestCutsForYourFace}
            area="style"
            entries={selectionsOf(catalogues ?? new Map(), 'hair', faceShape.recommendedStyleIds, gender)}
          />
        </>
      )}
    </ResultFrame>
  )
}

/** The colours that suit the person. */
export function SeasonResultPage() {
  const texts = useTexts('stylmo')
  const state = tryOnState()
  // `season` can be null while `measured` is not, for example after a refusal, so the two are
  // checked apart.
  const { measured, season, gender } = useValue(state)
  const { catalogues } = useCatalogues()
  const seasons = useLoaded(loadSeasons, []) ?? []
  useEffect(() => logScreenView('sty_skin_result'), [])
  // As with the shape, a string is the reason for a refusal and no answer.
  const answer = measured && typeof measured.season !== 'string' ? measured.season : null
  // Unlike the face page, this one offers no other names: chips appear when both near seasons have
  // a profile, and a clear result shows none.
  const near = answer?.second ? [answer.first, answer.second].flatMap((id) => pickProfile(seasons, id) ?? []) : []
  // The ids may be undefined because `season` can be null, and the default turns that into an
  // empty list. Catalogues that are not loaded count as an empty map. The gender goes along for
  // the selection.
  const entries = (category: LookCategory, ids: readonly string[] = []) =>
    selectionsOf(catalogues ?? new Map(), category, ids, gender)
  // Without an answer the heading falls back to the neutral undertone.
  const undertones = { warm: texts.undertoneWarm, cool: texts.undertoneCool, neutral: texts.undertoneNeutral }
  // Used twice: the first five are the swatches beside the season's name, and the whole list is
  // the strip of hair colours. Of eight colours, five show above and eight below.
  const colours = entries('hair', season?.recommendedColorIds)
  // Before a season is known, and without a refusal, the frame shows its title and buttons around
  // an empty body.
  return (
    <ResultFrame
      title={texts.skinUndertoneAnalysis}
      continueLabel={texts.continueToEditor}
      onContinue={continueToEditor}
      refusal={typeof measured?.season === 'string' ? measured.season : null}
    >
      {season && (
        <>
          <header className={styles.answer}>
            <span className={styles.swatches}>
              {colours.slice(0, 5).map(({ entry }) => (
                <MediaImage key={entry.id} src={entry.item.filePath} fit="cover" label={entryName(entry)} />
              ))}
            </span>
            <p className={funnel.caption}>
              {resolveLanguageCode(season.group)} · {undertones[answer?.undertone ?? 'neutral']}
            </p>
            <h2>{resolveLanguageCode(season.name)}</h2>
          </header>
          {near.length > 1 && (
            <NameChoice
              records={near}
              chosen={season}
              hint={texts.twoAreNear}
              onChoose={(one) => state.setProfile(state.measuredPhoto!, { season: one })}
            />
          )}
          {answer && <Reasons answer={answer} />}
          <p className={funnel.info}>{resolveLanguageCode(season.description)}</p>
          <Recommendations title={texts.hairColor} area="color" entries={colours} round />
          <Recommendations
            title={texts.makeupColorsForYou}
            area="makeup"
            entries={entries('makeup', season.recommendedMakeupIds)}
          />
          <Recommendations
            title={texts.clothingColorsForYou}
            area="clothes"
            entries={entries('clothes', season.recommendedClothesIds)}
          />
        </>
      )}
    </ResultFrame>
  )
}
