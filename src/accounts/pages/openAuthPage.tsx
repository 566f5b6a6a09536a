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

/** Leads back to the first page once somebody has signed in. */
export function leaveAuthPages(): void {
  if (registeredUser()) returnToFirstPage()
}

/** What has opened above the sign-in pages meanwhile, such as a gift, stays. */
export function returnToFirstPage(): void {
  const { routes } = navigator()
  const last = routes.value.findLastIndex(
    ({ name }) => name === pageRouteName('page_login') || name.startsWith(routePrefix),
  )
  for (const route of routes.value.slice(1, last + 1)) navigator().close(route)
}
