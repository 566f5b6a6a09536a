import { accountSheetRoute } from '@/accounts/sheet/accountSheetModel'
import { navigator } from '@/app/routing/navigator'
import { pageRouteName } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'

const pages = {
  register: async () => (await import('@/accounts/pages/RegisterPage')).RegisterPage,
  forgotPassword: async () => (await import('@/accounts/pages/ForgotPasswordPage')).ForgotPasswordPage,
  magicLink: async () => (await import('@/accounts/pages/MagicLinkPage')).MagicLinkPage,
}

const routePrefix = '/auth_'

/** Opens one of the pages that only the sign-in page leads to. */
export async function openAuthPage(name: keyof typeof pages): Promise<void> {
  const Page = await pages[name]()
  await navigator().push({ name: routePrefix + name, kind: 'page', content: <Page /> })
}

/** Leads back once somebody has signed in: to the account sheet that has sent them here, else to the first page. */
export function leaveAuthPages(): void {
  if (registeredUser()) closeAuthPages()
}

/** What has opened above the sign-in pages meanwhile, such as a gift, stays. */
export function closeAuthPages(): void {
  const { value: routes } = navigator().routes
  const last = routes.findLastIndex(({ name }) => name === pageRouteName('page_login') || name.startsWith(routePrefix))
  const sheet = routes.findLastIndex(({ name }) => name === accountSheetRoute)
  for (const route of routes.slice(Math.max(1, sheet + 1), last + 1)) navigator().close(route)
}
