import { registeredUser } from '@/accounts/authService'
import { navigator } from '@/app/routing/navigator'
import { pageRouteName } from '@/app/routing/pages'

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

/** Closes the sign-in pages once somebody has signed in. What has opened above them meanwhile stays. */
export function leaveAuthPages(): void {
  if (!registeredUser()) return
  for (const route of navigator().routes.value)
    if (route.name === pageRouteName('page_login') || route.name.startsWith(routePrefix)) navigator().close(route)
}
