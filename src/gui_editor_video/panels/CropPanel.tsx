/*
 * Cuts a clip's picture to a part of it, by a frame that is dragged, a shape that is chosen or a
 * slider that shrinks the frame. The film stores a crop as shares of the picture from its left and
 * top edges, while the crop stage works with a frame measured from the picture's middle. frameOf
 * and cropOf translate between the two. The frame is worked out from the film's item at each
 * render and goes back as a preview, so the film stays the one source of it, also after an undo.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { CropStage } from '@/editing/crop/CropStage'
import { type Cut, type Frame, fitted, type Sides, shaped, wholePicture } from '@/editing/crop/frame'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { type Shape, shapes, useShapeOptions } from '@/editing/panels/shapes'
import type { Crop, TimelineItem } from '@/engine/film/film'
import { setCrop } from '@/gui_editor_video/film/edits/canvas'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** Below this many pixels a picture is of no use, so no side is cut shorter. */
const leastPixels = 128
/** So much of the largest frame the slider takes away at most. */
const mostInset = 0.4

/** Shows only a part of a clip's picture. */
export function Panel() {
  const item = useSelectedItem()
  // Both sizes are divided by below, so a clip whose size is missing or zero shows no tool.
  return item?.sourceWidth && item.sourceHeight ? <Cropping item={item} /> : null
}

function Cropping({ item }: { item: TimelineItem }) {
  const [common, editor] = [useTexts('common'), useTexts('editor')]
  const session = useFilmSession()
  const isPlaying = useValue(session.player.state) === 'playing'
  const [shape, setShape] = useState<Shape>('free')
  const { sourceWidth, sourceHeight } = item
  const longer = Math.max(sourceWidth, sourceHeight)
  // The longer side becomes 1. A picture of 1920 by 1080 gets the sides 1 and 0.5625, and the
  // least size is divided by the same longer side to match.
  const sides = { width: sourceWidth / longer, height: sourceHeight / longer }
  const whole = wholePicture(sides)
  const cut: Cut = { ...whole, frame: frameOf(sides, item.transform.crop) }
  const ownRatio = sourceWidth / sourceHeight

  // Just the frame of the cut reaches the film; whatever else the stage has in a cut is dropped
  // here.
  const change = ({ frame }: Cut) => session.preview((film) => setCrop(film, item.clipId, cropOf(sides, frame)))
  // A new shape starts from the whole picture and not from the present frame, so switching shapes
  // back and forth doesn't shrink the cut. A shape without a ratio brings back the whole picture.
  const choose = (next: Shape) => {
    setShape(next)
    const ratio = next === 'ratio' ? ownRatio : shapes[next]
    change(ratio === null ? whole : shaped(sides, whole, ratio))
  }
  // As large as this shape can be.
  const largest = shaped(sides, cut, cut.frame.width / cut.frame.height).frame
  // The slider measures against the largest frame of the present shape, not the present frame, or
  // each move would shrink it further. At 50 percent the share is 1 - 0.5 * 0.4 = 0.8. The
  // slider's value below undoes this: (1 - 0.8) / 0.4 = 0.5. Change both together.
  const inset = (percent: number) => {
    const share = 1 - (percent / 100) * mostInset
    const { x, y } = cut.frame
    change({ ...cut, frame: fitted(sides, { x, y, width: largest.width * share, height: largest.height * share }, 0) })
  }
  return (
    <div className={styles.panel}>
      <CropStage
        sides={sides}
        cut={cut}
        ratio={shape === 'ratio' ? ownRatio : shapes[shape]}
        least={Math.min(leastPixels / longer, sides.width, sides.height)}
        onChange={change}
      >
        <LiveClip />
      </CropStage>
      <div className={styles.turning}>
        <IconButton
          icon={isPlaying ? 'pause' : 'play'}
          label={isPlaying ? common.pause : common.play}
          onClick={() => session.togglePlaying()}
        />
        <OptionSlider
          label={editor.zoomIn}
          value={Math.round(clamp((1 - cut.frame.width / largest.width) / mostInset) * 100)}
          onChange={inset}
        />
      </div>
      <OptionIconStrip options={useShapeOptions()} selected={shape} onSelect={choose} />
    </div>
  )
}

/** The clip as it plays. */
function LiveClip() {
  const { player } = useFilmSession()
  const host = useRef<HTMLDivElement>(null)
  useEffect(() => player.mount(host.current!), [player])
  // The film's last frame shows until the first one of the clip is there: of that, only where the clip lies.
  return <div ref={host} className={styles.sample} style={{ '--fit': 'cover' } as CSSProperties} />
}

/**
 * x and y are the frame's middle, counted from the picture's middle. With a side of 1, a crop from
 * left 0.5 to right 1 gives x = (0.5 + 1 - 1) / 2 = 0.25 and a width of 0.5.
 */
const frameOf = ({ width, height }: Sides, { left, top, right, bottom }: Crop): Frame => ({
  x: ((left + right - 1) / 2) * width,
  y: ((top + bottom - 1) / 2) * height,
  width: (right - left) * width,
  height: (bottom - top) * height,
})

/**
 * The way back from frameOf. With a side of 1, x = 0.25 and a width of 0.5 put the middle at 0.75
 * and half the width at 0.25, so left is 0.5 and right is 1 again.
 */
function cropOf(sides: Sides, { x, y, width, height }: Frame): Crop {
  const [middleX, middleY] = [x / sides.width + 0.5, y / sides.height + 0.5]
  const [halfWidth, halfHeight] = [width / sides.width / 2, height / sides.height / 2]
  return {
    left: clamp(middleX - halfWidth),
    top: clamp(middleY - halfHeight),
    right: clamp(middleX + halfWidth),
    bottom: clamp(middleY + halfHeight),
  }
}
