import { LookPicker } from '@/gui_editor_video/panels/LookPicker'

const configs = ['packages/gui_editor/assets/filters/config.json']

/** Colour looks, the same as for photos. */
export const Panel = () => <LookPicker list="filterClips" configs={configs} />
