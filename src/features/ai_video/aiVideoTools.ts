import type { Tool } from '@/app/tools'

/** What moves photos and changes clips. */
export const aiVideoTools: readonly Tool[] = [
  { kind: 'aiVideoEdit', name: 'common.aiVideo', price: 120, route: '/flow/run', videoRoute: '/flow/run' },
  { kind: 'imageAnimate', name: 'common.motion', price: 100, route: '/flow/run' },
  { kind: 'faceAnimate', name: 'common.motion', price: 40, route: '/flow/run' },
  { kind: 'bodyAnimate', name: 'common.motion', price: 40, route: '/flow/run' },
  { kind: 'matchWorkflow', route: '/match/workflow' },
]
