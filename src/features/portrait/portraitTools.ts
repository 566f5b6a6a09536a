import type { Tool } from '@/app/tools'

/** What the portrait pages make. */
export const portraitTools: readonly Tool[] = [
  { kind: 'avatar', name: 'common.aiPhoto', price: 20, route: '/image/avatarize' },
  { kind: 'ageChanging', name: 'avatars.ageChanger', price: 10, route: '/flow/run' },
  { kind: 'coupleChild', name: 'avatars.futureChild', price: 10, route: '/flow/run' },
  { kind: 'littleFigure', name: 'avatars.littleFigures', price: 10, route: '/flow/run' },
  { kind: 'emotions', name: 'avatars.faceEmotions', route: '/flow/run' },
  { kind: 'logoGenerate', name: 'common.logoCreator', route: '/image/logo' },
  // A catalogue item that names no kind.
  { kind: 'flow', route: '/flow/run' },
]
