import { authRoutePrefix } from '@/accounts/pages/leaveAuthPages'
import { navigator } from '@/app/routing/navigator'

const pages = {
  register: async () => (await import('@/accounts/pages/RegisterPage')).RegisterPage,
  forgotPassword: async () => (await import('@/accounts/pages/ForgotPasswordPage')).ForgotPasswordPage,
  magicLink: async () => (await import('@/accounts/pages/MagicLinkPage')).MagicLinkPage,
}

/**
 * Opens one of the pages that only the sign-in page leads to, with the address that was typed there. Answers the address of
 * somebody who comes back because they have an account.
 */
export async function openAuthPage(name: keyof typeof pages, email = ''): Promise<string | undefined> {
  const from = navigator().top
  const Page = await pages[name]()
  // Tapped twice, or left meanwhile.
  if (navigator().top !== from) return
  return navigator().push<string>({ name: authRoutePrefix + name, kind: 'page', content: <Page email={email} /> })
}
