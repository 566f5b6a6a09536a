import { userPath } from '@server/files/paths'
import { stepsOf } from '@server/generator/request'
import { GenerationError } from '@server/jobs/generator'
import { type Making, makingsOf } from '@server/jobs/making'
import { textOf } from '@server/values'
import { isJobRoute, jobRoutes } from '@/app/jobRoutes'
import { longestPrompt, longestTemplate } from '@/jobs/longestPrompt'
import type { DataValue } from '@/platform/cloud/documents'
import { decodeFields, isMap, type WireMap } from '@/platform/cloud/wire'

/** The longest flows of the app have a handful. */
const mostSteps = 20

export interface JobRequest {
  route: string
  parameters: Record<string, DataValue>
  /** What the person read beside the button. */
  readPrice: number
  /** Whether one of the person's free photos may pay for it. */
  mayBeFree: boolean
  extension: string
  /** What it makes, whatever it calls itself. */
  makings: Making[]
  /** Where the app wants to find the result too. */
  copies: string[]
  notice: { title: string; body: string } | null
}

/** What a job document asks for. Throws what the job ends with when that makes no sense. */
export function readJobRequest(document: WireMap): JobRequest {
  const bad = (message: string) => new GenerationError(400, 'bad_request', message)
  if (!isMap(document.metadata_in)) throw bad('"metadata_in" is missing')
  const sent = decodeFields(document.metadata_in)
  const { route, creditdata = 0, notify_title: title, notify_body: body } = sent
  if (typeof route !== 'string' || !route.startsWith('/')) throw bad('"route" is missing')
  if (!Number.isInteger(creditdata) || (creditdata as number) < 0) throw bad('"creditdata" has to be a whole number')
  if (Array.isArray(sent.steps) && sent.steps.length > mostSteps) throw bad(`A request has at most ${mostSteps} steps`)
  const texts = [
    sent.prompt,
    sent.style_prompt,
    sent.flow_id,
    ...stepsOf({ parameters: sent }).map((step) => step.prompt),
  ]
  if (texts.some((one) => textOf(one).length > longestPrompt + longestTemplate))
    throw bad(`A prompt has at most ${longestPrompt} characters`)
  const parameters = Object.fromEntries(Object.entries(sent).filter(([name]) => !name.startsWith('path_in_')))
  const copies = Object.entries(sent)
    .filter(([name, path]) => name.startsWith('path_out_') && path)
    .map(([name, path]) => {
      try {
        return userPath(path)
      } catch {
        throw bad(`"${name}" is not a path that a result can go to`)
      }
    })
  const inputs = inputPaths(document)
  const wanted = resultExtension(route, sent)
  const makings = makingsOf({ route, parameters, inputs: inputs as Record<string, string>, extension: wanted })
  // A changed film is a film, whatever its name was to end in.
  const extension = makings.at(-1)?.what === 'clip' ? 'mp4' : wanted
  // What is tried on is bought for the photo: one free picture would bring the whole catalogue.
  const isOnePicture = extension === 'png' && makings.length === 1 && makings[0]!.what !== 'triedOn'
  return {
    route,
    parameters,
    readPrice: creditdata as number,
    mayBeFree: sent.free_request === true && isOnePicture,
    extension,
    makings,
    copies,
    notice: typeof title === 'string' && title ? { title, body: typeof body === 'string' ? body : '' } : null,
  }
}

/** The inputs that a job names: "image" for "path_in_image". */
export function inputPaths(document: WireMap): Record<string, unknown> {
  const sent = isMap(document.metadata_in) ? document.metadata_in : {}
  return Object.fromEntries(
    Object.entries(sent)
      .filter(([name, path]) => name.startsWith('path_in_') && path)
      .map(([name, path]) => [name.slice('path_in_'.length), path]),
  )
}

function resultExtension(
  route: string,
  { output_path: output, path_out_video: video }: Record<string, DataValue>,
): string {
  const ending = isJobRoute(route) ? jobRoutes[route].ending : 'png'
  if (ending !== 'asked') return ending
  return video || /\.mp4$/i.test(String(output ?? '')) ? 'mp4' : 'png'
}
