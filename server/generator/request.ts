import { join, normalize } from 'node:path'
import { seedOf } from '@server/generator/pixels/random'
import { spelledOut } from '@server/generator/words/hurried'
import { GenerationError, type GenerationRequest } from '@server/jobs/generator'

/** One step of a flow, as far as it decides what is made. */
export interface Step {
  engine: string
  model: string
  prompt: string
  params: Record<string, unknown>
  inputs: { source: string; role: string }[]
  output: { resolution?: string; audio?: boolean; [name: string]: unknown }
}

export type Asked = Pick<GenerationRequest, 'route' | 'parameters' | 'inputs' | 'extension'>

const text = (value: unknown): string => (typeof value === 'string' ? value : '')
const record = (value: unknown): Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value) ? (value as Record<string, unknown>) : {}

export function stepsOf({ parameters }: Pick<Asked, 'parameters'>): Step[] {
  const { steps } = parameters
  if (steps === undefined || steps === null) return []
  if (!Array.isArray(steps)) throw new GenerationError(400, 'bad_request', '"steps" has to be a list')
  return steps.map((step) => {
    const { engine, model, prompt, params, inputs, outputs } = record(step)
    return {
      engine: text(engine),
      model: text(model),
      prompt: spelledOut(text(prompt)),
      params: record(params),
      inputs: (Array.isArray(inputs) ? inputs : []).map((input) => {
        const { source, role } = record(input)
        return { source: text(source), role: text(role) }
      }),
      output: outputOf(record(Array.isArray(outputs) ? outputs[0] : undefined)),
    }
  })
}

/** Size and sound have a price: they are written in one way only. */
const outputOf = ({ resolution, audio, ...others }: Record<string, unknown>): Step['output'] => ({
  ...others,
  resolution: text(resolution).toUpperCase(),
  audio: Boolean(audio),
})

/** Whoever asks for the same once more wants to see another version; the first one is always the same. */
export const attemptOf = ({ parameters }: Pick<Asked, 'parameters'>): number =>
  Math.max(0, Math.trunc(Number(parameters.attempt) || 0))

/** The same for the same request, another one for each attempt. */
export const requestSeed = (request: Pick<Asked, 'parameters'>, ...parts: unknown[]): number =>
  seedOf(...parts, ...(attemptOf(request) ? [attemptOf(request)] : []))

/** One thing to make, with the files that go into it. */
export interface Order {
  request: GenerationRequest
  step: Step
  clips: string[]
  pictures: string[]
  /** What the steps before it made. */
  made: string[]
}

/** The files of an order that play a certain role. */
export const filesFor = ({ request, step, made }: Order, role: string): string[] =>
  step.inputs.filter((input) => input.role === role).map(({ source }) => fileOf(source, request, made))

/** The file behind "user:image" or "asset:packages/…"; a result of an earlier step is found among `made`. */
export function fileOf(source: string, request: GenerationRequest, made: string[]): string {
  const [kind, name = ''] = [source.slice(0, source.indexOf(':')), source.slice(source.indexOf(':') + 1)]
  if (kind === 'user') return inputOf(request, name)
  if (kind === 'step' && made[Number(name)]) return made[Number(name)]!
  if (kind === 'asset') {
    const path = normalize(name)
    if (!path.startsWith('..') && !path.startsWith('/')) return join(request.assetsFolder, path)
  }
  throw new GenerationError(400, 'bad_request', `The step names the source "${source}", which does not exist`)
}

export function inputOf(request: { readonly inputs: Readonly<Record<string, string>> }, name: string): string {
  const file = Object.hasOwn(request.inputs, name) ? request.inputs[name] : undefined
  if (!file) throw new GenerationError(404, 'missing_input', `The input "${name}" was not sent`)
  return file
}

/** The size of a new picture from "ratio" ("16:9") and "resolution" ("1K", "2K", "720p", "1080p"); both sides are even. */
export function sizeOf(output: Record<string, unknown>, film: boolean): { width: number; height: number } {
  const [, across = '1', down = '1'] =
    text(output.ratio).match(/^(\d+(?:\.\d+)?)[:x/](\d+(?:\.\d+)?)$/) ?? (film ? ['', '16', '9'] : [])
  const ratio = Math.min(4, Math.max(0.25, Number(across) / Number(down) || 1))
  const resolution = text(output.resolution).toLowerCase()
  if (film) {
    const shorter = resolution === '1080p' ? 1080 : 720
    const longer = Math.round((shorter * Math.max(ratio, 1 / ratio)) / 2) * 2
    return ratio >= 1 ? { width: longer, height: shorter } : { width: shorter, height: longer }
  }
  const side = resolution === '2k' ? 2048 : 1024
  const even = (value: number) => Math.max(2, Math.round(value / 2) * 2)
  // Every ratio has the same number of pixels.
  return { width: even(side * Math.sqrt(ratio)), height: even(side / Math.sqrt(ratio)) }
}
