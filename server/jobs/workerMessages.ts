import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'
import type { GenerationErrorCode } from '@/jobs/jobErrors'

export type WorkerRequest = Omit<GenerationRequest, 'signal' | 'onProgress'>

export type ToWorker =
  | { kind: 'generate'; request: WorkerRequest }
  | { kind: 'estimate'; request: Pick<WorkerRequest, 'route' | 'parameters' | 'inputs' | 'extension'> }
  | { kind: 'measure'; file: string }
  | { kind: 'abort' }

export type FromWorker =
  | { kind: 'progress'; share: number }
  | { kind: 'result'; result: GenerationResult | number }
  | {
      kind: 'failure'
      message: string
      status?: number
      errorCode?: GenerationErrorCode
      missing?: readonly string[]
    }
