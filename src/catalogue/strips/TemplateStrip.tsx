import { useEffect, useRef } from 'react'
import { logWarning } from '@/app/logging/log'
import { videoThumbName } from '@/catalogue/browseModel'
import { Anchor, ensureCentred, sidewaysScroller, useAnchors } from '@/catalogue/strips/anchors'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { easeInOut } from '@/gui_widgets/animated/curves'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface TemplateStripProps {
  items: readonly MediaItem[]
  /** -1 for none. */
  selected: number
  onSelect: (index: number) => void
  /** Shows videos through their still pictures; only the selected one plays. */
  stillPreview?: boolean
}

const glideMs = 300

/** A row of thumbnails, one of them selected. A selected one moves to the middle, a new set begins at its start. */
export function TemplateStrip({ items, selected, onSelect, stillPreview = false }: TemplateStripProps) {
  const anchors = useAnchors()
  const scrollTo = (index: number) => {
    if (index < 0 || index >= items.length) return
    const element = anchors.at(index)
    if (element) return ensureCentred(element, glideMs, easeInOut)
    // Not built yet: jump near it, then glide the rest.
    const scroller = anchors.some && sidewaysScroller(anchors.some)
    if (!scroller) return
    const length = scroller.scrollWidth - scroller.clientWidth
    scroller.scrollLeft = (length * index) / Math.max(items.length - 1, 1)
    requestAnimationFrame(() => {
      const built = anchors.at(index)
      if (built) ensureCentred(built, glideMs, easeInOut)
    })
  }
  const sources = items.map((item) => item.filePath).join('\n')
  const shown = useRef({ sources: '', selected: -1 })
  /** Whether the selected one has come with a new set, and is not on the page yet. */
  const awaited = useRef(false)
  useEffect(() => {
    const { current: before } = shown
    shown.current = { sources, selected }
    if (before.sources !== sources) {
      const scroller = anchors.some && sidewaysScroller(anchors.some)
      if (scroller) scroller.scrollLeft = 0
      awaited.current = selected !== -1
    } else if (before.selected !== selected && selected !== -1) scrollTo(selected)
    const reveal = (index: number) => {
      const element = anchors.at(index)
      if (!awaited.current || index !== selected || !element) return
      awaited.current = false
      ensureCentred(element, 0, easeInOut)
    }
    anchors.onAdded = (index) => queueMicrotask(() => reveal(index))
    reveal(selected)
  })
  const itemAt = (index: unknown): MediaItem | undefined =>
    Number.isInteger(index) ? items[index as number] : undefined
  return (
    <RemoteSurfaceView
      package="chips"
      page="templates"
      data={{
        page: {
          items: items.map((item, index) => ({
            index,
            label: itemName(item),
            src: item.filePath,
            aspectRatio: item.aspectRatio,
            selected: index === selected,
          })),
        },
      }}
      actions={{
        template: ({ index }) => {
          if (itemAt(index)) {
            scrollTo(index as number)
            onSelect(index as number)
          } else logWarning(`TemplateStrip fired template with unknown index "${index}"`)
        },
      }}
      slots={{
        thumb: ({ index }) => {
          if (!Number.isInteger(index))
            throw new Error(`TemplateStrip: slot "thumb" was given no tile index ("${index}").`)
          const item = itemAt(index)
          // The layout still draws a longer section, and hears of this one in a moment.
          if (!item) return null
          return (
            <Anchor anchors={anchors} index={index as number}>
              <MediaImage
                src={stillPreview && index !== selected ? videoThumbName(item.filePath) : item.filePath}
                poster={videoThumbName(item.filePath)}
                fit="cover"
                width="100%"
                height="100%"
              />
            </Anchor>
          )
        },
      }}
    />
  )
}
