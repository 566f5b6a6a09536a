import type { EditorJobRequest } from '@/gui_editor/jobs/EditorJobs'
import type { FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import type { TemplateKind } from '@/jobs/flowKinds'
import { buildBeautifyRequest, buildUpscaleImageRequest } from '@/jobs/flowSteps'
import { flowWish } from '@/jobs/flowTemplates'

interface Wish {
  prompt?: string
  face?: FacePlace
}

/** The middle of a face as flows read it. */
const centreOf = ({ x, y }: FacePlace): string => `${x.toFixed(4)},${y.toFixed(4)}`

/** What a tool sends for what a person has chosen. The same wish for the same face needs no second job. */
export async function flowRequest(kind: TemplateKind, wish: Wish = {}): Promise<EditorJobRequest> {
  const { prompt = '', face } = wish
  const words = { prompt, face_center_points: face ? centreOf(face) : '' }
  return { ...(await flowWish(kind, { words })), choice: choiceOf(wish) }
}

export const choiceOf = ({ prompt = '', face }: Wish): string => `${face ? centreOf(face) : ''} ${prompt}`

export const enhanceRequest = (): EditorJobRequest => ({ steps: buildUpscaleImageRequest() })

export const beautifyRequest = (): EditorJobRequest => ({ steps: buildBeautifyRequest() })
