import { pushPage } from '@/app/routing/pages'
import { chooseItemProject } from '@/catalogue/itemProject'

/** Takes up an earlier motion project, or begins a new one, and shows the templates for it. */
export const openMotionProjects = (): Promise<void> =>
  chooseItemProject('faceMotion', () => void pushPage('page_motion_result'))
