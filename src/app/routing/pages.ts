import type { ReactNode } from 'react'
import { service } from '@/app/environment'
import { navigator, type Route, type RouteSpec } from '@/app/routing/navigator'
import type { PageId } from '@/app/routing/pageId'

export type RouteArguments = Readonly<Record<string, unknown>>

/** Makes a page from its arguments, or nothing when it cannot be opened with them. */
export type PageBuilder = (args: RouteArguments) => Promise<ReactNode | null>

/** The builders of all pages. The first registration of an id wins. */
export const pageRegistry = service(() => new Map<PageId, PageBuilder>())

export function registerPageBuilder(id: PageId, builder: PageBuilder): boolean {
  const registry = pageRegistry()
  if (registry.has(id)) return false
  registry.set(id, builder)
  return true
}

export const pageRouteName = (id: PageId): string => `/${id}`

/** The registered page that a path such as "/page_faceswap" names; the slash may be missing. */
export function pageIdForRoute(path: string): PageId | null {
  const name = path.startsWith('/') ? path : `/${path}`
  for (const id of pageRegistry().keys()) if (pageRouteName(id) === name) return id
  return null
}

export async function buildPage(id: PageId, args: RouteArguments = {}): Promise<ReactNode | null> {
  return (await pageRegistry().get(id)?.(args)) ?? null
}

/** What somebody is on the way to, and what was open when they set out. */
const underWay = service(() => new Map<string, readonly Route[]>())

/** Does what leads to something else once for two quick taps. */
export async function onceUnderWay<T>(to: string, go: () => Promise<T>): Promise<T | undefined> {
  const open = navigator().routes.value
  if (underWay().get(to) === open) return undefined
  underWay().set(to, open)
  try {
    return await go()
  } finally {
    if (underWay().get(to) === open) underWay().delete(to)
  }
}

/** Of two editors that are built at once, one would leave a project behind, or take the project from the other. */
const buildOnce = async (id: PageId, args: RouteArguments): Promise<ReactNode | null> =>
  (await onceUnderWay(id, () => buildPage(id, args))) ?? null

/** Whether a page has opened since these routes were all. A gate counts for nothing: it stays above them all. */
function hasNewPage(before: readonly Route[]): boolean {
  const known = new Set(before.map(({ key }) => key))
  return navigator().routes.value.some(
    ({ key, kind, gate }, index) => index && kind === 'page' && !gate && !known.has(key),
  )
}

/**
 * Opens a page; answers with what it is closed with. Nothing opens when its builder yields nothing, or when another page has
 * opened while it was on its way: two quick taps want one page.
 */
export async function pushPage<T>(
  id: PageId,
  args: RouteArguments = {},
  look: Pick<RouteSpec, 'drawer'> = {},
): Promise<T | undefined> {
  const before = navigator().routes.value
  const content = await buildOnce(id, args)
  if (content === null || hasNewPage(before)) return undefined
  return navigator().push<T>({ ...look, name: pageRouteName(id), kind: 'page', content, arguments: args })
}

/** Opens a page directly above the first one. The stack stays as it is when the builder yields nothing. */
export async function resetToPage<T>(id: PageId, args: RouteArguments = {}): Promise<T | undefined> {
  const content = await buildOnce(id, args)
  if (content === null) return undefined
  navigator().popToFirst()
  return navigator().push<T>({ name: pageRouteName(id), kind: 'page', content, arguments: args })
}

/** Opens a page in place of the one on top, which closes below it. */
export async function replacePage<T>(id: PageId, args: RouteArguments = {}): Promise<T | undefined> {
  const before = navigator().top
  const content = await buildOnce(id, args)
  if (content === null) return undefined
  const closed = navigator().push<T>({ name: pageRouteName(id), kind: 'page', content, arguments: args })
  if (before) navigator().close(before)
  return closed
}

export function popToFirstRoute(): void {
  navigator().popToFirst()
}
