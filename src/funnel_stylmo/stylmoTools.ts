/*
 * Two tool entries that share one route and differ in `kind` and `name`.
 */
import type { Tool } from '@/app/tools'

export const stylmoTools: readonly Tool[] = [
  { kind: 'cosmeticLook', name: 'common.makeup', route: '/flow/run' },
  { kind: 'nail', name: 'stylmo.nails', route: '/flow/run' },
]
