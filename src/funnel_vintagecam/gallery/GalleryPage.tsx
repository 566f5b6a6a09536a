/*
 * Shows the gallery by month and lets shots be opened, imported, downloaded or deleted. One piece
 * of state, the set of selected ids, decides the mode: null means a tap opens the editor, a set,
 * even an empty one, means a tap marks the shot and the footer with its actions is there. The list
 * itself comes from a hook, and the page keeps no copy of it. Deleting and downloading work on the
 * selected ids and end the selection once they succeed.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import { openEditPage } from '@/funnel_vintagecam/edit/EditPage'
import { FunnelButton, funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import funnel from '@/funnel_vintagecam/funnel.module.css'
import { darkroom } from '@/funnel_vintagecam/gallery/darkroom'
import { saveShots } from '@/funnel_vintagecam/gallery/exports'
import styles from '@/funnel_vintagecam/gallery/GalleryPage.module.css'
import { deleteGalleryItems, type GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { importShot } from '@/funnel_vintagecam/gallery/importShot'
import { formatClipTime, groupByMonth } from '@/funnel_vintagecam/gallery/months'
import { ShotThumbnail } from '@/funnel_vintagecam/gallery/ShotThumbnail'
import { useGalleryItems } from '@/funnel_vintagecam/gallery/useGalleryItems'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLeaveGuard } from '@/gui_widgets/routeContext'
import { activeLanguage } from '@/l10n/languages'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

export const openGallery = (): Promise<unknown> =>
  navigator().push({ name: 'vin_gallery', kind: 'page', theme: 'dark', content: <GalleryPage /> })

/** All shots by months. Several can be taken along or deleted at once. */
function GalleryPage() {
  const texts = useTexts('vintagecam')
  const common = useTexts('common')
  const { items, failed, load } = useGalleryItems()
  /** Null while nothing is selected by touch. */
  const [selected, setSelected] = useState<ReadonlySet<string> | null>(null)
  useEffect(() => logScreenView('vin_gallery'), [])
  const isLoaded = items !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the list is there
  useEffect(() => {
    // Histories are checked here and late shots developed without holding up the page. The effect
    // hangs on whether there is a list, not on its content, so replacing one list with another
    // does not run it again.
    if (items) void darkroom().catchUpAll(items)
  }, [isLoaded])

  // Starts with an empty set and ends with null, so a selection is forgotten when the mode ends.
  const toggleSelectionMode = () => {
    const next = selected ? null : new Set<string>()
    setSelected(next)
    logAnalyticsEvent('vin_select_change', { active: next ? 'on' : 'off' })
  }
  // While shots are being selected, the first attempt to leave ends the selection and answers
  // false; the next one answers true. The answer uses the value of this render, so the toggle just
  // before does not change it.
  useLeaveGuard(() => {
    if (selected) toggleSelectionMode()
    return !selected
  })
  const tap = (item: GalleryItem) => {
    if (selected) {
      // React compares state by identity, so the change goes into a copy; the same set, altered in
      // place, would not be drawn again.
      const next = new Set(selected)
      // Set.delete answers false when the id was not there, which makes this a toggle: from {a,
      // b}, a tap on b leaves {a}, and another brings b back.
      if (!next.delete(item.id)) next.add(item.id)
      setSelected(next)
      return
    }
    logAnalyticsEvent('vin_editor_tap', { item_id: item.id, kind: item.kind })
    void openEditPage(item)
  }
  const add = async () => {
    // Without an item from the import, the gallery stays as it is.
    const item = await importShot()
    if (item) void openEditPage(item)
  }
  const remove = async () => {
    const ids = selected ?? new Set()
    // Covers both no selection and an empty one, so nobody is asked to confirm deleting nothing.
    if (!ids.size) return
    // Declining ends here, before the event is logged, and keeps the selection.
    if (!(await showWarningConfirm(texts.deleteShots({ count: ids.size }), { confirmLabel: common.delete }))) return
    logAnalyticsEvent('vin_delete_confirm', { count: ids.size })
    // The work answers true so that its completion can be told from an empty answer; without one
    // the selection stays for another try.
    const done = await runWithBusyIndicator(async () => {
      await deleteGalleryItems(ids)
      return true
    })
    if (done) setSelected(null)
  }
  const download = async () => {
    // Filtering the list gives the shots in gallery order, not in the order they were tapped, and
    // skips ids that are no longer listed.
    const chosen = (items ?? []).filter(({ id }) => selected?.has(id))
    if (!chosen.length) return
    logAnalyticsEvent('vin_bulk_download', { count: chosen.length })
    // The selection outlives a save that did not succeed, so the same shots can be tried again.
    if (await saveShots(chosen)) setSelected(null)
  }

  const count = selected?.size ?? 0
  // With 0 selected the label stands alone, without a count.
  const counted = (label: string) => (count ? common.labelWithCount({ label, count }) : label)
  // The order of the cases matters. Shots that are there stay visible even if failed is set, a
  // failure comes before the empty state, and the ring is left for a list that is still null.
  return (
    <div className={funnel.room}>
      <header className={styles.bar}>
        <FunnelButton icon="back" label={common.back} directional onClick={() => void navigator().leave()} />
        <h1>{common.gallery}</h1>
        <FunnelButton
          icon={selected ? 'close' : 'select'}
          label={selected ? common.cancel : common.select}
          size={20}
          disabled={!items?.length}
          onClick={toggleSelectionMode}
        />
        <FunnelButton icon="plus" label={texts.pickFromDevice} size={20} onClick={() => void add()} />
        <FunnelButton
          icon="settings"
          label={common.settings}
          size={20}
          onClick={() => void pushPage('page_settings')}
        />
      </header>
      {items?.length ? (
        <div className={styles.months}>
          {groupByMonth(items).map((group) => (
            <section key={group.month.getTime()}>
              <h2>{monthTitle(group.month)}</h2>
              <div className={styles.grid}>
                {group.items.map((item) => (
                  <GalleryTile
                    key={item.id}
                    item={item}
                    selected={selected ? selected.has(item.id) : null}
                    onTap={() => tap(item)}
                  />
                ))}
              </div>
            </section>
          ))}
        </div>
      ) : failed ? (
        <EmptyState title={texts.galleryDidNotOpen}>
          <Button onClick={load}>{common.tryAgain}</Button>
        </EmptyState>
      ) : items ? (
        <EmptyState icon={funnelIcon('camera')} title={texts.noPhotosYet} text={texts.photosYouCaptureWillAppear}>
          <Button onClick={() => void add()}>{texts.pickFromDevice}</Button>
        </EmptyState>
      ) : (
        <ProgressRing size={32} className={styles.waiting} />
      )}
      {selected && (
        <footer className={styles.actions}>
          <button type="button" disabled={!count} onClick={() => void download()}>
            {counted(common.download)}
          </button>
          <button type="button" disabled={!count} data-danger onClick={() => void remove()}>
            {counted(common.delete)}
          </button>
        </footer>
      )}
    </div>
  )
}

function monthTitle(month: Date): string {
  // Intl takes language tags with a hyphen and throws a RangeError for an underscore: "pt_BR" has
  // to become "pt-BR".
  const locale = activeLanguage.value.replace('_', '-')
  return new Intl.DateTimeFormat(locale, { month: 'long', year: 'numeric' }).format(month)
}

interface GalleryTileProps {
  item: GalleryItem
  /** Null while nothing can be selected. */
  selected: boolean | null
  onTap: () => void
}

/**
 * The label names the kind and the moment of the shot, since the picture says neither to a screen
 * reader. Outside selection aria-pressed is left out altogether; false would announce a toggle
 * that is off. A clip of unknown length is shown with the time for 0 seconds.
 */
function GalleryTile({ item, selected, onTap }: GalleryTileProps) {
  const texts = useTexts('vintagecam')
  const isClip = item.kind === 'video'
  const date = new Intl.DateTimeFormat(useValue(activeLanguage).replace('_', '-'), {
    dateStyle: 'medium',
    timeStyle: 'short',
  }).format(item.capturedAt)
  return (
    <button
      type="button"
      className={styles.tile}
      aria-pressed={selected ?? undefined}
      aria-label={`${isClip ? texts.videoLabel : texts.photoLabel}, ${date}`}
      onClick={onTap}
    >
      <ShotThumbnail item={item} />
      {isClip && (
        <>
          <span className={styles.play}>
            <AppIcon icon={funnelIcon('play')} size={11} label="" />
          </span>
          <span className={styles.length}>{formatClipTime(item.durationSec ?? 0)}</span>
        </>
      )}
      {selected !== null && (
        <span className={styles.mark} data-selected={selected || undefined}>
          {selected && <AppIcon icon={funnelIcon('check')} size={12} label="" />}
        </span>
      )}
    </button>
  )
}
