/*
 * Lets a person try entries of the catalogues on the photo of one project. The model holds the
 * tries, the picker holds the open panel and the entry that is chosen but not yet worn, and the
 * look is derived from the model on each render. Choosing an entry only marks it; `wear` starts
 * the generation, whether from the button, a saved look, a tapped nail or an entry chosen before
 * the page opened. The job feed leads back to the model, which settles when a job fails. The batch
 * pages use `wearingKinds` and `worn` from here as well.
 */
import { useEffect, useMemo, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { replacePage } from '@/app/routing/pages'
import { type FreeLook, lookAtPhoto } from '@/funnel_stylmo/analysis/freeLook'
import { CatalogueGate } from '@/funnel_stylmo/editor/CatalogueGate'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import { generateTryOn, paidOn, wearsNails } from '@/funnel_stylmo/editor/generateTryOn'
import { CategoryTabBar, PickerPanel } from '@/funnel_stylmo/editor/PickerPanel'
import { HistoryDots, Preview } from '@/funnel_stylmo/editor/Preview'
import { type Catalogues, Picker, panelForIntent, selectionsOf } from '@/funnel_stylmo/editor/picking'
import { SavedLooksPanel } from '@/funnel_stylmo/editor/SavedLooksPanel'
import type { TryOnEditorModel } from '@/funnel_stylmo/editor/TryOnEditorModel'
import { selectionsIn } from '@/funnel_stylmo/looks/catalogue'
import {
  type EntrySelection,
  isLookCategory,
  type Look,
  type LookOperation,
  lookCategories,
  lookPrice,
  wears,
  withChange,
} from '@/funnel_stylmo/looks/look'
import { resolveLook, type SavedLook, saveLook } from '@/funnel_stylmo/looks/savedLooks'
import { pickPhotoAndStart, takeLookToOpen } from '@/funnel_stylmo/navigation'
import { type TryOnIntent, tryOnState } from '@/funnel_stylmo/tryOnState'
import { TryOnHeader, TryOnPageFrame, tryOnIcon } from '@/funnel_stylmo/views'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import { Button } from '@/gui_widgets/controls/Button'
import type { Point } from '@/gui_widgets/images/panZoom'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { jobErrorText } from '@/jobs/jobErrors'
import { textNamed, useTexts } from '@/l10n/useTexts'
import { saveMedia, shareMedia } from '@/media/pick/saveMedia'
import { useValue } from '@/platform/notifier'
import { useProjectPage } from '@/projects/projectPage'

/** The kinds of jobs that put something on a person. */
export const wearingKinds: readonly JobKind[] = ['hairVariant', 'nail', 'cosmeticLook', 'dress', 'beautify']

interface EditorPageProps {
  model: TryOnEditorModel
  intent: TryOnIntent
  /** Puts the entry that was chosen before on at once: its price was named there. */
  runs?: boolean
}

/** Where one person tries things on. */
export function EditorPage({ model, intent, runs = false }: EditorPageProps) {
  useProjectPage(model)
  useEffect(() => logScreenView('sty_editor'), [])
  return (
    <TryOnPageFrame scrolls={false} header={<TryOnHeader icon="close" />}>
      <CatalogueGate>
        {(catalogues) => <Editor model={model} catalogues={catalogues} intent={intent} runs={runs} />}
      </CatalogueGate>
    </TryOnPageFrame>
  )
}

/** Operations as entries of today's catalogues; what these no longer have is left out. */
export const worn = (catalogues: Catalogues, operations: readonly LookOperation[]): Look =>
  operations.flatMap(({ area, itemId }) => (isLookCategory(area) ? selectionsOf(catalogues, area, [itemId], null) : []))

/**
 * A flat list over all categories, in the order of lookCategories. A category that the catalogues
 * lack adds nothing.
 */
const entriesIn = (catalogues: Catalogues): EntrySelection[] =>
  lookCategories.flatMap((category) => selectionsIn(category, catalogues.get(category) ?? []))

/**
 * Required fits here because EditorPage has filled in the default of `runs`.
 */
function Editor({ model, catalogues, intent, runs }: Required<EditorPageProps> & { catalogues: Catalogues }) {
  const texts = useTexts('stylmo')
  const common = useTexts('common')
  const [picker] = useState(() => new Picker(panelForIntent(intent)))
  // The function itself is passed as the initializer, so React calls it on mount and not on each
  // render. Afterwards this state follows the choice in the panel of saved looks.
  const [savedLook, setSavedLook] = useState<SavedLook | null>(takeLookToOpen)
  const { panel, selection } = useValue(picker)
  // The returned value isn't needed, only the subscription: `operations`, `picture` and `shownTry`
  // are read straight from the model, and without this line a change of `shown` would not draw the
  // page again.
  useValue(model.shown)
  useProjectResults(model.folder)
  const feed = useJobFeed(wearingKinds, { project: model.folder })
  // Undefined until it is loaded, and looked up again when the folder changes. The picker doesn't
  // wait for it.
  const freeLook = useLoaded(() => lookAtPhoto(model.folder), [model.folder])

  // Whoever dismisses a failure sees what they wore before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each end of a job
  useEffect(() => void model.settle(), [model, feed.failed.length])

  // Derived instead of stored, so it cannot drift from the operations of the model. Entries that
  // have left the catalogues drop out here, and so they are not part of the next generation
  // either.
  const look = worn(catalogues, model.operations)
  // The length of `finished` is among the dependencies because a change inside the model leaves
  // its reference as it is. Without it, a newly finished result would not reach the prices below.
  const paid = useMemo(() => paidOn(model, entriesIn(catalogues)), [model, catalogues, model.finished.length])
  // Takes the whole look that shall be worn, not just the change. A tapped nail passes the earlier
  // taps of the shown try along with the new one: after two taps, the third sends three points.
  // The selection is cleared after the wait, so the choice stays marked meanwhile.
  const wear = async (next: Look, taps?: readonly Point[]) => {
    await runWithBusyIndicator(() => generateTryOn(model, next, paid, taps), { label: common.pleaseWait })
    picker.clearSelection()
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, with what was chosen before the page opened
  useEffect(() => {
    // A saved look to open comes first. The effect ends here, so no entry is selected and `runs`
    // has no effect.
    if (savedLook) return picker.turn({ panel: 'myLooks' })
    const { chosen } = tryOnState().value
    // The pending entry goes before those chosen in the state, of which only the first counts. An
    // id that the catalogues don't have selects nothing.
    const id = tryOnState().takePendingEntry() ?? Object.values(chosen)[0]
    const entry = entriesIn(catalogues).find((one) => one.entry.id === id)
    if (!entry) return
    picker.select(entry)
    // Builds on the look and the paid entries of the first render, as the effect runs on mount
    // only.
    if (runs) void wear(withChange(look, entry))
  }, [])

  // If no photo is picked, the editor stays as it is. Otherwise the page is replaced and not
  // stacked, so going back doesn't lead to the editor of the old photo.
  const changePhoto = async () => {
    // All that was tried stays with the old photo, in its project.
    if (await pickPhotoAndStart('gallery')) void replacePage('page_stylmo_editor', { intent })
  }
  const keepLook = () =>
    runWithBusyIndicator(async () => {
      // The picture is there, because the button for this is drawn only under `canHandOn`. The
      // operations come from the model and not from `look`, so entries that today's catalogues
      // lack are kept too.
      const { isNew, look: kept } = await saveLook(model.operations, model.picture!)
      // Picks the text: a look of one operation has its own wording without a number, and one of
      // three is named with its count. A look that was saved before gets neither.
      const count = kept.operations.length
      const name = kept.name
      void showMessageBar(
        !isNew
          ? texts.lookAlreadySaved
          : count === 1
            ? texts.savedLookOneStep({ name })
            : texts.savedLookSteps({ name, count }),
        { success: true },
      )
    })
  const { picture, shownTry } = model
  // Saving and sharing concern the picture as it is. While an entry is selected they make room for
  // the button that puts it on.
  const canHandOn = picture && shownTry && !selection

  return (
    <div className={styles.layout}>
      <div className={styles.picture}>
        <Preview
          model={model}
          feed={feed}
          onChangePhoto={changePhoto}
          onTapNail={wearsNails(look) ? (at) => void wear(look, [...(model.shownTry?.taps ?? []), at]) : undefined}
        />
        <HistoryDots model={model} />
        {wearsNails(look) && model.picture && <p className={styles.tapHint}>{texts.tapNails}</p>}
        {canHandOn && (
          <div className={styles.actions}>
            <Button kind="outlined" icon={tryOnIcon('bookmark')} onClick={() => void keepLook()}>
              {texts.saveLooks}
            </Button>
            <Button
              kind="outlined"
              icon={tryOnIcon('share')}
              onClick={() => {
                logAnalyticsEvent('sty_result_share', { source: 'editor' })
                void shareMedia('stylmo', picture)
              }}
            >
              {common.share}
            </Button>
            <Button kind="filled" icon={tryOnIcon('download')} onClick={() => void saveMedia('stylmo', [picture])}>
              {common.download}
            </Button>
          </div>
        )}
      </div>
      {panel === 'myLooks' ? (
        <SavedLooksPanel
          chosen={savedLook}
          onPick={setSavedLook}
          action={savedLook && <WearSavedLook look={savedLook} paid={paid} onWear={wear} />}
        />
      ) : (
        panel && (
          <PickerPanel
            picker={picker}
            catalogues={catalogues}
            isWorn={(choice) => wears(look, choice)}
            isChosen={({ entry }) => entry.id === selection?.entry.id}
            refusalOf={(choice) => refusalOf(freeLook, choice)}
            onPick={(choice) => picker.toggleSelection(choice)}
            action={
              selection && (
                <WearButton
                  price={lookPrice(withChange(look, selection), paid)}
                  refusal={wears(look, selection) ? texts.lookJustApplied : refusalOf(freeLook, selection)}
                  onWear={() => void wear(withChange(look, selection))}
                />
              )
            }
          />
        )
      )}
      <CategoryTabBar picker={picker} catalogues={catalogues} hasLooks />
    </div>
  )
}

/**
 * Refusals are looked up by the file path of the item, not by the id of the entry. Until the free
 * look is loaded there are none, so nothing is refused yet.
 */
function refusalOf(freeLook: FreeLook | undefined, { entry }: EntrySelection): string | null {
  const code = freeLook?.refusals[entry.item.filePath]
  return code ? textNamed(jobErrorText(code)) : null
}

interface WearButtonProps {
  /**
   * A price of 0 is drawn as no price.
   */
  price: number
  /** Said in place of the button. */
  refusal: string | null
  onWear: () => void
}

function WearButton({ price, refusal, onWear }: WearButtonProps) {
  const { applyThisStyle } = useTexts('stylmo')
  return refusal ? (
    <p className={styles.notice}>{refusal}</p>
  ) : (
    <div>
      <Button kind="next" size="large" wide price={price || ''} onClick={onWear}>
        {applyThisStyle}
      </Button>
    </div>
  )
}

/** Puts on a saved look as a whole, in place of what is worn. */
function WearSavedLook({
  look: saved,
  paid,
  onWear,
}: {
  look: SavedLook
  paid: ReadonlySet<string>
  onWear: (look: Look) => Promise<void>
}) {
  // Keeps whatever resolveLook failed with. Only an error that carries a `userMessage` is shown;
  // any other leaves the place empty, just as loading does.
  const [failure, setFailure] = useState<unknown>()
  // Resolved again when another saved look is chosen, because `saved` is the dependency. The price
  // can be told only after this, since it is worked out from the resolved entries and the paid
  // ones.
  const look = useLoaded(() => resolveLook(saved.operations), [saved], { failed: setFailure })
  if (look) return <WearButton price={lookPrice(look, paid)} refusal={null} onWear={() => void onWear(look)} />
  return failure instanceof Error && 'userMessage' in failure ? (
    <p className={styles.notice}>{String(failure.userMessage)}</p>
  ) : null
}
