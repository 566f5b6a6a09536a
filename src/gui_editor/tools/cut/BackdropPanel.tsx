/*
 * Offers what may stand behind a cut-out: nothing, the blurred photo, another photo or a colour.
 * The choice is kept as a backdrop and previewed as a putBehind step. Another photo first covers
 * the picture and can then be moved and sized by handles; while that goes on, the part beyond the
 * edges shows too.
 */
import { type CSSProperties, useState } from 'react'
import { platform } from '@/app/environment'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { ColorSwatches, swatchColors } from '@/editing/panels/ColorSwatches'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import panels from '@/editing/panels/panels.module.css'
import type { Backdrop, Placement } from '@/engine/vision/visionEngine'
import { useSession } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/cut/cut.module.css'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { useValue } from '@/platform/notifier'

type Kind = 'transparent' | 'blurred' | 'photo' | 'colour'

const colours = [...swatchColors, '#607d8b', '#000000']

/** What stands behind the one who was cut out. */
export function BackdropPanel({ photo }: { photo: ImageBitmap | null }) {
  const session = useSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<Backdrop | null>(null)
  // Kept apart from the backdrop because the swatches open before a colour is picked. The strip
  // then marks colour as selected though nothing stands behind yet.
  const [kind, setKind] = useState<Kind>('transparent')
  const [isMoving, setMoving] = useState(false)
  // An undo takes the backdrop away.
  const backdrop = tool?.previews ? chosen : null

  // Null is passed on as it is, so it clears both the choice and the preview.
  const put = (next: Backdrop | null) => {
    setChosen(next)
    session.preview(next && ['putBehind', next])
  }
  const pick = async () => {
    const path = await getImage()
    // The size is needed to place the photo. If no photo was picked or no size came back, the kind
    // and the backdrop stay as they were.
    const size = path && (await runWithBusyIndicator(() => platform().codec.size(path)))
    if (!size) return
    setKind('photo')
    put({ photo: path, place: covering(size, session.shown.value!) })
  }
  const choose = (next: Kind) => {
    // Leaves before the kind is set: pick does that itself once it has a photo, so the strip does
    // not jump to a photo that is not there.
    if (next === 'photo') return void pick()
    // Colour only opens the swatches, and an earlier backdrop stays until one of them is tapped.
    setKind(next)
    if (next === 'transparent') put(null)
    // The photo is not null here, since the blurred option is offered only when there is one.
    if (next === 'blurred') put({ blurred: photo! })
  }

  const options: IconOption<Kind>[] = [
    { key: 'transparent', icon: 'transparent', label: texts.transparent },
    ...(photo ? [{ key: 'blurred', icon: 'blur', label: texts.blurLabel } as const] : []),
    { key: 'photo', icon: 'bgdImage', label: common.photographWord },
    { key: 'colour', icon: 'colors', label: common.color },
  ]
  return (
    <div className={panels.panel}>
      {backdrop && 'place' in backdrop && (
        <>
          {isMoving && <Beyond {...backdrop} />}
          <BoxHandles
            box={backdrop.place}
            mayTurn={false}
            least={0.1}
            label={common.photographWord}
            onChange={(place) => {
              // Set by the first change and not by a mere touch, so the part beyond the edges
              // appears once the photo really moves.
              setMoving(true)
              put({ ...backdrop, place })
            }}
            onEnd={() => setMoving(false)}
          />
        </>
      )}
      {kind === 'colour' && (
        <ColorSwatches
          colors={colours}
          selected={backdrop && 'colour' in backdrop ? backdrop.colour : null}
          onSelect={(colour) => put({ colour })}
        />
      )}
      <OptionIconStrip
        options={options}
        selected={backdrop || kind === 'colour' ? kind : 'transparent'}
        onSelect={choose}
      />
    </div>
  )
}

/** What of the photo lies beyond the picture's edges. */
const Beyond = ({ photo, place }: { photo: string; place: Placement }) => (
  <OverPicture>
    <div className={styles.beyond}>
      <div
        className={styles.photo}
        style={{ '--x': place.x, '--y': place.y, '--width': place.width, '--height': place.height } as CSSProperties}
      >
        <MediaImage src={photo} fit="fill" width="100%" height="100%" />
      </div>
    </div>
  </OverPicture>
)

interface Size {
  width: number
  height: number
}

/** As small as it can be without leaving anything of the picture open. */
function covering(photo: Size, picture: Size): Placement {
  // The larger scale covers both sides. A photo of 1000 by 1000 behind a picture of 1600 by 1200
  // has 1.6 and 1.2 to choose from; 1.6 makes it 1600 by 1600, so 200 pixels hang over at the top
  // and at the bottom.
  const scale = Math.max(picture.width / photo.width, picture.height / photo.height)
  // Both sides are divided by this one length, which keeps the photo's proportions: 1600 by 1600
  // becomes 1 by 1.
  const longer = Math.max(picture.width, picture.height)
  return { x: 0.5, y: 0.5, width: (photo.width * scale) / longer, height: (photo.height * scale) / longer, angle: 0 }
}
