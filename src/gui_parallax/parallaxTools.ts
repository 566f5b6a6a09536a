/*
 * Lists the feature's one tool, with its price and route.
 */
import type { Tool } from '@/app/tools'

export const parallaxTools: readonly Tool[] = [
  { kind: 'parallax', name: 'common.parallax', price: 10, route: '/image/parallax' },
]
