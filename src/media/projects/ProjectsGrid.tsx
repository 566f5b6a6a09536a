/*
 * Lays out the entries as toggle buttons in a list, with an optional tile for something new in
 * front. The parent owns the selection, which is matched by folder, and hears of each tap through
 * a callback. When the selection changes, an effect finds the pressed tile in the DOM and scrolls
 * to it. Kind, cover, title and date come from the helpers in projectsState, so the tiles only
 * decide which parts to show.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/projects/ProjectsGrid.module.css'
import type { ProjectListEntry } from '@/media/projects/projectList'
import {
  dateLabelOf,
  hasVersions,
  isVideo,
  kindOfEntry,
  type ProjectRules,
  tilePictureOf,
  tileTitleOf,
} from '@/media/projects/projectsState'
import { Thumbnail } from '@/media/views/Thumbnail'
import { nameOf } from '@/platform/filePaths'

interface ProjectsGridProps {
  entries: readonly ProjectListEntry[]
  rules: ProjectRules
  selected: string | null
  showNames: boolean
  /** Stands first. */
  addTile: ReactNode
  onTap: (entry: ProjectListEntry) => void
}

/** Earlier work in rows of four. */
export function ProjectsGrid({ entries, rules, selected, showNames, addTile, onTap }: ProjectsGridProps) {
  const grid = useRef<HTMLUListElement>(null)
  // Runs after the new aria-pressed values are in the DOM, and the query depends on that
  // attribute. A tile in full view stays put, and a selection without a tile does nothing. A new
  // list of entries alone causes no scrolling.
  useEffect(() => {
    if (selected)
      grid.current
        ?.querySelector('[aria-pressed="true"]')
        ?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() })
  }, [selected])
  // A single medium is titled with its file name up to the first dot: "x/b.c.png" gives "b".
  return (
    <ul ref={grid} className={styles.grid}>
      {addTile && <li className={styles.cell}>{addTile}</li>}
      {entries.map((entry) => (
        <li key={entry.folder} className={styles.cell}>
          <EntryTile
            entry={entry}
            rules={rules}
            selected={entry.folder === selected}
            title={entry.isProject ? tileTitleOf(entry, rules, showNames) : nameOf(entry.folder).split('.')[0]!}
            onTap={() => onTap(entry)}
          />
        </li>
      ))}
    </ul>
  )
}

interface EntryTileProps {
  entry: ProjectListEntry
  rules: ProjectRules
  selected: boolean
  /**
   * Null or an empty text leaves the title line out.
   */
  title: string | null
  onTap: () => void
}

function EntryTile({ entry, rules, selected, title, onTap }: EntryTileProps) {
  const texts = useTexts('common')
  const cover = tilePictureOf(entry, rules)
  // Both are needed: an entry that is processing without templateApply gets no ring.
  const inWork = entry.templateApply && entry.status === 'processing'
  // The film icon replaces the thumbnail only when a videoEdit entry has a video as its cover. A
  // second source is shown only when the rules do not resolve the kind per entry.
  return (
    <button type="button" className={styles.tile} aria-pressed={selected} onClick={onTap}>
      <span className={styles.cover}>
        {kindOfEntry(entry, rules) === 'videoEdit' && isVideo(cover) ? (
          <span className={styles.film}>
            <AppIcon icon="videoIcon" size={28} label="" />
          </span>
        ) : (
          <Thumbnail src={cover} plays />
        )}
        {entry.secondSource && !rules.resolveKindPerEntry && (
          <span className={styles.companion}>
            <Thumbnail src={entry.secondSource} />
          </span>
        )}
        {hasVersions(entry, rules) && (
          <span className={styles.count} aria-hidden>
            {entry.media.length}
          </span>
        )}
        {inWork && (
          <span className={styles.veil}>
            <ProgressRing size={22} label={texts.pleaseWait} />
          </span>
        )}
      </span>
      {title && <span className={styles.title}>{title}</span>}
      {entry.isProject && <span className={styles.day}>{dateLabelOf(entry.folder)}</span>}
    </button>
  )
}
