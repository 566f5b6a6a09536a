/*
 * Draws the media items of a content section as a gallery of picture buttons below its title and,
 * where there is one, its subtitle. It keeps no state of its own: a tap hands the item to
 * `onPick`, and the caller decides what follows.
 */
import styles from '@/catalogue/inspirations/Inspirations.module.css'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { resolveItemTitle } from '@/content/itemTitle'
import { KitText } from '@/gui_widgets/controls/KitText'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { resolveLanguageCode } from '@/l10n/localizedText'

interface InspirationsProps {
  /**
   * The key is required though the value may be undefined, so a caller without a section has to
   * say so.
   */
  section: ContentSection | undefined
  /** `showInspiration` shows the picked one with its prompt. */
  onPick: (item: MediaItem) => void
}

/** Examples to begin with. */
export function Inspirations({ section, onPick }: InspirationsProps) {
  // Covers a missing section and one without items alike, so that no title stands above an empty
  // gallery.
  if (!section?.mediaItems.length) return null
  return (
    <section className={styles.gallery}>
      <h3 className={styles.title}>{resolveLanguageCode(section.title ?? {})}</h3>
      {section.subtitle && (
        <KitText className={styles.subtitle} align="center" maxLines={2}>
          {resolveLanguageCode(section.subtitle)}
        </KitText>
      )}
      <div className={styles.tiles}>
        {section.mediaItems.map((item) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.tile}
            aria-label={resolveItemTitle(item)}
            onClick={() => onPick(item)}
          >
            <MediaImage src={item.filePath} fit="cover" radius={10} />
          </button>
        ))}
      </div>
    </section>
  )
}
