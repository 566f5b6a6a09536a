/*
 * Answers calls that name a session by number and an operation by name. `run` looks the name up,
 * passes the session's state in front of the arguments, and wraps the answer or the failure
 * together with what was written. `glance` and `cuts` need no session and go straight to the
 * models that all sessions share. A session begins with the first `run` that names it and stays in
 * the map until `close`.
 */
import type { FaceBox } from '@/engine/looks/looks'
import { pixelsOf } from '@/engine/pixels'
import { cutsOf } from '@/engine/vision/bodies'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { openVisionModels } from '@/engine/vision/models'
import * as faces from '@/engine/vision/operations/faces'
import * as looks from '@/engine/vision/operations/looks'
import * as marked from '@/engine/vision/operations/marked'
import * as people from '@/engine/vision/operations/people'
import * as pictures from '@/engine/vision/operations/pictures'
import * as results from '@/engine/vision/operations/results'
import * as shape from '@/engine/vision/operations/shape'
import * as questions from '@/engine/vision/questions'
import { SessionState } from '@/engine/vision/session'
import { wholeOf } from '@/engine/vision/trained/colourFit'
import type { Borders, VisionSession } from '@/engine/vision/visionEngine'
import { type Failure, failureOf, Moved, serveCalls } from '@/platform/browser/workerCalls'

/** The functions behind the session's methods: each gets the session's state in front of its arguments. */
type Behind<K extends keyof VisionSession> = {
  [N in K]: (session: SessionState, ...args: Parameters<VisionSession[N]>) => ReturnType<VisionSession[N]>
}

/**
 * The type leaves out the questions, `cancel` and `close`, so a session method that none of these
 * modules supplies is a compile error here.
 */
const operations: Behind<Exclude<keyof VisionSession, keyof typeof questions | 'cancel' | 'close'>> = {
  ...pictures,
  ...people,
  ...faces,
  ...looks,
  ...marked,
  ...results,
  ...shape,
}

const models = openVisionModels(loadModelFile)
const sessions = new Map<number, SessionState>()

/**
 * Creates the state on first use, so a `run` with a number that was closed before starts from
 * fresh state.
 */
function sessionOf(id: number): SessionState {
  const session = sessions.get(id) ?? new SessionState(models)
  sessions.set(id, session)
  return session
}

type Work = (session: SessionState, ...args: unknown[]) => unknown

export interface Outcome {
  answer?: unknown
  failure?: Failure
  written: string[] // what was written before a failure is there all the same
}

const handlers = {
  async run(id: number, name: string, args: unknown[]): Promise<Moved<Outcome>> {
    const session = sessionOf(id)
    try {
      // A name found among the questions goes through `atOnce`; any other is taken for an
      // operation and goes through `inTurn`.
      const question = (questions as Record<string, Work>)[name]
      const answer = question
        ? await session.tasks.atOnce(() => question(session, ...args))
        : await session.tasks.inTurn(() => (operations as Record<string, Work>)[name]!(session, ...args))
      // A bitmap is listed as something to move, so it is handed over to the caller; other answers
      // have an empty list.
      return new Moved({ answer, written: session.takeWritten() }, answer instanceof ImageBitmap ? [answer] : [])
    } catch (error) {
      // The error is returned as part of the outcome and not thrown, because a rejected call could
      // not carry the written paths along.
      return new Moved({ failure: failureOf(error), written: session.takeWritten() }, [])
    }
  },

  async glance(image: ImageBitmap): Promise<FaceBox[]> {
    const picture = pixelsOf(image)
    const boxes = await models.glance(picture)
    // Pixels become fractions of the picture: a face at x 200 in a picture 800 wide gives 0.25,
    // whatever size it is later shown at.
    return boxes.map(({ x, y, width, height }) => ({
      x: x / picture.width,
      y: y / picture.height,
      width: width / picture.width,
      height: height / picture.height,
    }))
  },

  async cuts(image: ImageBitmap): Promise<Required<Borders>> {
    const picture = pixelsOf(image)
    return cutsOf(await models.findBodies(picture, wholeOf(picture)))
  },

  // An unknown number is ignored, and no session is created just to be stopped.
  async cancel(id: number): Promise<void> {
    await sessions.get(id)?.tasks.stop()
  },

  async close(id: number): Promise<void> {
    const session = sessions.get(id)
    // Removed before the wait, so a `run` that arrives while the tasks are stopping gets a new
    // session and not the one that is ending.
    sessions.delete(id)
    await session?.tasks.stop()
  },
}

export type VisionWorker = typeof handlers

serveCalls(handlers)
