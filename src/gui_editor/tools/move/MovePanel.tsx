/*
 * Lifts a marked thing off the photo and lets a person place it again. `lift` has the session make
 * the picture without the thing and a file with the thing alone; once that succeeds, the panel
 * changes from marking to `Transform`. There the handles and both sliders edit one placement,
 * which is registered with the session to be applied at confirming. Stepping back undoes both
 * parts and returns to marking.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { touchedThings } from '@/editing/marking/touchedThings'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import type { Placement } from '@/engine/vision/visionEngine'
import { Bitmap } from '@/gui_editor/canvas/Bitmap'
import { useEditor } from '@/gui_editor/session/useSession'
import { useReadyToFill } from '@/gui_editor/tools/useReadyToFill'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { useTexts } from '@/l10n/useTexts'
import { nextTimeMs } from '@/platform/files'

interface Lifted {
  /** The file with the thing alone. */
  readonly path: string
  readonly image: ImageBitmap
  /** Where it was. */
  readonly from: Placement
}

/** A marked thing comes off the picture, and can be put down elsewhere, larger, smaller or turned. */
export function Panel() {
  const { session } = useEditor()
  const texts = useTexts('editor')
  const [lifted, setLifted] = useState<Lifted | null>(null)
  useReadyToFill(session)
  const lift = async (marks: Blob, signal: AbortSignal, exact: boolean) => {
    const { mask, staying } = await touchedThings().meant(session, marks, { exact, alone: true })
    // The name comes from the time, and the same path later tells `placePicture` which file to put
    // down.
    const path = `${session.place.folder}${nextTimeMs()}.png`
    const from = (await session.make(['liftMarked', mask, path, staying], { signal })) as Placement | undefined
    // A failed or aborted run leaves the marking panel as it is.
    if (from && !signal.aborted) setLifted({ path, from, image: await platform().codec.decode(path) })
  }
  return lifted ? (
    <Transform lifted={lifted} onBack={() => setLifted(null)} />
  ) : (
    <MarkupPanel action={texts.liftMarked} working={texts.lifting} onDone={lift} />
  )
}

function Transform({ lifted, onBack }: { lifted: Lifted; onBack: () => void }) {
  const { session, setOwnHistory } = useEditor()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { path, image, from } = lifted
  const [place, setPlace] = useState(from)
  // A ref, so that setting it takes effect at once and causes no render. Once stepping back has
  // begun, the effect below must not register the thing again.
  const leaving = useRef(false)

  // Also where it was it has to be put back: the picture below has closed over its place.
  useEffect(() => {
    // `place !== from` compares objects: it is false until the first change, and true from then on
    // even if the thing is moved back to the same numbers.
    if (!leaving.current) session.keepAtConfirm(['placePicture', path, place], place !== from)
  }, [session, path, place, from])
  // `onBack` is a new function at each render of the parent; reading it through a ref keeps the
  // effect below from installing the history anew each time.
  const back = useLatest(onBack)
  useEffect(() => {
    setOwnHistory({
      canStepBack: () => true,
      canStepForward: () => false,
      async stepBack() {
        leaving.current = true
        // The thing first, then the closed gap.
        await session.step(-1)
        await session.step(-1)
        back.current()
      },
      stepForward() {},
      changes: { listen: () => () => {} },
    })
    return () => setOwnHistory(null)
  }, [session, setOwnHistory, back])

  // The slider needs -180 to 179: a turn of 270 degrees becomes (270 + 540) % 360 - 180 = -90.
  const turned = Math.round((place.angle * 180) / Math.PI)
  const scale = place.width / from.width
  return (
    <div className={styles.panel}>
      <BoxHandles
        box={place}
        onChange={setPlace}
        least={0.02}
        most={3}
        label={texts.movedThing}
        content={<Bitmap image={image} />}
      />
      <OptionSlider
        label={common.rotate}
        value={((turned + 540) % 360) - 180}
        min={-180}
        max={180}
        onChange={(degrees) => setPlace({ ...place, angle: (degrees * Math.PI) / 180 })}
      />
      <OptionSlider
        label={texts.scale}
        value={Math.round(Math.log2(scale) * 50)}
        min={-100}
        max={100}
        onChange={(value) => {
          // The scale is logarithmic, so equal ways on the slider are equal factors: 50 doubles
          // the size, -50 halves it, 100 makes it four times as large. Measuring from the original
          // size keeps the proportions and lets no rounding add up.
          const by = 2 ** (value / 50)
          setPlace({ ...place, width: from.width * by, height: from.height * by })
        }}
      />
    </div>
  )
}
