import type { Tool } from '@/app/tools'

export const stylmoTools: readonly Tool[] = [
  { kind: 'cosmeticLook', route: '/flow/run' },
  { kind: 'nail', route: '/flow/run' },
]
