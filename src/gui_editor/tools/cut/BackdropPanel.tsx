import { useState } from 'react'
import { platform } from '@/app/environment'
import type { Backdrop, Placement } from '@/engine/vision/visionEngine'
import { BoxHandles } from '@/gui_editor/canvas/BoxHandles'
import { type IconOption, OptionIconStrip } from '@/gui_editor/panels/OptionIconStrip'
import panels from '@/gui_editor/panels/panels.module.css'
import { useSession } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/cut/cut.module.css'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { useValue } from '@/platform/notifier'

type Kind = 'transparent' | 'blurred' | 'photo' | 'colour'

const colours = [
  ...['#ffffff', '#f44336', '#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688'],
  ...['#4caf50', '#8bc34a', '#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#9e9e9e', '#607d8b'],
  '#000000',
]

/** What stands behind the one who was cut out. */
export function BackdropPanel({ photo }: { photo: ImageBitmap | null }) {
  const session = useSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<Backdrop | null>(null)
  const [kind, setKind] = useState<Kind>('transparent')
  // An undo takes the backdrop away.
  const backdrop = tool?.previews ? chosen : null

  const put = (next: Backdrop | null) => {
    setChosen(next)
    session.preview(next && ((vision) => vision.putBehind(next)))
  }
  const pick = async () => {
    const path = await getImage()
    if (!path) return
    const [size, picture] = [await platform().codec.size(path), session.shown.value!]
    setKind('photo')
    put({ photo: path, place: covering(size, picture) })
  }
  const choose = (next: Kind) => {
    if (next === 'photo') return void pick()
    setKind(next)
    if (next === 'transparent') put(null)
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
        <BoxHandles
          box={backdrop.place}
          mayTurn={false}
          least={0.1}
          label={common.photographWord}
          onChange={(place) => put({ ...backdrop, place })}
        />
      )}
      {kind === 'colour' && (
        <div className={styles.colours}>
          {colours.map((colour) => (
            <button
              key={colour}
              type="button"
              aria-label={colour}
              aria-pressed={backdrop !== null && 'colour' in backdrop && backdrop.colour === colour}
              className={styles.colour}
              style={{ background: colour }}
              onClick={() => put({ colour })}
            />
          ))}
        </div>
      )}
      <OptionIconStrip
        options={options}
        selected={backdrop || kind === 'colour' ? kind : 'transparent'}
        onSelect={choose}
      />
    </div>
  )
}

interface Size {
  width: number
  height: number
}

/** As small as it can be without leaving anything of the picture open. */
function covering(photo: Size, picture: Size): Placement {
  const scale = Math.max(picture.width / photo.width, picture.height / photo.height)
  const longer = Math.max(picture.width, picture.height)
  return { x: 0.5, y: 0.5, width: (photo.width * scale) / longer, height: (photo.height * scale) / longer, angle: 0 }
}
