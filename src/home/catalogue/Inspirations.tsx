/*
 * Shows the pictures of one content section and runs the way from a tap to taking an example over.
 * A tap opens the item through showInspiration, and its answer decides whether onApply hears of
 * it. What applying means is left to the caller.
 */
import type { ContentSection, MediaItem } from '@/backend/content/catalogue'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import styles from '@/home/catalogue/Inspirations.module.css'
import { showInspiration } from '@/home/catalogue/showInspiration'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'

interface InspirationsProps {
  /** Only the first one shows. */
  sections: readonly ContentSection[]
  onApply: (item: MediaItem) => void
  /** On phones: without the subtitle. */
  compact?: boolean
}

/** Examples to begin with; a tap shows one with its prompt, which can be taken over. */
export function Inspirations({ sections: [section], onApply, compact }: InspirationsProps) {
  const texts = useTexts('common')
  // Covers an empty list, where `section` is undefined, as well as a section without items.
  if (!section?.mediaItems.length) return null
  // onApply runs only after showInspiration has resolved to a truthy answer; otherwise the tap has
  // no effect on the caller.
  const open = async (item: MediaItem) => {
    if (await showInspiration(item, texts.apply)) onApply(item)
  }
  // A tile is labelled by its prompt, or by its name when it has no prompt. If the text comes out
  // empty, `|| undefined` leaves the attribute out.
  return (
    <section className={styles.block}>
      <h2 className="textStyle04">{resolveLanguageCode(section.title ?? {})}</h2>
      {!compact && section.subtitle && <p className={styles.subtitle}>{resolveLanguageCode(section.subtitle)}</p>}
      <div className={styles.tiles} style={{ gap: compact ? 16 : 10 }}>
        {section.mediaItems.map((item) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.tile}
            aria-label={resolveLanguageCode(item.prompt ?? item.metadata.name ?? {}) || undefined}
            onClick={() => void open(item)}
          >
            <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" />
          </button>
        ))}
      </div>
    </section>
  )
}
