import { isJsonObject, type JsonObject } from '@/app/json'
import type { LookOperation } from '@/funnel_stylmo/looks/look'
import { readOperations } from '@/funnel_stylmo/looks/savedLooks'
import type { Point } from '@/gui_widgets/images/panZoom'

/** A look that was tried on a photo. It stands here before its picture is asked for, so that none is ever lost. */
export interface Try {
  readonly operations: readonly LookOperation[]
  /** The name of its picture among the project's results. */
  readonly result: string
  /** Nails that were tapped, to leave them out or to add them. */
  readonly taps?: readonly Point[]
}

/** Everything that was tried on one photo. */
export interface TryOnDocument {
  readonly tries: readonly Try[]
  /** The one that shows; -1 is the photo itself. */
  readonly at: number
}

export const emptyTryOn: TryOnDocument = { tries: [], at: -1 }

export const tryOnFile = (folder: string): string => `${folder}tryOn.json`

export function readTryOn(json: unknown): TryOnDocument {
  if (!isJsonObject(json) || !Array.isArray(json.tries)) throw new SyntaxError('This is no document of a try-on')
  const tries = json.tries.flatMap((entry): Try[] => {
    const operations = isJsonObject(entry) && readOperations(entry.operations)
    const result = isJsonObject(entry) && entry.result
    // A name, not a way out of the project's folder.
    return operations && typeof result === 'string' && /^\w[\w.-]*$/.test(result)
      ? [{ operations, result, ...readTaps(entry) }]
      : []
  })
  const { at } = json
  const isThere = typeof at === 'number' && Number.isInteger(at) && at >= -1 && at < tries.length
  return { tries, at: isThere ? at : tries.length - 1 }
}

function readTaps({ taps }: JsonObject): Pick<Try, 'taps'> {
  const isTap = (tap: unknown) => isJsonObject(tap) && typeof tap.x === 'number' && typeof tap.y === 'number'
  return Array.isArray(taps) && taps.every(isTap) ? { taps: taps as Point[] } : {}
}

/** Another try, which shows from now on. Those after the one that showed stay. */
export const withTry = ({ tries }: TryOnDocument, one: Try): TryOnDocument => ({
  tries: [...tries, one],
  at: tries.length,
})

/** Without tries whose pictures will never come. What showed before them shows again. */
export function withoutTries({ tries, at }: TryOnDocument, results: ReadonlySet<string>): TryOnDocument {
  const isGone = ({ result }: Try) => results.has(result)
  const before = tries.slice(0, at + 1).filter((one) => !isGone(one)).length
  return { tries: tries.filter((one) => !isGone(one)), at: before - 1 }
}
