/*
 * Offers the shapes of the canvas as a strip of icons and writes the chosen one into the collage.
 * A tap is a complete choice, so it goes through session.change directly, without the separate
 * show and keep that a slider needs. A collage without a ratio shows the square as selected,
 * though its ratio stays unset until something is tapped.
 */
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import type { CanvasRatio } from '@/gui_collage/layout/collageStyle'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { useCollage } from '@/gui_collage/session/useCollage'
import { useTexts } from '@/l10n/useTexts'

/** The shapes of the whole collage. */
export function Panel() {
  const texts = useTexts('editor')
  const { session, collage } = useCollage()
  // The number pairs read the same in each language; only the last two labels are words and come
  // from the texts.
  const options: readonly IconOption<CanvasRatio>[] = [
    { key: 'ratio3to4', icon: 'threeFour', label: '3:4' },
    { key: 'ratio4to3', icon: 'fourThree', label: '4:3' },
    { key: 'ratio5to4', icon: 'fiveFour', label: '5:4' },
    { key: 'ratio2to3', icon: 'twoThree', label: '2:3' },
    { key: 'ratio3to2', icon: 'threeTwo', label: '3:2' },
    { key: 'ratio9to16', icon: 'story', label: '9:16' },
    { key: 'ratio16to9', icon: 'sixteenNine', label: '16:9' },
    { key: 'ratio1to2', icon: 'oneTwo', label: '1:2' },
    { key: 'ratioPortrait', icon: 'portrait', label: texts.portrait },
    { key: 'ratioSquare', icon: 'oneOne', label: texts.square },
  ]
  return (
    <PanelFrame>
      <OptionIconStrip
        options={options}
        selected={collage.ratio ?? 'ratioSquare'}
        onSelect={(ratio) => session.change((now) => ({ ...now, ratio }))}
      />
    </PanelFrame>
  )
}
