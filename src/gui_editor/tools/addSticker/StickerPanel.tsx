/*
 * Keeps a list of stickers with their places and shows each in a box with handles. Picking, moving
 * and deleting all pass through one function, which stores the new list and hands the session the
 * matching work, so that what is shown and what is kept stay in step.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { StickerPicker } from '@/editing/stickers/StickerPicker'
import type { Sticker } from '@/editing/stickers/stickers'
import { useTried } from '@/editing/toolSession'
import type { Placement } from '@/engine/vision/visionEngine'
import { Bitmap } from '@/gui_editor/canvas/Bitmap'
import { useSession } from '@/gui_editor/session/useSession'
import { useLoaded } from '@/gui_widgets/useLoaded'

/** A sticker on the photo. */
interface Put {
  readonly key: number
  readonly sticker: Sticker
  readonly place: Placement
}
const none: readonly Put[] = []

const width = 0.3
/** The next one does not hide the one before. */
const apart = 0.06

function placeOf({ ratio }: Sticker, before: number): Placement {
  // The shift starts over after four: the middles lie at 0.5, 0.56, 0.62 and 0.68, then at 0.5
  // again.
  const shift = (before % 4) * apart
  return { x: 0.5 + shift, y: 0.5 + shift, width, height: width / ratio, angle: 0 }
}

/** Puts stickers on the photo. Those that move stand still there. */
export function Panel() {
  const session = useSession()
  const [all, setAll] = useTried(session, none)
  const [selected, setSelected] = useState<number | null>(null)
  const made = useRef(0)
  const change = (next: readonly Put[]) => {
    setAll(next)
    // With no sticker left there is nothing to place, so the preview is cleared instead.
    if (!next.length) return session.preview(null)
    session.keepAtConfirm(async () => {
      // Decoding runs side by side, yet Promise.all keeps the order of the list, whichever picture
      // is ready first.
      const layers = next.map(async ({ sticker, place }) => ({
        image: await platform().codec.decode(sticker.path),
        place,
      }))
      return ['placeImages', await Promise.all(layers)]
    })
  }
  const add = (sticker: Sticker) => {
    // Counted up rather than taken from the list's length, which would give a key out twice after
    // a deletion.
    const key = made.current++
    change([...all, { key, sticker, place: placeOf(sticker, all.length) }])
    setSelected(key)
  }
  return (
    <>
      {all.map((put) => (
        <BoxHandles
          key={put.key}
          box={put.place}
          least={0.04}
          most={2}
          selected={put.key === selected}
          label={put.sticker.label}
          content={<Picture path={put.sticker.path} />}
          onChange={(place) => {
            setSelected(put.key)
            // The changed sticker keeps its position in the list and its key, so its box stays
            // mounted during a drag.
            change(all.map((one) => (one === put ? { ...put, place } : one)))
          }}
          onTap={() => setSelected(put.key)}
          onDelete={() => change(all.filter((one) => one !== put))}
        />
      ))}
      <StickerPicker chosen={all.find(({ key }) => key === selected)?.sticker.path ?? null} onPick={add} />
    </>
  )
}

/** As it will stand on the photo. */
function Picture({ path }: { path: string }) {
  const image = useLoaded(() => platform().codec.decode(path), [path])
  // A decoded bitmap holds memory until it is closed, so this happens when another replaces it or
  // the sticker goes.
  useEffect(() => () => image?.close(), [image])
  return image && <Bitmap image={image} />
}
