import { extname } from 'node:path'
import { type Asked, type Step, stepsOf } from '@server/generator/request'
import { GenerationError } from '@server/jobs/generator'
import { textOf } from '@server/values'
import type { JobKind } from '@/app/jobKind'
import { isJobRoute, isOwnRoute, jobRoutes, type OwnRoute } from '@/app/jobRoutes'
import { type FlowId, flowKinds, isFlow } from '@/jobs/flowKinds'
import { buildBeautifyRequest } from '@/jobs/flowSteps'

/** What is known of a thing before it is made. */
interface Offer {
  /** The kind whose price is taken. */
  readonly sells: JobKind
  readonly seconds?: number
  /** Of a changed film, instead: seconds of work for each of its own, in Full HD. */
  readonly pace?: number
  readonly isQuick?: boolean
  readonly hears?: boolean
}

/** What the steps of a request can ask for beside the flows that have a name. */
const works = {
  // From words alone.
  newPicture: { sells: 'imageGenerate', seconds: 7 },
  newFilm: { sells: 'textAnimate', seconds: 13 },
  // Of the people in the pictures.
  portrait: { sells: 'avatar', seconds: 9 },
  photoFilm: { sells: 'imageAnimate', seconds: 13 },
  enlarged: { sells: 'enhance' },
  cutOut: { sells: 'backgroundImage' },
  beautified: { sells: 'beautify' },
  // As a sentence asks; a film also in a template.
  edited: { sells: 'aiChatEdit' },
  // Entries of the try-on's catalogues: each has a price of its own.
  triedOn: { sells: 'hairVariant', seconds: 9 },
  clip: { sells: 'aiVideoEdit', pace: 5 },
} as const satisfies { readonly [work: string]: Offer }

/** Everything that can be made: a work, a flow, or the one thing that a route is for. */
export type Made = keyof typeof works | FlowId | OwnRoute

export const offers: { readonly [what in Made]: Offer } = { ...jobRoutes, ...flowKinds, ...works }

/**
 * What a request makes, or one step of it. Whoever makes it, names its price or tells how long it takes goes by this
 * alone, whatever the request calls itself.
 */
export interface Making {
  readonly what: Made
  /** The sources of the films and of the pictures that go into it, such as "user:image". */
  readonly clips: readonly string[]
  readonly pictures: readonly string[]
  /** The films that its clips were made from by the steps before it: each is as long as they are. */
  readonly origins: readonly string[]
  readonly step: Step
}

const filmEndings = ['.mp4', '.mov', '.webm', '.avi', '.m4v', '.mkv']
const films: readonly Made[] = ['newFilm', 'photoFilm', 'clip']

/** One after the other; the last one is the result. */
export function makingsOf(request: Asked): Making[] {
  const { route, parameters, extension, inputs } = request
  if (!isJobRoute(route)) throw new GenerationError(404, 'unknown_route', `There is no route "${route}"`)
  const steps = stepsOf(request)
  const flow = textOf(parameters.flow_id)
  /** All that was sent goes into one thing. */
  const whole = (what: Made, step: Partial<Step> = {}): Making[] => {
    const sent = Object.keys(inputs)
      .sort()
      .map((name) => ({ source: `user:${name}`, role: name }))
    const { pace, hears } = offers[what]
    const clip = hears ? 'audio' : 'video'
    const clips = pace && inputs[clip] ? [`user:${clip}`] : []
    const pictures = sent.filter(({ source }) => !clips.includes(source)).map(({ source }) => source)
    return [{ what, clips, pictures, origins: clips, step: { ...nothing, inputs: sent, ...step } }]
  }
  if (isOwnRoute(route)) return whole(route)
  if (route === '/image/avatarize') {
    const prompt = steps.map((step) => step.prompt).join(' ') || textOf(parameters.prompt) || wordsOf(flow)
    return whole(inputs.image || !prompt ? 'portrait' : 'newPicture', { ...steps.at(-1), prompt })
  }
  if (itemsOf(parameters).length) return whole('triedOn')
  if (!steps.length) {
    if (isFlow(flow)) return whole(flow)
    if (inputs.video) return whole('clip')
    // The one tool that sends a face and nothing else wants to see its moods.
    if (!flow) return whole('emotions')
    return whole(extension === 'mp4' ? 'photoFilm' : 'portrait', { prompt: wordsOf(flow) })
  }
  const made: Making[] = []
  const earlierOf = (source: string) =>
    source.startsWith('step:') ? made[Number(source.slice('step:'.length))] : undefined
  for (const step of steps) {
    const isClip = ({ source, role }: Step['inputs'][number]) => {
      const earlier = earlierOf(source)
      return earlier ? films.includes(earlier.what) : role === 'video' || isFilmFile(source)
    }
    const sources = (clips: boolean) =>
      step.inputs.filter((input) => isClip(input) === clips).map(({ source }) => source)
    const isWanted = extension === 'mp4' && made.length === steps.length - 1
    const [clips, own] = [sources(true), sources(false)]
    const what = whatOf(step, flow, clips.length, own.length, isWanted)
    const origins = clips.flatMap((source) => earlierOf(source)?.origins ?? source)
    made.push({ what, clips, pictures: own, origins, step })
  }
  return made
}

/** The catalogue paths of all that somebody tries on at once. */
export const itemsOf = ({ items }: Asked['parameters']): string[] => (Array.isArray(items) ? items.map(textOf) : [])

/** The films that somebody sent to have them changed. */
export const clipFilesOf = ({ origins }: Making, inputs: Readonly<Record<string, string>>): string[] =>
  origins.flatMap((source) => {
    const name = source.slice('user:'.length)
    return source.startsWith('user:') && Object.hasOwn(inputs, name) ? [inputs[name]!] : []
  })

const nothing: Step = { engine: '', model: '', prompt: '', params: {}, inputs: [], output: {} }
const isFilmFile = (source: string): boolean => filmEndings.includes(extname(source).toLowerCase())
const wordsOf = (flow: string): string => flow.replace(/[_-]+/g, ' ')
const beautified = buildBeautifyRequest()[0]!.prompt

function whatOf({ model, prompt }: Step, flow: string, clips: number, pictures: number, isFilmWanted: boolean): Made {
  if (clips) return 'clip'
  if (isFilmWanted) return pictures ? 'photoFilm' : 'newFilm'
  if (!pictures) return 'newPicture'
  if (/upscale|enhance/i.test(model)) return 'enlarged'
  if (/rembg|background/i.test(model)) return 'cutOut'
  if (isFlow(flow)) return flow
  return prompt === beautified ? 'beautified' : 'edited'
}
