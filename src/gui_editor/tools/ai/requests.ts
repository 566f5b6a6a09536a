import type { JobKind } from '@/app/jobKind'
import type { EditorJobRequest } from '@/gui_editor/jobs/EditorJobs'
import type { FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { buildBeautifyRequest, buildUpscaleImageRequest } from '@/jobs/flowSteps'
import { requireFlowTemplate } from '@/jobs/flowTemplates'
import { fillStepPrompts } from '@/jobs/prompts'

/** The flow behind each tool that has one. */
const templates = {
  aiLighting: 'ailighting',
  alter: 'editpaint',
  beardPaint: 'beard',
  colorize: 'colorize',
  dress: 'dress',
  glass: 'glasses',
  hairVariant: 'hair',
  outPaint: 'outpaint',
  restoreOld: 'restoreold',
  retake: 'retake',
  skyPaint: 'skypaint',
} as const satisfies { readonly [kind in JobKind]?: string }

export type PromptTool = keyof typeof templates

interface Wish {
  prompt?: string
  face?: FacePlace
}

/** The middle of a face as flows read it. */
const centreOf = ({ x, y }: FacePlace): string => `${x.toFixed(4)},${y.toFixed(4)}`

/** What a tool sends for what a person has chosen. The same wish for the same face needs no second job. */
export async function flowRequest(kind: PromptTool, { prompt = '', face }: Wish = {}): Promise<EditorJobRequest> {
  const template = await requireFlowTemplate(templates[kind])
  const centre = face ? centreOf(face) : ''
  return {
    steps: fillStepPrompts(template.steps, { prompt, face_center_points: centre }),
    parameters: { flow_id: template.flowId },
    order: { item: template },
    choice: choiceOf({ prompt, face }),
  }
}

export const choiceOf = ({ prompt = '', face }: Wish): string => `${face ? centreOf(face) : ''} ${prompt}`

export const enhanceRequest = (): EditorJobRequest => ({ steps: buildUpscaleImageRequest() })

export const beautifyRequest = (): EditorJobRequest => ({ steps: buildBeautifyRequest() })
