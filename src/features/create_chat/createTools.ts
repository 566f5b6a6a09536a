/*
 * Declares the tools with their prices and routes; aiCreateModule takes the first list and
 * aiChatModule the second.
 */
import type { Tool } from '@/app/tools'

/** What is made from words. */
export const createTools: readonly Tool[] = [
  { kind: 'imageGenerate', name: 'common.aiCreate', price: 20, route: '/flow/run' },
  { kind: 'textAnimate', name: 'common.aiCreate', price: 80, route: '/flow/run' },
]

export const chatTools: readonly Tool[] = [
  { kind: 'aiChatEdit', name: 'aichat.aiChat', price: 10, route: '/flow/run', videoRoute: '/flow/run' },
]
