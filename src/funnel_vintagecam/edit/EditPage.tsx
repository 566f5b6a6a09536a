/*
 * Lays out the editor of one gallery item and ties its parts together. The editor hook supplies
 * the opened shot and two records: the working one, which the panels, trim bar and crop layer
 * change through update, and the committed one, which it is compared with. The preview is drawn
 * from the working record, so a change shows before it is confirmed. Confirming hands the working
 * record to commit, and downloading, leaving or picking a tool after a look can trigger that as
 * well.
 */
import { type CSSProperties, useEffect } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { useScreenMetrics } from '@/app/screen'
import { framedSize } from '@/engine/looks/camera/frames'
import { ClipPreview, useClipPlayer } from '@/funnel_vintagecam/edit/ClipPreview'
import { CropLayer } from '@/funnel_vintagecam/edit/CropLayer'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import { PhotoPreview } from '@/funnel_vintagecam/edit/PhotoPreview'
import { AdjustPanel, ConfirmCancelBar, CropPanel, LightLeakPanel, LookStrip } from '@/funnel_vintagecam/edit/panels'
import { TrimPanel } from '@/funnel_vintagecam/edit/TrimPanel'
import { type OpenedShot, useShotEditor, type VintageCamEditorTool } from '@/funnel_vintagecam/edit/useShotEditor'
import { FunnelButton, funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import funnel from '@/funnel_vintagecam/funnel.module.css'
import { saveShots } from '@/funnel_vintagecam/gallery/exports'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { findListEntryById } from '@/funnel_vintagecam/shots/catalogue'
import type { VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { frameOfShot, lookIdOf } from '@/funnel_vintagecam/shots/shotLooks'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useLeaveGuard } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

export const openEditPage = (item: GalleryItem): Promise<unknown> =>
  navigator().push({ name: 'vin_edit', kind: 'page', theme: 'dark', content: <EditPage item={item} /> })

/**
 * In shares of the picture, like each crop rectangle here, so it fits a shot of whatever size.
 */
const wholeCrop = { left: 0, top: 0, right: 1, bottom: 1 }
/**
 * Pairs the editor's name for a tool with the name of its icon; the two differ for the light leak.
 */
const tools = [
  ['crop', 'crop'],
  ['adjust', 'adjust'],
  ['lightLeak', 'light_leak'],
] as const satisfies readonly (readonly [VintageCamEditorTool, string])[]

/**
 * A photo carries its own width and height, while those of a clip are in its facts.
 */
const sizeOfShot = (shot: OpenedShot) => (shot.kind === 'photo' ? shot.photo : shot.facts)

/** Width over height of what the preview shows. */
function shapeOf(shot: OpenedShot, record: VintageCamEditRecord, isBare: boolean): number {
  // The crop shares are turned into pixels before the frame is added, as the frame goes around
  // what is left. A photo of 4000 by 3000 cut to its left half is 2000 by 3000, so without a frame
  // the shape is about 0.67. Clips get no frame added here, nor does a photo that is being
  // cropped.
  const { cropRect } = record
  const { width, height } = sizeOfShot(shot)
  const part = { width: width * (cropRect.right - cropRect.left), height: height * (cropRect.bottom - cropRect.top) }
  const frame = !isBare && shot.kind === 'photo' && frameOfShot(record, 'photo')
  const shown = frame ? framedSize(part, frame) : part
  return shown.width / shown.height
}

/** One shot with its tools: what one sees is what its file will be. */
function EditPage({ item }: { item: GalleryItem }) {
  const texts = useTexts('vintagecam')
  const common = useTexts('common')
  const editor = useShotEditor(item)
  const { shot, working, committed, tool } = editor
  // Opened at page level because the preview, the trim bar and the download all use the same
  // player. For a photo it stays null.
  const player = useClipPlayer(item.kind === 'video')
  const { width, height } = useScreenMetrics()
  useEffect(() => logScreenView('vin_edit'), [])

  const isCropping = tool === 'crop'
  // While one crops, the whole shot is there again, without what stands around it.
  const shown = isCropping ? { ...working, cropRect: wholeCrop } : working
  const names = { crop: common.crop, adjust: common.adjust, lightLeak: texts.lightLeak }
  /** Answers whether what one sees holds now. */
  const confirm = () => {
    // A pick is logged only when the look differs from the committed one, so confirming a mere
    // trim or crop logs none. The answer of commit is passed on, and both download and the leave
    // guard wait for it before they proceed.
    const id = lookIdOf(working, item.kind)
    if (shot && id !== lookIdOf(committed, item.kind)) {
      const look = findListEntryById(shot.catalogue, id)
      logAnalyticsEvent('vin_look_pick', { look_id: look?.id ?? 'none', kind: item.kind })
    }
    return editor.commit(working)
  }
  const download = async () => {
    logAnalyticsEvent('vin_edit_download', { count: 1 })
    // Saving gets the item alone, not the working record, so pending changes have to be committed
    // first. If commit answers no, nothing is saved. Without changes the item is saved straight
    // away.
    player?.pause()
    if (!editor.hasChanged || (await confirm())) await saveShots([item])
  }
  const selectTool = (next: VintageCamEditorTool) => {
    // Whoever goes on with a look wants it.
    if (!tool && editor.hasChanged) void confirm()
    editor.selectTool(next)
  }
  // Back leads out of a tool first.
  useLeaveGuard(() => {
    // With a tool open the answer is no: its changes are cancelled and the page stays. Without
    // one, the page may go at once if nothing changed, and otherwise only if the commit succeeds.
    if (tool) editor.cancel()
    return !tool && (!editor.hasChanged || confirm())
  })
  // Serves only to name the confirm bar's buttons. An open tool comes first, then a changed trim,
  // and what remains counts as a look: with no tool open and a moved trim handle the prefix is
  // vin_edit_trim.
  const isTrimming = working.trimStart !== committed.trimStart || working.trimEnd !== committed.trimEnd
  // While cropping, the shown record has the whole crop, so this is the shape of the full picture,
  // which the crop arithmetic needs. The 1 only fills in until a shot is open.
  const shape = shot ? shapeOf(shot, shown, isCropping) : 1
  // The layer gets the working record with the real crop rectangle, while the preview below it
  // gets the whole picture. Outside cropping this is false, which the previews take as a sign to
  // draw the frame.
  const cropLayer = isCropping && <CropLayer record={working} shape={shape} onChange={editor.update} />
  // A failed opening is checked before a missing shot, so it shows the retry button and not an
  // endless ring. The wide layout needs both a landscape screen and 600 of width: 800 by 500 has
  // it, 560 by 400 does not.
  return (
    <div className={funnel.room}>
      <h1 className="unseen">{common.edit}</h1>
      <header className={styles.bar}>
        <FunnelButton icon="back" label={common.back} directional onClick={() => void navigator().leave()} />
        <i />
        <FunnelButton
          icon="undo"
          label={common.undo}
          size={20}
          disabled={!editor.canUndo}
          onClick={() => void editor.step(-1)}
        />
        <FunnelButton
          icon="redo"
          label={common.redo}
          size={20}
          disabled={!editor.canRedo}
          onClick={() => void editor.step(1)}
        />
        <FunnelButton
          icon="download"
          label={common.download}
          size={20}
          disabled={!shot}
          onClick={() => void download()}
        />
      </header>
      {editor.failed ? (
        <EmptyState title={texts.shotDidNotOpen}>
          <Button onClick={() => void editor.open()}>{common.tryAgain}</Button>
        </EmptyState>
      ) : !shot ? (
        <ProgressRing size={32} className={styles.waiting} />
      ) : (
        <div className={styles.body} data-wide={(width > height && width >= 600) || undefined}>
          <div className={styles.stage}>
            <div className={styles.frame} style={{ '--shape': shape } as CSSProperties}>
              {shot.kind === 'photo' ? (
                <PhotoPreview item={item} shot={shot} record={shown} bareUnder={cropLayer} />
              ) : (
                <ClipPreview item={item} shot={shot} record={shown} player={player} bareUnder={cropLayer} />
              )}
            </div>
          </div>
          <div className={styles.side}>
            {shot.kind === 'video' && !isCropping && (
              <TrimPanel record={working} seconds={shot.facts.seconds} player={player} onChange={editor.update} />
            )}
            {tool ? (
              <section className={styles.panel} aria-label={names[tool]}>
                {tool === 'crop' && <CropPanel {...editor} shape={shape} />}
                {tool === 'adjust' && <AdjustPanel {...editor} />}
                {tool === 'lightLeak' && <LightLeakPanel {...editor} />}
              </section>
            ) : (
              <LookStrip {...editor} kind={item.kind} catalogue={shot.catalogue} />
            )}
            {(tool || editor.hasChanged) && (
              <ConfirmCancelBar
                prefix={`vin_edit_${tool === 'lightLeak' ? 'light_leak' : (tool ?? (isTrimming ? 'trim' : 'look'))}`}
                onCancel={editor.cancel}
                onConfirm={() => void confirm()}
              />
            )}
            <nav className={styles.tools}>
              {tools.map(([name, icon]) => (
                <button key={name} type="button" aria-pressed={name === tool} onClick={() => selectTool(name)}>
                  <AppIcon icon={funnelIcon(icon)} size={20} label="" />
                  {names[name]}
                </button>
              ))}
            </nav>
          </div>
        </div>
      )}
    </div>
  )
}
