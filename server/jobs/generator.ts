import type { Looker } from '@server/jobs/clipSeconds'
import type { Gate } from '@server/jobs/gate'
import type { GenerationErrorCode } from '@/jobs/jobErrors'

/** One piece of work: everything that the result depends on is in `route`, `parameters` and `inputs`. */
export interface GenerationRequest {
  route: string
  /** The job's "metadata_in" as it was sent, without the "path_in_…" values. */
  parameters: Record<string, unknown>
  /** The input files by their name: "image" for "path_in_image". */
  inputs: Record<string, string>
  /** An empty folder of this job; everything in it goes when the job ends. */
  outputFolder: string
  /** What the result's file name has to end in, without the dot: "png", "mp4", "zip" or "json". */
  extension: string
  /** The folder of the bundled content ("assets", "packages"), for steps that name an "asset:" source. */
  assetsFolder: string
  signal: AbortSignal
  /** Closed while somebody else has the turn: work on films stands still then. */
  gate?: Gate
  /** From 0 to 1. */
  onProgress(share: number): void
}

export interface GenerationResult {
  /** The finished file, inside the output folder. */
  file: string
  /** The result only stands in for what was asked: the app says so beside it. */
  standIn?: boolean
  /** The person's own words that could not be done; a result that misses some is a stand-in. */
  missing?: readonly string[]
  /** Drawn, although a photo was asked for. */
  drawing?: boolean
  /** The photo ends beside what was to go. */
  cropped?: boolean
}

/**
 * Makes the result of one job. It runs in a process of its own, so it may compute for as long as it needs to.
 * A request that cannot be served throws a `GenerationError`.
 */
export type Generate = (request: GenerationRequest) => Promise<GenerationResult>

/** How long `Generate` will take for this request, in seconds. It answers within a second or so. */
export type EstimateSeconds = (
  request: Pick<GenerationRequest, 'route' | 'parameters' | 'inputs' | 'extension'>,
  looker?: Looker,
) => number | Promise<number>

/** Why a job ended without a result; status and code are written to its document as they stand. */
export class GenerationError extends Error {
  readonly status: number
  readonly errorCode: GenerationErrorCode
  /** The person's own words that were not understood. */
  missing: readonly string[] = []

  constructor(
    status: 400 | 404 | 415 | 422 | 500 | 504,
    errorCode: GenerationErrorCode,
    message: string,
    cause?: unknown,
  ) {
    super(message, cause === undefined ? undefined : { cause })
    this.name = 'GenerationError'
    this.status = status
    this.errorCode = errorCode
  }
}

/** Nothing of a wish can be made. A picture of something else would only disappoint, so it ends here and costs nothing. */
export function unknownWish(missing: readonly string[]): GenerationError {
  const error = new GenerationError(422, 'unknown_wish', `Nothing is known about "${missing.join('", "')}"`)
  error.missing = missing
  return error
}
