/*
 * Changes the canvas by gliding its width and height to the size of the chosen shape, with a
 * preview at each step. During the glide the strip marks the target, and afterwards the shape that
 * is read from the film. As long as the panel is open, the clip that was under the playhead at the
 * start is selected, unless something else selects another.
 */
import { useEffect, useState } from 'react'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import styles from '@/editing/panels/panels.module.css'
import { type CanvasShape, canvasShapes, shapeOf, sizeInShape } from '@/gui_editor_video/film/canvasShapes'
import { setCanvas } from '@/gui_editor_video/film/edits/canvas'
import { clipAt } from '@/gui_editor_video/film/timeline'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { useGlide } from '@/gui_editor_video/session/useGlide'
import { lerp } from '@/gui_widgets/animated/curves'
import { useTexts } from '@/l10n/useTexts'

/**
 * The original shape has no label here; the panel fills in a translated one, which the labels of
 * the others override.
 */
const looks: { readonly [shape in CanvasShape]: { readonly icon: string; readonly label?: string } } = {
  original: { icon: 'ratio' },
  oneOne: { icon: 'oneOne', label: '1:1' },
  fourFive: { icon: 'fourFive', label: '4:5' },
  nineSixteen: { icon: 'story', label: '9:16' },
  sixteenNine: { icon: 'sixteenNine', label: '16:9' },
  fourThree: { icon: 'fourThree', label: '4:3' },
  threeTwo: { icon: 'threeTwo', label: '3:2' },
}
const glideMs = 250

/** The shape of the film. */
export function Panel() {
  const { original } = useTexts('editor')
  const session = useFilmSession()
  const glide = useGlide(glideMs)
  const shape = useOf(({ shown }) => shapeOf(shown.value))
  /** On its way there the film passes other shapes. */
  const [heading, setHeading] = useState<CanvasShape | null>(null)
  // Fingers place the clip anew in the shape that it gets.
  useEffect(() => {
    session.selected.value = clipAt(session.shown.value, session.playhead.value)?.clipId ?? null
    return () => {
      session.selected.value = null
    }
  }, [session])
  const choose = (next: CanvasShape) => {
    // The start is what shows now, so a tap during a glide goes on from there. The target comes
    // from the kept film, which unfinished previews do not touch.
    const { canvasWidth, canvasHeight } = session.shown.value
    const { width, height } = sizeInShape(session.kept, next)
    glide((share) => {
      // Canvas sizes stay whole pixels: from 1080 to 1350, a quarter of the way is 1147.5 and
      // becomes 1148.
      const size = {
        width: Math.round(lerp(canvasWidth, width, share)),
        height: Math.round(lerp(canvasHeight, height, share)),
      }
      session.preview((film) => setCanvas(film, size))
      setHeading(share === 1 ? null : next)
    })
  }
  return (
    <div className={styles.panel}>
      <OptionIconStrip
        options={(Object.keys(canvasShapes) as CanvasShape[]).map((key) => ({
          key,
          label: original,
          ...looks[key],
        }))}
        selected={heading ?? shape}
        onSelect={choose}
      />
    </div>
  )
}
