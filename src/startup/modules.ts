import type { FeatureModule } from '@/app/features'
import { aiVideoFilterModule, motionModule } from '@/features/ai_video/module'
import { aiChatModule, aiCreateModule } from '@/features/create_chat/module'
import { avatarsModule, logoMakerModule } from '@/features/portrait/module'
import { stylmoModule } from '@/funnel_stylmo/module'
import { vintageCameraModule } from '@/funnel_vintagecam/module'
import { collageModule } from '@/gui_collage/module'
import { editorModule } from '@/gui_editor/module'
import { videoEditorModule } from '@/gui_editor_video/module'
import { parallaxModule } from '@/gui_parallax/module'

/** All feature modules, in the order in which their contributions are joined. */
export const featureModules: readonly FeatureModule[] = [
  editorModule,
  videoEditorModule,
  logoMakerModule,
  aiCreateModule,
  avatarsModule,
  aiVideoFilterModule,
  aiChatModule,
  motionModule,
  collageModule,
  vintageCameraModule,
  parallaxModule,
  stylmoModule,
]
