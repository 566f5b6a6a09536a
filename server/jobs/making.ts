import { extname } from 'node:path'
import { type Asked, type Step, stepsOf } from '@server/generator/request'
import { textOf } from '@server/values'
import type { JobKind } from '@/app/jobKind'

/** The flows that have a name, each with the kind that sells it. */
export const flowKinds = {
  agechanger: 'ageChanging',
  ailighting: 'aiLighting',
  beard: 'beardPaint',
  colorize: 'colorize',
  couplechild: 'coupleChild',
  dress: 'dress',
  editpaint: 'alter',
  emotions: 'emotions',
  glasses: 'glass',
  hair: 'hairVariant',
  littlefigure: 'littleFigure',
  outpaint: 'outPaint',
  restoreold: 'restoreOld',
  retake: 'retake',
  skypaint: 'skyPaint',
} as const satisfies { readonly [flow: string]: JobKind }
export type FlowId = keyof typeof flowKinds

/**
 * What a request makes, or one step of it. Whoever makes it and whoever names its price go by this alone, whatever the
 * request calls itself.
 */
export interface Making {
  readonly what:
    | FlowId
    | 'newPicture' // from words alone
    | 'portrait' // of the people in the pictures
    | 'enlarged'
    | 'cutOut'
    | 'edited' // a picture, as a sentence asks
    | 'newFilm' // from words alone
    | 'photoFilm'
    | 'clip' // a film that is changed frame by frame
    | 'route' // the one thing that its route is for
  /** The sources of the films and of the pictures that go into it, such as "user:image". */
  readonly clips: readonly string[]
  readonly pictures: readonly string[]
  readonly step: Step
}

/** These routes make whatever their steps or their flow say. */
const openRoutes = ['/flow/run', '/match/workflow']
const filmEndings = ['.mp4', '.mov', '.webm', '.avi', '.m4v', '.mkv']
const nothing: Step = { engine: '', model: '', prompt: '', params: {}, inputs: [], output: {} }

export const isFlow = (id: string): id is FlowId => Object.hasOwn(flowKinds, id)
export const isFilm = ({ what }: Making): boolean => what === 'newFilm' || what === 'photoFilm' || what === 'clip'

/** One after the other; the last one is the result. */
export function makingsOf(request: Asked): Making[] {
  const { route, parameters, extension, inputs } = request
  const steps = stepsOf(request)
  const flow = textOf(parameters.flow_id)
  const pictures = Object.keys(inputs).map((name) => `user:${name}`)
  if (!openRoutes.includes(route)) {
    const clips = route.startsWith('/video/') ? ['user:video'] : []
    return [{ what: 'route', clips, pictures, step: steps.at(-1) ?? nothing }]
  }
  // What a template makes of a clip.
  if (!steps.length && inputs.video && extension === 'mp4' && !isFlow(flow))
    return [
      { what: 'clip', clips: ['user:video'], pictures: pictures.filter((one) => one !== 'user:video'), step: nothing },
    ]
  if (!steps.length) {
    const what = isFlow(flow || 'emotions')
      ? ((flow || 'emotions') as FlowId)
      : extension === 'mp4'
        ? 'photoFilm'
        : 'portrait'
    return [{ what, clips: [], pictures, step: nothing }]
  }
  const made: Making[] = []
  for (const step of steps) {
    const isClip = ({ source, role }: Step['inputs'][number]) => {
      const earlier = source.startsWith('step:') ? made[Number(source.slice('step:'.length))] : undefined
      return earlier ? isFilm(earlier) : role === 'video' || filmEndings.includes(extname(source).toLowerCase())
    }
    const sources = (clips: boolean) =>
      step.inputs.filter((input) => isClip(input) === clips).map(({ source }) => source)
    const isWanted = extension === 'mp4' && made.length === steps.length - 1
    const [clips, own] = [sources(true), sources(false)]
    made.push({ what: whatOf(step, flow, clips.length, own.length, isWanted), clips, pictures: own, step })
  }
  return made
}

function whatOf({ model }: Step, flow: string, clips: number, pictures: number, isFilmWanted: boolean): Making['what'] {
  if (clips) return 'clip'
  if (isFilmWanted) return pictures ? 'photoFilm' : 'newFilm'
  if (!pictures) return 'newPicture'
  if (/upscale|enhance/i.test(model)) return 'enlarged'
  if (/rembg|background/i.test(model)) return 'cutOut'
  return isFlow(flow) ? flow : 'edited'
}
