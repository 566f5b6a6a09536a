import { authService } from '@/accounts/authService'
import { fieldsOf } from '@/accounts/profile/documents'
import { platform } from '@/app/environment'
import { LoginRequiredException } from '@/app/errors'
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

/** A template itself, as its feed shows and starts it. */
export interface TemplateDocument extends Omit<TemplateEntry, 'status'> {
  description?: string
  /** A clip that shows what becomes of it. */
  previewR2Url?: string
  /** Whether it holds a cut project to put own clips into; else its description says what to make. */
  hasProject: boolean
}

export async function fetchTemplateDocument(id: string): Promise<TemplateDocument | null> {
  const document = await platform().cloud.documents.get(`templates/${id}`)
  if (!document) return null
  const field = fieldsOf(document)
  const name = field('name', 'text')
  if (name === undefined) throw new TypeError(`The template ${id} has no name`)
  const { snapshot } = document.data
  return {
    id,
    name,
    description: field('description', 'text'),
    previewR2Url: field('previewR2Url', 'text'),
    thumbnailR2Url: field('thumbnailR2Url', 'text'),
    authorUserId: field('authorUserId', 'text'),
    totalDurationSec: field('totalDurationSec', 'number'),
    hasProject: typeof snapshot === 'object' && snapshot !== null && Object.keys(snapshot).length > 0,
  }
}

/** Puts a template among those that the person likes or saves, or takes it out again. */
export async function keepTemplate(list: 'liked' | 'saved', template: TemplateDocument, kept: boolean): Promise<void> {
  const { documents } = platform().cloud
  const uid = authService().currentUser?.uid
  if (!uid) throw new LoginRequiredException()
  const { collection, orderBy } = templateLists[list]
  const entry = `users/${uid}/${collection}/${template.id}`
  const like = `templates/${template.id}/likes/${uid}`
  if (!kept) {
    if (list === 'liked') await documents.remove(like)
    await documents.remove(entry)
    return
  }
  const { name, thumbnailR2Url = null, authorUserId = null, totalDurationSec = null } = template
  await documents.transact(async (transaction) => {
    transaction.set(entry, { name, thumbnailR2Url, authorUserId, totalDurationSec, [orderBy]: { change: 'now' } })
    if (list === 'liked') transaction.set(like, { likedAt: { change: 'now' } })
  })
}

/** Begins something own with a template: in the video editor with its cuts, else from what it describes. */
export const startTemplate = ({ name, description, hasProject }: TemplateDocument): Promise<unknown> =>
  hasProject
    ? pushPage('page_editor_init', { isVideo: true, imageSource: 'gallery' })
    : pushPage('page_init_img_gen', { prompt: description ?? name, isVideo: true })

/** Opens the feed with everything that anybody has shared, the newest first. */
export async function openNewestTemplates(source: string): Promise<void> {
  const query: Query = { collection: 'templates', orderBy: 'createdAt', descending: true }
  const found = await runWithBusyIndicator(() => platform().cloud.documents.find(query))
  if (found?.length) await openTemplateFeedFromList(found.map(readTemplateEntry), 0, source)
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
