/*
 * Shows one section of looks at a time, with tabs above it when there are several sections. Only
 * the open tab is kept here; which looks are chosen belongs to the caller, who gets each tap
 * through `onSelect` and passes the new choice back as `selected`.
 */
import { useState } from 'react'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { itemName, sectionTitle } from '@/content/itemTitle'
import styles from '@/gui_editor/panels/panels.module.css'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface ConfigItemStripProps {
  /**
   * Names serve as keys and find the open tab, so they must differ between sections.
   */
  sections: readonly ContentSection[]
  /** Several, where looks can be worn together. */
  selected: MediaItem | readonly MediaItem[] | null
  /** A second tap on the selected one takes it back: then it is null. */
  onSelect: (item: MediaItem | null, tapped: MediaItem) => void
  /** Draws an item's picture, where it isn't its own thumbnail. */
  picture?: (item: MediaItem) => React.ReactNode
}

/** Looks to choose from, in their sections. */
export function ConfigItemStrip({ sections, selected, onSelect, picture }: ConfigItemStripProps) {
  const { looks } = useTexts('editor')
  // Read on the first render only; later changes of `sections` are dealt with by the fallback
  // below.
  const [name, setName] = useState(sections[0]?.name)
  // Brings the three forms to one list: null becomes `[]`, a single item `[item]`, and a list
  // stays as it is. Items are later compared by identity, so `selected` must hold the same objects
  // as `sections`, not copies.
  const chosen = [selected ?? []].flat()
  // When the open section has gone from the list, the first one shows instead.
  const section = sections.find((one) => one.name === name) ?? sections[0]
  if (!section) return null
  return (
    <div className={styles.looks}>
      {sections.length > 1 && (
        <Choices role="tablist" className={styles.sections} aria-label={looks}>
          {sections.map((one) => (
            <Chip key={one.name} role="tab" selected={one === section} onClick={() => setName(one.name)}>
              {sectionTitle(one)}
            </Chip>
          ))}
        </Choices>
      )}
      <div key={section.name} className={styles.items}>
        {section.mediaItems.map((item) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.item}
            aria-pressed={chosen.includes(item)}
            onClick={() => onSelect(chosen.includes(item) ? null : item, item)}
          >
            <span className={styles.thumb}>
              {picture ? picture(item) : <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" />}
            </span>
            <KitText mode="fit" minSize={9}>
              {itemName(item)}
            </KitText>
          </button>
        ))}
      </div>
    </div>
  )
}
