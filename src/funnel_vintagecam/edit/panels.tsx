/*
 * Holds the controls below the preview: crop ratios, adjustment sliders, light leak, the strip of
 * looks and the confirm bar. The panels keep no edits themselves. They read the working record and
 * send partial changes through update, and what is marked as chosen is worked out from that record
 * on each render. Confirming and cancelling are left to the callbacks of the bar.
 */
import { useRef } from 'react'
import { useChosenInMiddle } from '@/editing/panels/middle'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import { CameraBody } from '@/funnel_vintagecam/camera/CameraBottomBar'
import { aspectOf, cropAspect, fullCrop } from '@/funnel_vintagecam/edit/cropBox'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import type { ShotEditor } from '@/funnel_vintagecam/edit/useShotEditor'
import { FunnelButton } from '@/funnel_vintagecam/FunnelIcon'
import type { CameraMode, LookCatalogue } from '@/funnel_vintagecam/shots/catalogue'
import {
  cropRatios,
  lightLeakTones,
  type VintageCamCropRatio,
  type VintageCamEditRecord,
} from '@/funnel_vintagecam/shots/editRecords'
import { lookIdOf } from '@/funnel_vintagecam/shots/shotLooks'
import { KitText } from '@/gui_widgets/controls/KitText'
import { useTexts } from '@/l10n/useTexts'

/**
 * What a panel needs to try something out: the record as it stands and the way to change it.
 */
type Tried = Pick<ShotEditor, 'working' | 'update'>

/** ✕ and ✓ below what is being tried. */
export function ConfirmCancelBar({
  prefix,
  onCancel,
  onConfirm,
}: {
  /**
   * Becomes part of the button ids, so vin_edit_crop gives vin_edit_crop_cancel and
   * vin_edit_crop_confirm.
   */
  prefix: string
  onCancel: () => void
  onConfirm: () => void
}) {
  const { cancel, confirm } = useTexts('common')
  return (
    <div className={styles.confirm}>
      <FunnelButton id={`${prefix}_cancel`} icon="confirm_cross" label={cancel} size={18} onClick={onCancel} />
      <FunnelButton id={`${prefix}_confirm`} icon="confirm_tick" label={confirm} size={18} onClick={onConfirm} />
    </div>
  )
}

/**
 * The original ratio has no entry, and the panel falls back to its translated name.
 */
const ratioNames: Partial<Record<VintageCamCropRatio, string>> = {
  square: '1:1',
  fourFive: '4:5',
  threeFour: '3:4',
  twoThree: '2:3',
  fourThree: '4:3',
  sixteenNine: '16:9',
  nineSixteen: '9:16',
}

/**
 * Picking a ratio replaces the crop with the largest centred one, so an earlier position or size
 * is lost. In a picture of shape 1.5, square gives the full height and the width from 1/6 to 5/6.
 */
export function CropPanel({ working, update, shape }: Tried & { shape: number }) {
  const { original } = useTexts('editor')
  // Measured from the rectangle itself and matched within one percent, which absorbs rounding. The
  // recorded ratio is tried first, because two can coincide: in a square picture both original and
  // square fit, and the one that was picked stays marked.
  const aspect = aspectOf(working.cropRect, shape)
  // A shot begins as it was seen, which is none that was chosen here.
  const chosen = [working.cropRatio, ...cropRatios].find(
    (ratio) => Math.abs(cropAspect(ratio, shape) / aspect - 1) < 0.01,
  )
  return (
    <div className={styles.chips}>
      {cropRatios.map((ratio) => (
        <button
          key={ratio}
          type="button"
          aria-pressed={ratio === chosen}
          onClick={() => update({ cropRatio: ratio, cropRect: fullCrop(cropAspect(ratio, shape), shape) })}
        >
          <bdi>{ratioNames[ratio] ?? original}</bdi>
        </button>
      ))}
    </div>
  )
}

/**
 * Each name serves as the key of both the label and the record's field, so a further slider needs
 * it in both. The middle of the range, 100, is neutral.
 */
export function AdjustPanel({ working, update }: Tried) {
  const texts = useTexts('common')
  return (
    <div className={styles.sliders}>
      {(['brightness', 'contrast', 'saturation'] as const).map((name) => (
        <OptionSlider
          key={name}
          label={texts[name]}
          value={working[name]}
          max={200}
          neutral={100}
          onChange={(value) => update({ [name]: value })}
        />
      ))}
    </div>
  )
}

/**
 * Picking a tone also raises an intensity of 0 to 60. An intensity already set, say 25, is kept.
 */
export function LightLeakPanel({ working, update }: Tried) {
  const texts = useTexts('vintagecam')
  const { intensity } = useTexts('common')
  const names = { warm: texts.toneWarm, cool: texts.toneCold, neutral: texts.toneNeutral }
  return (
    <>
      <OptionSlider
        label={intensity}
        value={working.lightLeakIntensity}
        onChange={(lightLeakIntensity) => update({ lightLeakIntensity })}
      />
      <fieldset className={styles.tones} aria-label={texts.toneLabel}>
        {lightLeakTones.map((tone) => (
          <button
            key={tone}
            type="button"
            data-tone={tone}
            aria-pressed={tone === working.lightLeakTone}
            // A tone without light would change nothing that one sees.
            onClick={() =>
              update({ lightLeakTone: tone, ...(working.lightLeakIntensity === 0 && { lightLeakIntensity: 60 }) })
            }
          >
            {names[tone]}
          </button>
        ))}
      </fieldset>
    </>
  )
}

/** A look without any strength is none. */
const shownLook = (record: VintageCamEditRecord, kind: CameraMode): string | null =>
  record.lutIntensity > 0 ? lookIdOf(record, kind) : null

/**
 * The committed record is needed besides the working one, to give a look its confirmed strength
 * back.
 */
interface LookStripProps extends Tried, Pick<ShotEditor, 'committed'> {
  kind: CameraMode
  catalogue: LookCatalogue
}

/** All cameras of the shot's kind: a tap shows it as that one would have taken it. */
export function LookStrip({ working, committed, update, kind, catalogue }: LookStripProps) {
  // Null when the strength is 0, and then no look is marked.
  const chosen = shownLook(working, kind)
  const strip = useRef<HTMLDivElement>(null)
  useChosenInMiddle(strip, chosen)
  // Going back to the committed look restores its strength, say 70, while another look starts at
  // 100. If the committed strength is 0, that look counts as none, so tapping it gives 100 too.
  const choose = (id: string): Partial<VintageCamEditRecord> => ({
    ...(kind === 'video' ? { videoLookId: id } : { photoLookId: id }),
    lutIntensity: id === shownLook(committed, kind) ? committed.lutIntensity : 100,
  })
  return (
    <div ref={strip} className={styles.looks}>
      {catalogue[kind].map((look) => (
        <button
          key={look.id}
          type="button"
          id={`vin_edit_look_${look.id}`}
          aria-pressed={look.id === chosen}
          onClick={() => update(choose(look.id))}
        >
          <span>
            <CameraBody look={look} size={48} />
          </span>
          <KitText maxLines={2}>{look.name}</KitText>
        </button>
      ))}
    </div>
  )
}
