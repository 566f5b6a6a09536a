import { service } from '@/app/environment'
import { ProcessingException } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import type { JobStep } from '@/content/catalogue'
import { loadContentJson } from '@/content/contentFiles'
import { flowOf, type TemplateKind } from '@/jobs/flowKinds'
import type { JobWish } from '@/jobs/jobRequest'
import { fillStepPrompts } from '@/jobs/prompts'

/** A flow of the backend that a tool runs with prompts of its own. */
interface FlowTemplate {
  readonly flowId: string
  /** The price where it differs from that of the tool. */
  readonly credit?: number
  /** Texts for the prompt, by what a person chooses. */
  readonly options: Readonly<Record<string, string>>
  readonly steps: readonly JobStep[]
}

const flowsFile = 'packages/gui_editor/assets/flows/config.json'

/** Read with the first tool that needs one; after a failure with the next. */
const templates = service(() => ({ loading: null as Promise<ReadonlyMap<string, FlowTemplate>> | null }))

interface FlowWish {
  /** What stands in the template's gaps. */
  words?: Readonly<Record<string, string>>
  /** Which of the template's own prompts fills the gap "prompt". */
  option?: string
}

/** What a tool of this kind sends to have its flow run. */
export async function flowWish(
  kind: TemplateKind,
  { words = {}, option }: FlowWish = {},
): Promise<Required<Pick<JobWish, 'steps' | 'parameters' | 'order'>>> {
  const template = await requireFlowTemplate(flowOf(kind))
  return {
    steps: fillStepPrompts(template.steps, option ? { ...words, prompt: promptOf(template, option) } : words),
    parameters: { flow_id: template.flowId },
    order: { item: template },
  }
}

function promptOf({ flowId, options }: FlowTemplate, option: string): string {
  const prompt = Object.hasOwn(options, option) ? options[option] : undefined
  if (prompt === undefined) throw new RangeError(`Flow "${flowId}" has no option "${option}".`)
  return prompt
}

async function requireFlowTemplate(name: string): Promise<FlowTemplate> {
  const state = templates()
  state.loading ??= loadContentJson(flowsFile).then(parseFlowTemplates)
  state.loading.catch(() => {
    state.loading = null
  })
  const template = (await state.loading).get(name)
  if (template) return template
  throw new ProcessingException(
    'AIProcessingException',
    `Flow template "${name}" not loaded — the flows config is not bundled or init did not populate globalsCV.flowTemplates.`,
    'flow',
  )
}

function parseFlowTemplates(json: Readonly<Record<string, unknown>>): Map<string, FlowTemplate> {
  const found = new Map<string, FlowTemplate>()
  for (const [name, flow] of Object.entries(json)) {
    const template = name !== 'updatedAt' && isJsonObject(flow) && flow.flowTemplate
    if (!isJsonObject(template)) continue
    try {
      found.set(name, parseFlowTemplate(template))
    } catch (error) {
      logError(`The flow template "${name}" cannot be read; the others are there`, error)
    }
  }
  return found
}

function parseFlowTemplate(template: Record<string, unknown>): FlowTemplate {
  const { flowId = '', credit, options = {}, steps = [] } = template
  const isSound =
    typeof flowId === 'string' &&
    (credit === undefined || typeof credit === 'number') &&
    isJsonObject(options) &&
    Array.isArray(steps)
  if (!isSound) throw new TypeError('A field has the wrong type')
  return {
    flowId,
    credit: credit === undefined ? undefined : Math.trunc(credit as number),
    options: Object.fromEntries(Object.entries(options).map(([key, value]) => [key, String(value)])),
    steps,
  }
}
