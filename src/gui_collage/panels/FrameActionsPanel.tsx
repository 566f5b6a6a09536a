/*
 * Shows a row of buttons that act on the photo of one frame. Most of them turn a function from a
 * collage and a frame into a click handler, which session.changeSelected applies to the selected
 * frame. Swapping takes two steps: the button only marks this frame in session.swapSource, and the
 * exchange waits for a second frame. Replacing goes through replaceFrameImage.
 */
import panelStyles from '@/editing/panels/panels.module.css'
import {
  type Collage,
  flipFrameImage,
  moveFrameImage,
  rotateFrameImage,
  zoomFrameImage,
} from '@/gui_collage/layout/collage'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { replaceFrameImage } from '@/gui_collage/session/frameActions'
import { useCollageSession } from '@/gui_collage/session/useCollage'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** So far a photo moves by one tap, as a share of its frame. */
const step = 0.08
const editorIcon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor' })

/** What can be done with the photo of the chosen frame. */
export function FrameActionsPanel({ frame }: { frame: number }) {
  const texts = useTexts('editor')
  const common = useTexts('common')
  const session = useCollageSession()
  const source = useValue(session.swapSource)
  // Builds the handler without running it. The frame comes from session.selected at the time of
  // the click, not from the frame property; only swap and replace use that property.
  const changing = (change: (collage: Collage, frame: number) => Collage) => () => session.changeSelected(change)
  const swap = () => {
    // Works as a switch: a first press marks this frame, and a press while any frame is marked
    // calls the swap off.
    session.swapSource.value = source === null ? frame : null
    // The constant source still holds the value from the render, so this test is not affected by
    // the assignment above and the hint appears only when a swap begins.
    if (source === null) showOverlayToast(texts.tapPhotoToSwap)
  }
  // The label serves as the key of its button and also tells which one is the swap button, so no
  // two entries may share a label.
  const actions: readonly [icon: IconSource, label: string, act: () => void][] = [
    [editorIcon('swap'), texts.swap, swap],
    [editorIcon('replace'), common.replace, () => void replaceFrameImage(session, frame)],
    [editorIcon('rotateImage'), common.rotate, changing(rotateFrameImage)],
    ['zoomIn', texts.zoomIn, changing(zoomFrameImage(1.1))],
    ['zoomOut', texts.zoomOut, changing(zoomFrameImage(0.9))],
    [editorIcon('flipImageHorizontal'), texts.flip, changing(flipFrameImage)],
    // A finger does the same on the photo itself.
    [editorIcon('moveImageLeft'), texts.moveLeft, changing(moveFrameImage(-step, 0))],
    [editorIcon('moveImageRight'), texts.moveRight, changing(moveFrameImage(step, 0))],
    [editorIcon('moveImageUp'), texts.moveUp, changing(moveFrameImage(0, -step))],
    [editorIcon('moveImageDown'), texts.moveDown, changing(moveFrameImage(0, step))],
  ]
  return (
    <PanelFrame>
      <div className={styles.strip}>
        {actions.map(([icon, label, act]) => (
          <button
            key={label}
            type="button"
            className={panelStyles.option}
            aria-pressed={label === texts.swap ? source !== null : undefined}
            onClick={act}
          >
            <span className={panelStyles.circle}>
              <AppIcon icon={icon} size={22} label="" />
            </span>
            <KitText maxLines={1}>{label}</KitText>
          </button>
        ))}
      </div>
    </PanelFrame>
  )
}
