import { type CSSProperties, memo } from 'react'
import { thumbnailsOf, videoThumbName } from '@/catalogue/browseModel'
import styles from '@/catalogue/TemplateCard.module.css'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { ExamplePreview, type ImageTransition, imageTransitions } from '@/gui_widgets/animated/ExamplePreview'
import { KitText } from '@/gui_widgets/controls/KitText'
import { MediaImage } from '@/gui_widgets/video/MediaImage'

interface TemplateCardProps {
  item: MediaItem
  /** Given the card itself. */
  onTap: (card: Element) => void
  /** Width divided by height; without it the card fills its place. */
  aspect?: number
  /** Draws the still picture beside a clip. */
  still?: boolean
  /** Whether it is marked, where one of several can be. */
  chosen?: boolean
}

/** One template of a catalogue, with its name over the lower edge. */
export function TemplateCard({ item, onTap, aspect, still = false, chosen }: TemplateCardProps) {
  const name = itemName(item)
  const style: CSSProperties | undefined = aspect ? { aspectRatio: aspect } : undefined
  return (
    <button
      type="button"
      className={styles.card}
      style={style}
      aria-label={name || undefined}
      aria-pressed={chosen}
      onClick={({ currentTarget }) => onTap(currentTarget)}
    >
      <TemplatePicture item={item} still={still} />
      {name && (
        <span className={styles.name}>
          <KitText maxLines={2}>{name}</KitText>
        </span>
      )}
    </button>
  )
}

const transitionOf = (name: string | undefined): ImageTransition =>
  imageTransitions.find((one) => one === name) ?? 'slide'

/** A clip, a picture, or several that change into each other. They go on while the page around them changes. */
const TemplatePicture = memo(({ item, still }: { item: MediaItem; still: boolean }) => {
  const media = thumbnailsOf(item)
  const preview = videoThumbName(item.filePath)
  if (media.length >= 2)
    return <ExamplePreview transition={transitionOf(item.thumbnails?.transition)} aspectRatio={null} media={media} />
  if (still) return <MediaImage src={preview} fit="cover" width="100%" height="100%" />
  return <MediaImage src={item.filePath} poster={preview} fit="cover" width="100%" height="100%" muted looping />
})
