/*
 * Shows one list of a person's templates as a grid of cards that follows the database live. The
 * hook delivers undefined, null or the entries, and these decide between skeletons, an error and
 * the list itself. Only the published list has status chips, and they narrow what the grid shows.
 * A tapped card opens the feed over exactly the entries shown, and the place where the feed ends
 * is scrolled into view afterwards.
 */
import { useRef, useState } from 'react'
import type { UserProfile } from '@/accounts/profile/documents'
import { useLiveList } from '@/accounts/profile/live'
import { TemplateCard } from '@/accounts/profile/TemplateCard'
import styles from '@/accounts/profile/TemplateTab.module.css'
import {
  filterByTemplateStatus,
  openNewestTemplates,
  openTemplateFeedFromList,
  readTemplateEntry,
  type TemplateList,
  type TemplateStatusFilter,
  templateLists,
  templateQuery,
  templateStatusFilters,
} from '@/accounts/profile/templates'
import { Button } from '@/gui_widgets/controls/Button'
import { Chip } from '@/gui_widgets/controls/Chip'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { Skeleton } from '@/gui_widgets/controls/Skeleton'
import { useTexts } from '@/l10n/useTexts'

interface TemplateTabProps {
  list: TemplateList
  uid: string
  profile: UserProfile | null
}

/** One of a person's lists of templates, as it is now. */
export function TemplateTab({ list, uid, profile }: TemplateTabProps) {
  const texts = useTexts('common')
  const grid = useRef<HTMLDivElement>(null)
  const [filter, setFilter] = useState<TemplateStatusFilter>('all')
  // The collection path, such as users/u1/likedTemplates, is the key of the watch. After a change
  // of person or list the old entries no longer match it, so this is undefined again until the new
  // list arrives.
  const entries = useLiveList(templateQuery(uid, list), readTemplateEntry)
  const published = list === 'published'

  if (entries === undefined)
    return (
      <div className={styles.grid}>
        <Skeleton aspect={9 / 16} />
        <Skeleton aspect={9 / 16} />
      </div>
    )
  if (entries === null)
    return <EmptyState icon="offline" title={texts.anErrorOccurred} text={texts.pleaseTryAgainLater} />

  const emptyTexts = {
    published: texts.youHaventSharedAnyTemplatesYet,
    liked: texts.templatesYouLikeWillAppearHere,
    saved: texts.templatesYouSaveWillAppearHere,
  }
  // Liked and saved entries are stored without a status, which the filter would count as private,
  // so they skip it.
  const shown = published ? filterByTemplateStatus(filter, entries) : entries
  // The index counts within the filtered entries, so the feed must get that same array. If the
  // template is gone, the tapped index comes back. The list may shrink while the feed is open,
  // hence the optional steps.
  const open = async (index: number) => {
    const last = await openTemplateFeedFromList(shown, index, templateLists[list].source)
    // Where the person has stopped in the feed, they go on here.
    grid.current?.children[last]?.scrollIntoView({ block: 'nearest' })
  }
  return (
    <>
      {published && entries.length > 0 && (
        <div className={styles.filters}>
          {templateStatusFilters.map((one) => (
            <Chip key={one} selected={one === filter} onClick={() => setFilter(one)}>
              {texts[one]}
            </Chip>
          ))}
        </div>
      )}
      {shown.length === 0 ? (
        <EmptyState icon={published ? 'effect' : list === 'liked' ? 'heart' : 'save'} title={emptyTexts[list]}>
          {entries.length === 0 && (
            <Button onClick={() => void openNewestTemplates(templateLists[list].source)}>
              {texts.discoverTemplates}
            </Button>
          )}
        </EmptyState>
      ) : (
        <div ref={grid} className={styles.grid}>
          {shown.map((entry, index) => (
            <TemplateCard
              key={entry.id}
              entry={published ? { ...entry, authorUserId: entry.authorUserId ?? uid } : entry}
              author={published && (entry.authorUserId ?? uid) === uid ? profile : undefined}
              showStatus={published}
              onClick={() => open(index)}
            />
          ))}
        </div>
      )}
    </>
  )
}
