import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'
import type { GenerationErrorCode } from '@/jobs/jobErrors'

export type WorkerRequest = Omit<GenerationRequest, 'signal' | 'gate' | 'onProgress'>

/** The signal by which a worker ends itself when a file fills its memory. */
export const endOfTooLarge = 'SIGUSR2'

export type ToWorker =
  | { kind: 'generate'; request: WorkerRequest }
  | { kind: 'estimate'; request: Pick<WorkerRequest, 'route' | 'parameters' | 'inputs' | 'extension'> }
  | { kind: 'measure'; file: string }
  | { kind: 'abort' }
  | { kind: 'gate'; isOpen: boolean }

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
