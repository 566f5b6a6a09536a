/*
 * Shows one section of items at a time, with tabs above when there is more than one section. The
 * parent owns the selection, while the open section and the scroll positions live here. A tap on
 * an item reports it through onSelect, or null if it was already chosen, and always passes the
 * tapped item as well. Only clicks with a detail below 2 count, so the second half of a double
 * click cannot take the choice back, while a key press, whose detail is 0, still works.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { itemName, sectionTitle } from '@/content/itemTitle'
import { useChosenInMiddle } from '@/editing/panels/middle'
import styles from '@/editing/panels/panels.module.css'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface ConfigItemStripProps {
  sections: readonly ContentSection[]
  /** Several, where looks can be worn together. */
  selected: MediaItem | readonly MediaItem[] | null
  /** A second tap on the selected one takes it back: then it is null. */
  onSelect: (item: MediaItem | null, tapped: MediaItem) => void
  /** Draws an item's picture, where it isn't its own thumbnail. */
  picture?: (item: MediaItem) => React.ReactNode
  /** Offers to choose nothing, before all items of a section. */
  none?: (section: ContentSection) => void
  /** Called when another section opens. */
  onOpen?: (section: ContentSection) => void
}

/** Looks to choose from, in their sections. It opens where the chosen one is. */
export function ConfigItemStrip({ sections, selected, onSelect, picture, none, onOpen }: ConfigItemStripProps) {
  const { looks } = useTexts('editor')
  const { noneLabel } = useTexts('common')
  // Brings the three forms of selected into one list: null gives [], a single item gives [item],
  // and a list keeps its items.
  const chosen = [selected ?? []].flat()
  // Only the first render's result counts, so a later change of selected does not switch the open
  // section. isChosen is hoisted but reads chosen, which therefore has to be set above this line.
  const [name, setName] = useState(sections.find(({ mediaItems }) => mediaItems.some(isChosen))?.name)
  // Falls back to the first section when nothing is chosen or the named one is no longer offered;
  // it is undefined only when there are no sections.
  const section = sections.find((one) => one.name === name) ?? sections[0]
  function isChosen(item: MediaItem): boolean {
    // Compares by identity: a copy of an item with the same filePath does not count as chosen.
    return chosen.includes(item)
  }

  const tabs = useRef<HTMLDivElement>(null)
  useChosenInMiddle(tabs, section)
  const items = useRef<HTMLDivElement>(null)
  // Of several chosen items, the last in the list is the one that is followed.
  useChosenInMiddle(items, chosen.at(-1))
  /** How far a person has pushed each section. */
  const pushed = useRef(new Map<ContentSection, number>())
  // The row is keyed by the section's name, so changing sections mounts a new element that starts
  // unscrolled. A layout effect puts the old position back before the browser paints, which avoids
  // a visible jump.
  useLayoutEffect(() => {
    const left = section && pushed.current.get(section)
    // Compared with undefined because 0 is a remembered position too. A section that was never
    // scrolled has no entry and is left alone.
    if (left !== undefined) items.current!.scrollLeft = left
  }, [section])
  // Has to stay below all hooks, since React needs the same hooks in the same order at every
  // render, also when the sections arrive later.
  if (!section) return null
  return (
    <div className={styles.looks}>
      {sections.length > 1 && (
        <div ref={tabs}>
          <Choices role="tablist" className={styles.sections} aria-label={looks}>
            {sections.map((one) => (
              <Chip
                key={one.name}
                role="tab"
                selected={one === section}
                onClick={() => {
                  setName(one.name)
                  // A tap on the tab that is already open is not reported.
                  if (one !== section) onOpen?.(one)
                }}
              >
                {sectionTitle(one)}
              </Chip>
            ))}
          </Choices>
        </div>
      )}
      <div
        key={section.name}
        ref={items}
        className={styles.items}
        onScroll={(event) => pushed.current.set(section, event.currentTarget.scrollLeft)}
      >
        {none && (
          <button
            type="button"
            className={styles.item}
            aria-pressed={!section.mediaItems.some(isChosen)}
            onClick={() => none(section)}
          >
            <span className={`${styles.thumb} ${styles.none}`}>
              <AppIcon icon={{ path: 'assets/icons/none.svg', package: 'gui_editor' }} size={28} label="" />
            </span>
            <KitText mode="fit" minSize={9} maxLines={2} className={styles.name}>
              {noneLabel}
            </KitText>
          </button>
        )}
        {section.mediaItems.map((item) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.item}
            aria-pressed={isChosen(item)}
            // Who taps twice in a hurry wants it, too.
            onClick={({ detail }) => detail < 2 && onSelect(isChosen(item) ? null : item, item)}
          >
            <span className={styles.thumb}>
              {picture ? picture(item) : <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" />}
            </span>
            <KitText mode="fit" minSize={9} maxLines={2} className={styles.name}>
              {itemName(item)}
            </KitText>
          </button>
        ))}
      </div>
    </div>
  )
}
