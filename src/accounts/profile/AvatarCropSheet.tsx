/*
 * Shows a decoded picture with a square over it and answers the JPEG cut from that square. The
 * sheet decodes the source, scaled down, and owns both the bitmap and the place, which is the
 * picture's box on the screen together with the square. CropArea measures the box and changes the
 * square by drag or key, all in screen pixels. Only on confirming is the square converted into
 * pixels of the bitmap. Closing without a value means that the person changed their mind.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import styles from '@/accounts/profile/AvatarCropSheet.module.css'
import {
  type Box,
  carrySquare,
  clampSquareIntoImage,
  cropAvatarJpeg,
  firstSquare,
  fitInto,
  resizeSquare,
  type Square,
} from '@/accounts/profile/avatarCrop'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import type { ImageSource } from '@/platform/codec'

/** Lets the person choose the square of a picture that becomes their photo. Answers nothing when they change their mind. */
export const showAvatarCropSheet = (source: ImageSource): Promise<Uint8Array | undefined> =>
  showAppPopup<Uint8Array>(<AvatarCropSheet source={source} />)

/** Far more than the photo needs, and little to draw. */
const longestSide = 1600

async function decodeForCrop(source: ImageSource): Promise<ImageBitmap> {
  const { width, height } = await platform().codec.size(source)
  // Never enlarges. A picture of 4000 by 3000 gets the scale 1600 / 4000 = 0.4 and is decoded at
  // 1600 by 1200; one of 800 by 600 keeps the scale 1.
  const scale = Math.min(1, longestSide / Math.max(width, height))
  return platform().codec.decode(source, { width: Math.round(width * scale), height: Math.round(height * scale) })
}

function AvatarCropSheet({ source }: { source: ImageSource }) {
  const texts = useTexts('common')
  const close = useClose<Uint8Array>()
  const [image, setImage] = useState<ImageBitmap | null>(null)
  const [failed, setFailed] = useState(false)
  // Held here and not in CropArea, because confirm needs it too. It stays null until the area has
  // been measured, and the confirm button is disabled as long.
  const [place, setPlace] = useState<{ box: Box; square: Square } | null>(null)

  useEffect(() => {
    // A bitmap holds memory until it is closed. One that arrives after unmounting is closed on
    // arrival; one that came in time is closed by the cleanup, which finds it in "opened".
    let mounted = true
    let opened: ImageBitmap | undefined
    decodeForCrop(source).then(
      (bitmap) => {
        opened = bitmap
        if (mounted) setImage(bitmap)
        else bitmap.close()
      },
      (error) => {
        logWarning('Profile photo decode failed', error)
        if (mounted) setFailed(true)
      },
    )
    return () => {
      mounted = false
      opened?.close()
    }
  }, [source])

  const confirm = async () => {
    if (!image || !place) return
    const { box, square } = place
    // One scale serves both axes, as the box keeps the proportions of the picture. With a bitmap
    // 1600 wide in a box 400 wide the scale is 4; a box at left 20 and a square at left 70 with
    // side 200 give left 200 and side 800 in the bitmap.
    const scale = image.width / box.width
    const inImage = {
      left: (square.left - box.left) * scale,
      top: (square.top - box.top) * scale,
      side: square.side * scale,
    }
    const jpeg = await runWithBusyIndicator(() => cropAvatarJpeg(image, inImage))
    // Without a JPEG the sheet stays open with the square where it was, so the person can try
    // again or cancel.
    if (jpeg) close(jpeg)
  }

  return (
    <PopupCard className={styles.sheet}>
      <h2 className="textStyle06">{texts.profilePhoto}</h2>
      <div className={styles.area}>
        {failed ? (
          <EmptyState icon="brokenImage" title={texts.couldNotOpenThatPhoto} />
        ) : image ? (
          <CropArea image={image} place={place} setPlace={setPlace} />
        ) : (
          <ProgressRing size={32} label={texts.pleaseWait} />
        )}
      </div>
      <p className={styles.hint}>{texts.dragAndResize}</p>
      <PopupActions>
        <Button onClick={() => close()}>{texts.cancel}</Button>
        <Button kind="filled" disabled={!place} onClick={confirm}>
          {texts.usePhoto}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}

type Place = { box: Box; square: Square } | null

interface CropAreaProps {
  image: ImageBitmap
  place: Place
  /**
   * Takes a function of the old place, so that several pointer moves before the next render add up
   * instead of overwriting each other.
   */
  setPlace: (change: (old: Place) => Place) => void
}

const keyStep = 8

function CropArea({ image, place, setPlace }: CropAreaProps) {
  const texts = useTexts('common')
  const host = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)

  // The observer also reports once when it starts, which gives the first measurement. The first
  // box gets a fresh square; after a resize the old square is carried over into the new box. An
  // area without a size is skipped, so the width that confirm divides by is never zero.
  useLayoutEffect(() => {
    const area = host.current!
    const measure = () => {
      const box = fitInto(image, { width: area.clientWidth, height: area.clientHeight })
      if (box.width > 0)
        setPlace((old) => ({ box, square: old ? carrySquare(old.square, old.box, box) : firstSquare(box) }))
    }
    const observer = new ResizeObserver(measure)
    observer.observe(area)
    return () => observer.disconnect()
  }, [image, setPlace])

  // The canvas has as many pixels as the bitmap, and the style scales it to the box. It is
  // therefore drawn once for each image and not again when the place changes.
  useLayoutEffect(() => {
    canvas.current?.getContext('2d')?.drawImage(image, 0, 0)
  }, [image])

  // Does nothing until there is a place. The box is passed along so that the new square can be
  // kept inside the picture.
  const change = (next: (square: Square, box: Box) => Square) =>
    setPlace((old) => old && { ...old, square: next(old.square, old.box) })
  const move = (x: number, y: number) =>
    change((square, box) => clampSquareIntoImage({ ...square, left: square.left + x, top: square.top + y }, box))
  // Takes a growth in screen pixels. The handle passes the mean of both directions, so a pull of
  // 10 right and 6 down grows the side by 8, before the limits of the box.
  const resize = (by: number) => change((square, box) => resizeSquare(square, by, box))

  // Capturing the pointer lets a drag go on outside the element. The handle lies inside the
  // square, so the press must not bubble: the square would capture the pointer as well and move
  // instead of resizing. Moves do bubble, but act only where the capture is.
  const drag = (act: (x: number, y: number) => void) => ({
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.stopPropagation()
      event.currentTarget.setPointerCapture(event.pointerId)
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (event.currentTarget.hasPointerCapture(event.pointerId)) act(event.movementX, event.movementY)
    },
  })
  // ArrowLeft moves by -8 and 0, plus and minus resize by 8. Other keys return before
  // preventDefault, so that Tab and Enter keep their usual work.
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }[event.key]
    if (direction) move(direction[0]! * keyStep, direction[1]! * keyStep)
    else if (event.key === '+') resize(keyStep)
    else if (event.key === '-') resize(-keyStep)
    else return
    event.preventDefault()
  }

  return (
    <div ref={host} className={styles.crop}>
      <canvas
        ref={canvas}
        width={image.width}
        height={image.height}
        style={place ? { ...place.box } : { display: 'none' }}
      />
      {place && (
        <button
          type="button"
          className={styles.square}
          aria-label={texts.dragAndResize}
          style={{ ...place.square, width: place.square.side, height: place.square.side }}
          onKeyDown={onKeyDown}
          {...drag(move)}
        >
          <span className={styles.handle} {...drag((x, y) => resize((x + y) / 2))} />
        </button>
      )}
    </div>
  )
}
