/*
 * Draws a catalogue's sections as chips through a remote layout and keeps the selected chip
 * centred. The layout receives plain data and reports taps by index, while the anchor slot
 * registers an element for each chip that can be scrolled to. A due move waits in a ref until the
 * selected chip's anchor exists, so it works whichever comes first, the selection or the chip.
 */
import { useEffect, useRef } from 'react'
import { logWarning } from '@/app/logging/log'
import { Anchor, ensureCentred, useAnchors } from '@/catalogue/strips/anchors'
import type { ContentSection } from '@/content/catalogue'
import { sectionTitle } from '@/content/itemTitle'
import { easeOut } from '@/gui_widgets/animated/curves'
import { roleColor } from '@/gui_widgets/theme/palette'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface ChipStripProps {
  /** The page of the package "chips" that draws it. */
  page: 'genres' | 'sections'
  sections: readonly ContentSection[]
  selected: number
  onSelect: (index: number) => void
}

const glideMs = 300

/** The sections of a catalogue as a row of chips. The selected one stands in the middle. */
export function ChipStrip({ page, sections, selected, onSelect }: ChipStripProps) {
  const anchors = useAnchors()
  const palette = useColorScheme()
  /** How long the next move may take: none at first, so that the strip appears in its place. */
  const pending = useRef<number | null>(0)
  const centre = (index: number) => {
    const element = anchors.at(index)
    if (index !== selected || !element || pending.current === null) return
    ensureCentred(element, pending.current, easeOut)
    // A move is spent once: later renders with the same selection leave the person's own scrolling
    // alone.
    pending.current = null
  }
  const shown = useRef({ selected, count: sections.length })
  useEffect(() => {
    // Anchors that register before this effect has run are not heard here; the direct call at its
    // end catches them.
    anchors.onAdded = (index) => queueMicrotask(() => centre(index))
    const { current: before } = shown
    shown.current = { selected, count: sections.length }
    // On the first run both sides are equal, so the initial 0 stands. Going from chip 2 to 4, or a
    // changed number of sections, sets 300 instead.
    if (before.selected !== selected || before.count !== sections.length) pending.current = glideMs
    centre(selected)
  })
  return (
    <RemoteSurfaceView
      package="chips"
      page={page}
      data={{
        page: {
          chips: sections.map((section, index) => ({
            index,
            label: sectionTitle(section),
            selected: index === selected,
          })),
          colors: { selectedLabel: roleColor(palette, 'tertiaryFixed') },
        },
      }}
      actions={{
        // The index comes from the layout, so −1, 1.5 or one past the last section is logged and
        // not passed on.
        chip: ({ index }) => {
          if (Number.isInteger(index) && sections[index as number]) onSelect(index as number)
          else logWarning(`ChipStrip ${page} fired chip with unknown index "${index}"`)
        },
      }}
      slots={{
        anchor: ({ index }) => {
          if (!Number.isInteger(index))
            throw new Error(`ChipStrip ${page}: slot "anchor" was given no chip index ("${index}").`)
          return <Anchor anchors={anchors} index={index as number} />
        },
      }}
    />
  )
}
