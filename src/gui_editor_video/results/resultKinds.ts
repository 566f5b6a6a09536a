import { captionResults } from '@/gui_editor_video/captions/captionResults'
import { newVersions } from '@/gui_editor_video/changing/newVersions'
import { cutOuts } from '@/gui_editor_video/cutOut/cutOuts'
import type { ResultKind } from '@/gui_editor_video/results/resultKind'

/** Everything that jobs bring into films. */
export const resultKinds: readonly ResultKind[] = [newVersions, cutOuts, captionResults]
