import type { JobKind } from '@/app/jobKind'

interface JobRoute {
  /** The kind whose price is taken. Without one a request says itself what is made: by its flow, its steps or its files. */
  readonly sells?: JobKind
  /** What a result's name ends in; a request can ask for a film where `asked` stands. */
  readonly ending: 'png' | 'mp4' | 'zip' | 'json' | 'asked'
  /** How long it takes, however large its files are. */
  readonly seconds?: number
  /** Seconds of work for a second of a film in Full HD, on eight cores that have nothing else to do. */
  readonly pace?: number
  /** It only reads a film through: for one price, however long that is, and also films that nothing else can open. */
  readonly isQuick?: boolean
  /** It listens to a sound, and its pace is for a second of that. */
  readonly hears?: boolean
}

/** What the backend can be asked for, each under the address of its handler. */
export const jobRoutes = {
  '/flow/run': { ending: 'asked' },
  '/match/workflow': { ending: 'mp4' },
  '/image/avatarize': { ending: 'png' },
  '/image/logo': { sells: 'logoGenerate', ending: 'png', seconds: 5 },
  '/image/faceswap_single': { sells: 'faceSwap', ending: 'png', seconds: 10 },
  '/image/inpaint': { sells: 'eraser', ending: 'png', seconds: 9 },
  '/image/variations': { sells: 'variations', ending: 'zip', seconds: 9 },
  '/image/parallax': { sells: 'parallax', ending: 'mp4', seconds: 13 },
  // What a photo suits, before anybody pays.
  '/image/check': { sells: 'aiEditCommon', ending: 'json', seconds: 8 },
  // Somebody is told within seconds what a clip suits, however long it is.
  '/video/check': { sells: 'aiEditCommon', ending: 'json', seconds: 3 },
  '/video/convert': { sells: 'convert', ending: 'mp4', pace: 0.5, isQuick: true },
  '/video/erase': { sells: 'eraser', ending: 'mp4', pace: 8 },
  '/video/enhance': { sells: 'enhance', ending: 'mp4', pace: 4 },
  '/video/colorize': { sells: 'colorize', ending: 'mp4', pace: 4 },
  '/video/interpolate': { sells: 'fpsIncrease', ending: 'mp4', pace: 3 },
  '/video/segment': { sells: 'backgroundImage', ending: 'mp4', pace: 4 },
  '/video/transcribe': { sells: 'captions', ending: 'json', pace: 0.2, isQuick: true, hears: true },
} as const satisfies { readonly [route: `/${string}`]: JobRoute }

export type JobRouteName = keyof typeof jobRoutes
/** Those that are for one thing. */
export type OwnRoute = {
  [name in JobRouteName]: (typeof jobRoutes)[name] extends { sells: JobKind } ? name : never
}[JobRouteName]

export const isJobRoute = (name: string): name is JobRouteName => Object.hasOwn(jobRoutes, name)
export const isOwnRoute = (name: JobRouteName): name is OwnRoute => 'sells' in jobRoutes[name]
