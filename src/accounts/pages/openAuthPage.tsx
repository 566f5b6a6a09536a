import { authRoutePrefix } from '@/accounts/pages/leaveAuthPages'
import { navigator } from '@/app/routing/navigator'

const pages = {
  register: async () => (await import('@/accounts/pages/RegisterPage')).RegisterPage,
  forgotPassword: async () => (await import('@/accounts/pages/ForgotPasswordPage')).ForgotPasswordPage,
  magicLink: async () => (await import('@/accounts/pages/MagicLinkPage')).MagicLinkPage,
}

/** Opens one of the pages that only the sign-in page leads to. */
export async function openAuthPage(name: keyof typeof pages): Promise<void> {
  const from = navigator().top
  const Page = await pages[name]()
  // Tapped twice, or left meanwhile.
  if (navigator().top !== from) return
  await navigator().push({ name: authRoutePrefix + name, kind: 'page', content: <Page /> })
}
