import type { DataValue, Doc } from '@/platform/cloud/documents'

/** One document of the collection "jobs": the app writes the request, the backend its progress and result. */
export interface GenerationJob {
  id: string
  status: number
  createdAt: Date
  updatedAt?: Date
  /** Whole seconds from `createdAt` to the expected end. */
  estimatedProcessTime?: number
  metadataIn: { readonly [key: string]: DataValue }
  metadataOut?: { readonly [key: string]: DataValue }
  errorCode?: string
}

export type JobStatus = 'pending' | 'held' | 'processing' | 'completed' | 'failed'

export function jobStatusOf(status: number): JobStatus {
  if (status >= 200 && status <= 299) return 'completed'
  if (status >= 400 && status <= 599) return 'failed'
  if (status === 100) return 'held'
  return status === 103 ? 'processing' : 'pending'
}

export function readGenerationJob({ id, data }: Doc): GenerationJob {
  const { status, createdAt, updatedAt, estimated_process_time: estimate, error_code: errorCode } = data
  return {
    id,
    status: typeof status === 'number' ? status : 0,
    createdAt: createdAt instanceof Date ? createdAt : new Date(),
    updatedAt: updatedAt instanceof Date ? updatedAt : undefined,
    estimatedProcessTime: typeof estimate === 'number' ? Math.trunc(estimate) : undefined,
    metadataIn: asMap(data.metadata_in) ?? {},
    metadataOut: asMap(data.metadata_out),
    errorCode: typeof errorCode === 'string' ? errorCode : undefined,
  }
}

const asMap = (value: DataValue | undefined) =>
  value && typeof value === 'object' && !Array.isArray(value) && !(value instanceof Date) ? value : undefined

export const jobOwner = (job: GenerationJob): string => String(job.metadataIn.user_id ?? '')

/** The route as a part of event names: "/flow/run" is "flow_run". */
export function jobRouteKey(job: Pick<GenerationJob, 'metadataIn'>): string {
  const { route } = job.metadataIn
  return typeof route === 'string' ? route.replace(/^\//, '').replaceAll('/', '_') : 'unknown'
}

/** The address of the finished file. */
export function downloadUrlOf(job: GenerationJob): string | undefined {
  const url = job.metadataOut?.download_url
  return typeof url === 'string' ? url : undefined
}

/** The backend says so when it could not do what was asked and made the nearest it can. */
export const isStandIn = (job: GenerationJob): boolean => job.metadataOut?.stand_in === true

/**
 * What a result is not: the person's words that are missing in it, whether it is a drawing where a photo was asked for, and
 * whether it ends beside what was to go.
 */
export interface Shortfall {
  readonly missing: readonly string[]
  readonly drawing: boolean
  readonly cropped: boolean
}
export function shortfallOf({ metadataOut }: Pick<GenerationJob, 'metadataOut'>): Shortfall {
  const missing = Array.isArray(metadataOut?.missing) ? metadataOut.missing : []
  return {
    missing: missing.filter((word) => typeof word === 'string'),
    drawing: metadataOut?.drawing === true,
    cropped: metadataOut?.cropped === true,
  }
}
