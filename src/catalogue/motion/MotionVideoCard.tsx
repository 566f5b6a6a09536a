import { videoThumbName } from '@/catalogue/browseModel'
import styles from '@/catalogue/motion/MotionVideoCard.module.css'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { KitText } from '@/gui_widgets/controls/KitText'
import type { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { VideoCard } from '@/gui_widgets/video/VideoCard'
import { useValue } from '@/platform/notifier'
import type { SlotBuilder } from '@/remote_ui/widgets/types'

/** A card of the hub, and what a tap on it does. */
export interface MotionCard {
  readonly item: MediaItem
  readonly open: () => void
}

interface MotionVideoCardProps {
  id: string
  card: MotionCard
  /** Shared by the cards of a page: at most one of them plays with sound. */
  registry: CardVideoRegistry
  /** Darkens the lower edge, as the page with all cards wants it. */
  shaded?: boolean
}

/** A motion template with its clip, or with the moving picture that stands in for it. */
export function MotionVideoCard({ id, card: { item, open }, registry, shaded }: MotionVideoCardProps) {
  const generation = useValue(registry.generation)
  const label = itemName(item) || undefined
  const stopAndOpen = () => {
    registry.stopActiveCardVideo()
    open()
  }
  return (
    <div className={styles.card}>
      {item.metadata.animated ? (
        <button type="button" className={styles.picture} aria-label={label} onClick={stopAndOpen}>
          <MediaImage src={videoThumbName(item.filePath)} fit="cover" width="100%" height="100%" />
        </button>
      ) : (
        <VideoCard
          key={`home_${generation}_${id}`}
          src={item.filePath}
          id={id}
          registry={registry}
          onTap={open}
          label={label}
        />
      )}
      {shaded && <span className={styles.shade} />}
      {label && (
        <span className={styles.name}>
          <KitText maxLines={2}>{label}</KitText>
        </span>
      )}
    </div>
  )
}

/** Fills the places that a layout keeps for cards. A key that the page does not know fails the layout. */
export const motionCardSlot =
  (page: string, cards: ReadonlyMap<string, MotionCard>, registry: CardVideoRegistry, shaded = false): SlotBuilder =>
  ({ key }) => {
    const card = typeof key === 'string' ? cards.get(key) : undefined
    if (!card) throw new Error(`${page}: slot "videoCard" was given no card key the page knows ("${key}").`)
    return <MotionVideoCard id={String(key)} card={card} registry={registry} shaded={shaded} />
  }
