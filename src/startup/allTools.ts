import type { Tool } from '@/app/tools'
import { aiVideoTools } from '@/features/ai_video/aiVideoTools'
import { chatTools, createTools } from '@/features/create_chat/createTools'
import { portraitTools } from '@/features/portrait/portraitTools'
import { stylmoTools } from '@/funnel_stylmo/stylmoTools'
import { collageTools } from '@/gui_collage/collageTools'
import { photoTools } from '@/gui_editor/tools/photoTools'
import { videoTools } from '@/gui_editor_video/videoTools'
import { parallaxTools } from '@/gui_parallax/parallaxTools'

/** Every tool of the app as plain data: the backend reads the prices here that the buttons show. */
export const allTools: readonly Tool[] = [
  photoTools,
  videoTools,
  portraitTools,
  createTools,
  chatTools,
  aiVideoTools,
  collageTools,
  parallaxTools,
  stylmoTools,
].flat()
