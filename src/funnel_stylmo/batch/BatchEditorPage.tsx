/*
 * Lets one look be put together for all photos in the try-on state, then sends them off as a
 * batch. The gate holds the editor back until the catalogues are there, so the first look can be
 * resolved against them on mount. Picks change only the local `look`; pressing the button hands it
 * to startBatch, and the page then gives way to the one with the results.
 */
import { useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { replacePage } from '@/app/routing/pages'
import { batchPrice, startBatch } from '@/funnel_stylmo/batch/batch'
import { CatalogueGate } from '@/funnel_stylmo/editor/CatalogueGate'
import { worn } from '@/funnel_stylmo/editor/EditorPage'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import { CategoryTabBar, PickerPanel } from '@/funnel_stylmo/editor/PickerPanel'
import { type Catalogues, Picker, panelForIntent } from '@/funnel_stylmo/editor/picking'
import { type EntrySelection, entryName, type Look, wears, withChange } from '@/funnel_stylmo/looks/look'
import { takeLookToOpen } from '@/funnel_stylmo/navigation'
import { type TryOnIntent, tryOnState } from '@/funnel_stylmo/tryOnState'
import { TryOnHeader, TryOnPageFrame } from '@/funnel_stylmo/views'
import { Button } from '@/gui_widgets/controls/Button'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useValue } from '@/platform/notifier'

/** Where one look is put together for several photos. */
export function BatchEditorPage({ intent }: { intent: TryOnIntent }) {
  useEffect(() => logScreenView('sty_editor'), [])
  return (
    <TryOnPageFrame scrolls={false} header={<TryOnHeader icon="close" />}>
      <CatalogueGate>{(catalogues) => <BatchEditor catalogues={catalogues} intent={intent} />}</CatalogueGate>
    </TryOnPageFrame>
  )
}

function BatchEditor({ catalogues, intent }: { catalogues: Catalogues; intent: TryOnIntent }) {
  const texts = useTexts('stylmo')
  const { pleaseWait } = useTexts('common')
  const { photos } = useValue(tryOnState())
  const [picker] = useState(() => new Picker(panelForIntent(intent)))
  const { panel } = useValue(picker)
  // Filled by an initializer, so that the look to open is taken on mount and not on each render.
  // Without one the look starts empty.
  const [look, setLook] = useState<Look>(() => worn(catalogues, takeLookToOpen()?.operations ?? []))
  // A worn entry comes off, any other goes on through withChange. Id and category are compared
  // together, so an entry with the same id in another category stays. The update works on the old
  // state, so two quick picks don't overwrite each other.
  const toggle = (choice: EntrySelection) =>
    setLook((old) =>
      wears(old, choice)
        ? old.filter(({ entry, category }) => entry.id !== choice.entry.id || category !== choice.category)
        : withChange(old, choice),
    )
  const start = async () => {
    // startBatch checks the credits before it creates a project, so a refusal for lack of them
    // leaves nothing behind. Without a batch id the page stays open and keeps the look.
    const batch = await runWithBusyIndicator(() => startBatch(photos, look), { label: pleaseWait })
    if (batch) void replacePage('page_stylmo_batch_result', { batch })
  }
  // Also multiplies the price: a look that costs 3 comes to 12 for 4 photos. With no photo or an
  // empty look the button is disabled, and a total of 0 is drawn as no price.
  const count = photos.length
  return (
    <div className={styles.layout}>
      <div className={styles.picture}>
        <div className={styles.main}>
          <div className={styles.photos}>
            {photos.map((photo) => (
              <span key={photo}>
                <Thumbnail src={photo} />
              </span>
            ))}
          </div>
        </div>
        <ul className={styles.names}>
          {look.map(({ entry, category }) => (
            <li key={`${category} ${entry.id}`} className={styles.worn}>
              {entryName(entry)}
            </li>
          ))}
        </ul>
        <div className={styles.batchButton}>
          <Button
            kind="next"
            size="large"
            wide
            disabled={!look.length || !count}
            price={batchPrice(look, count) || ''}
            onClick={() => void start()}
          >
            {count === 1 ? texts.applyThisStyle : texts.applyToAllPhotos({ count })}
          </Button>
        </div>
      </div>
      {panel && (
        <PickerPanel
          picker={picker}
          catalogues={catalogues}
          isWorn={(choice) => wears(look, choice)}
          isChosen={(choice) => wears(look, choice)}
          refusalOf={() => null}
          onPick={toggle}
        />
      )}
      <CategoryTabBar picker={picker} catalogues={catalogues} hasLooks={false} />
    </div>
  )
}
