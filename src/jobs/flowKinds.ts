import type { JobKind } from '@/app/jobKind'

interface FlowKind {
  /** The kind whose tool runs it, at that kind's price. */
  readonly sells: JobKind
  /** How long it takes. */
  readonly seconds?: number
  /** It needs no words, so none are kept for it among the templates. */
  readonly isWordless?: boolean
}

/** The backend's own flows, which the bundled templates name by these ids. The app asks for them and the backend makes them. */
export const flowKinds = {
  agechanger: { sells: 'ageChanging', seconds: 9 },
  ailighting: { sells: 'aiLighting' },
  beard: { sells: 'beardPaint' },
  colorize: { sells: 'colorize', seconds: 7 },
  couplechild: { sells: 'coupleChild', seconds: 9 },
  dress: { sells: 'dress', seconds: 8 },
  editpaint: { sells: 'alter' },
  emotions: { sells: 'emotions', isWordless: true },
  glasses: { sells: 'glass' },
  hair: { sells: 'hairVariant', seconds: 7 },
  littlefigure: { sells: 'littleFigure', seconds: 7 },
  outpaint: { sells: 'outPaint', seconds: 14 },
  restoreold: { sells: 'restoreOld', seconds: 16 },
  retake: { sells: 'retake' },
  skypaint: { sells: 'skyPaint', seconds: 6 },
} as const satisfies { readonly [flow: string]: FlowKind }

type Flows = typeof flowKinds
export type FlowId = keyof Flows
/** The kinds that run a flow with the words of its template. */
export type TemplateKind = {
  [flow in FlowId]: Flows[flow] extends { isWordless: true } ? never : Flows[flow]['sells']
}[FlowId]

export const isFlow = (id: string): id is FlowId => Object.hasOwn(flowKinds, id)

const flows = new Map<JobKind, FlowId>(Object.entries(flowKinds).map(([id, { sells }]) => [sells, id as FlowId]))

export const flowOf = (kind: TemplateKind): FlowId => flows.get(kind)!
