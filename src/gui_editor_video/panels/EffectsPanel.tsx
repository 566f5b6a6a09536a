import { LookPicker } from '@/gui_editor_video/panels/LookPicker'

const configs = [
  'packages/gui_editor_video/assets/effects/config.json',
  'packages/gui_editor/assets/effects/config.json',
]

/** Effects that move, and those that photos get. */
export const Panel = () => <LookPicker list="effectClips" configs={configs} />
