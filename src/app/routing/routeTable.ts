/** A package of pages that are described as data. Its key is also a screen name. */
export interface RouteEntry {
  key: string
  pages: readonly string[]
  /** The app has this page itself as well. */
  builtIn: boolean
}

export const routeTable: readonly RouteEntry[] = [
  { key: 'tm_home', pages: ['home'], builtIn: true },
  { key: 'aicreate', pages: ['input', 'result'], builtIn: false },
  { key: 'aivideofilter', pages: ['browse', 'see_all', 'result'], builtIn: false },
  { key: 'avatars', pages: ['browse', 'see_all', 'result'], builtIn: false },
  { key: 'motion', pages: ['home', 'see_all', 'result', 'custom_result'], builtIn: false },
  { key: 'aichat', pages: ['chat'], builtIn: false },
  { key: 'hub', pages: ['rate', 'update', 'primer'], builtIn: false },
  { key: 'results', pages: ['job_pending', 'job_failed', 'carousel_nav'], builtIn: false },
  { key: 'chips', pages: ['genres', 'sections', 'templates', 'filters'], builtIn: false },
  { key: 'dialogs', pages: ['projects', 'projects_add', 'two_photos', 'photo_type'], builtIn: false },
]

/** Popups that are part of the app and may be replaced by a published copy. */
export const builtInPopups = ['onb_popup', 'collage_promo', 'rate_popup', 'onb_tour'] as const

/** The entry of a package; asking for an unknown package or page is a mistake of the caller. */
export function routeEntryOf(key: string, page?: string): RouteEntry {
  const entry = routeTable.find((one) => one.key === key)
  if (!entry) throw new Error(`No package "${key}" in the route table`)
  if (page !== undefined && !entry.pages.includes(page)) throw new Error(`Package "${key}" has no page "${page}"`)
  return entry
}
