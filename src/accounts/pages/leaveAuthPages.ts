import { accountSheetRoute } from '@/accounts/sheet/accountSheetModel'
import { navigator } from '@/app/routing/navigator'
import { pageRouteName } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'

/** What the routes of the pages begin with that only the sign-in page leads to. */
export const authRoutePrefix = '/auth_'

/** Leads back once somebody has signed in: to the account sheet that has sent them here, else to the first page. */
export function leaveAuthPages(): void {
  if (registeredUser()) closeAuthPages()
}

/** What has opened above the sign-in pages meanwhile, such as a gift, stays. */
export function closeAuthPages(): void {
  const { value: routes } = navigator().routes
  const last = routes.findLastIndex(
    ({ name }) => name === pageRouteName('page_login') || name.startsWith(authRoutePrefix),
  )
  const sheet = routes.findLastIndex(({ name }) => name === accountSheetRoute)
  for (const route of routes.slice(Math.max(1, sheet + 1), last + 1)) navigator().close(route)
}
