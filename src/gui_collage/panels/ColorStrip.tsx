import { ColorSwatches, groundColors } from '@/editing/panels/ColorSwatches'
import { useCollageSession } from '@/gui_collage/session/useCollage'

interface ColorStripProps {
  label: string
  /** As "#rrggbb". */
  selected: string | null
  /** Changes the collage that shows. */
  onShow: (color: string) => void
}

/** The colour of a part of the collage. */
export function ColorStrip({ label, selected, onShow }: ColorStripProps) {
  const session = useCollageSession()
  return (
    <ColorSwatches
      label={label}
      colors={groundColors}
      selected={selected}
      onSelect={(color) => {
        onShow(color)
        session.keep()
      }}
      onMix={(color) => {
        onShow(color)
        session.keepSoon()
      }}
    />
  )
}
