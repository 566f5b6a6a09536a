import { useState } from 'react'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { ExamplePreview } from '@/gui_widgets/animated/ExamplePreview'
import styles from '@/gui_widgets/animated/HeroBannerCarousel.module.css'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import { WormDots } from '@/gui_widgets/animated/WormDots'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

/** What a banner needs of a catalogue item: its file, and the names of two pictures when the file is no video. */
export interface HeroBanner {
  path: string
  pictureNames: readonly string[]
  /** Stands over the lower edge. */
  title?: string
}

interface HeroBannerCarouselProps<T extends HeroBanner> {
  items: readonly T[]
  onOpen: (item: T) => void
  height: number
}

const pictureMs = 10_000

/** The banners at the top of a page: a video each, or a pair of pictures. */
export function HeroBannerCarousel<T extends HeroBanner>({ items, onOpen, height }: HeroBannerCarouselProps<T>) {
  const [index, setIndex] = useState(0)
  const texts = useTexts('common')
  const shown = items[Math.min(index, items.length - 1)]
  if (!shown) return null
  return (
    <div className={styles.column}>
      <div className={styles.block} style={{ height }}>
        <PageCarousel
          pages={items.map((item, place) => (
            <button key={place} type="button" className={styles.page} onClick={() => onOpen(item)}>
              {mediaKindOf(item.path) === 'video' ? (
                <MediaImage src={item.path} fit="cover" />
              ) : (
                <ExamplePreview
                  transition="slide"
                  aspectRatio={null}
                  media={[0, 1].map((name) => `assets/home/${item.pictureNames[name] ?? ''}`)}
                />
              )}
              {item.title && <span className={styles.title}>{item.title}</span>}
            </button>
          ))}
          autoPlayMs={pictureMs}
          media={items.map(({ path }) => path)}
          onChange={setIndex}
        />
        <button type="button" className={`${styles.tryNow} textStyle13`} onClick={() => onOpen(shown)}>
          {texts.tryNow}
        </button>
      </div>
      {items.length > 1 && <WormDots count={items.length} active={Math.min(index, items.length - 1)} />}
    </div>
  )
}
