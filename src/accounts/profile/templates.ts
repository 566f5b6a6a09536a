import { fieldsOf } from '@/accounts/profile/documents'
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import type { Doc, Query } from '@/platform/cloud/documents'

/** A template in one of a person's lists: a small copy that may outlive the template. */
export interface TemplateEntry {
  id: string
  name: string
  thumbnailR2Url?: string
  authorUserId?: string
  totalDurationSec?: number
  /** What the moderation says; published templates only. */
  status?: string
}

/** The three lists of a profile. `source` names a list in events and to the feed. */
export const templateLists = {
  published: { collection: 'publishedTemplates', orderBy: 'createdAt', source: 'profile_my' },
  liked: { collection: 'likedTemplates', orderBy: 'likedAt', source: 'profile_liked' },
  saved: { collection: 'savedTemplates', orderBy: 'savedAt', source: 'profile_saved' },
} as const

export type TemplateList = keyof typeof templateLists

/** The newest first. */
export function templateQuery(uid: string, list: TemplateList): Query {
  const { collection, orderBy } = templateLists[list]
  return { collection: `users/${uid}/${collection}`, orderBy, descending: true }
}

export function readTemplateEntry(document: Doc): TemplateEntry {
  const field = fieldsOf(document)
  for (const { orderBy } of Object.values(templateLists)) field(orderBy, 'time')
  return {
    id: document.id,
    name: field('name', 'text') ?? '',
    thumbnailR2Url: field('thumbnailR2Url', 'text'),
    authorUserId: field('authorUserId', 'text'),
    totalDurationSec: field('totalDurationSec', 'number'),
    status: field('status', 'text'),
  }
}

export const templateStatusFilters = ['all', 'public', 'private', 'pending', 'rejected'] as const
export type TemplateStatusFilter = (typeof templateStatusFilters)[number]

export function filterByTemplateStatus(
  filter: TemplateStatusFilter,
  entries: readonly TemplateEntry[],
): readonly TemplateEntry[] {
  if (filter === 'all') return entries
  const status = filter === 'public' ? 'approved' : filter
  return entries.filter((entry) => (entry.status ?? 'private') === status)
}

/** A template as its feed starts with it. */
export interface TemplateDocument {
  id: string
  name: string
}

export async function fetchTemplateDocument(id: string): Promise<TemplateDocument | null> {
  const document = await platform().cloud.documents.get(`templates/${id}`)
  if (!document) return null
  const name = fieldsOf(document)('name', 'text')
  if (name === undefined) throw new TypeError(`The template ${id} has no name`)
  return { id, name }
}

/** Opens the feed at a template of a list. Answers where the person has stopped. */
export async function openTemplateFeedFromList(
  entries: readonly TemplateEntry[],
  index: number,
  source: string,
): Promise<number> {
  const entry = entries[index]
  if (!entry) return index
  logAnalyticsEvent('tpl_card_tap', { source, tid: entry.id })
  const template = await runWithBusyIndicator(() => fetchTemplateDocument(entry.id))
  if (!template) {
    logWarning(`Template ${entry.id} not found; mirror entry may be stale`)
    return index
  }
  let last = index
  await pushPage('page_template_feed', {
    templateIds: entries.map((one) => one.id),
    initialIndex: index,
    source,
    seed: [template],
    onIndexChanged: (next: number) => {
      last = next
    },
  })
  return last
}

/** 999, 1.2K, 12K. */
export function shortCount(count: number): string {
  if (count < 1000) return String(count)
  const thousands = count / 1000
  return `${thousands.toFixed(thousands < 10 ? 1 : 0)}K`
}
