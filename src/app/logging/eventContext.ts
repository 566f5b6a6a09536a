import { environment, service } from '@/app/environment'

/** What a person is in the middle of; every event carries it. */
interface EventContext {
  funnel: string | null
  feat: string | null
  flow: string | null
}

export const eventContext = service((): EventContext => ({ funnel: null, feat: null, flow: null }))

function set(key: keyof EventContext, value: string | null): void {
  eventContext()[key] = value
  setCrashReportKey(key, value ?? '')
}

export const setCurrentFunnel = (funnel: string | null): void => set('funnel', funnel)
export const setCurrentFeature = (feature: string | null): void => set('feat', feature)
export const setCurrentFlow = (flow: string | null): void => set('flow', flow)

export function clearEventContext(): void {
  setCurrentFunnel(null)
  setCurrentFeature(null)
  setCurrentFlow(null)
}

/** The context below an event's own parameters. */
export function mergeEventContext(parameters: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const context = Object.entries(eventContext()).filter(([, value]) => value !== null)
  return { ...Object.fromEntries(context), ...parameters }
}

/** Runs `task` with its feature in the context, and puts the earlier one back, also after a failure. */
export async function withFeature<T>(feature: string, task: () => Promise<T>): Promise<T> {
  const before = eventContext().feat
  setCurrentFeature(feature)
  try {
    return await task()
  } finally {
    setCurrentFeature(before)
  }
}

/** Crash reports name the tool that is open, until the answer is called. */
export function nameOpenTool(tool: string): () => void {
  setCrashReportKey('screen', tool)
  return () => setCrashReportKey('screen', '')
}

export const setCrashReportKey = (key: string, value: unknown): void =>
  environment().platform.cloud.crashes.key(key, String(value))
