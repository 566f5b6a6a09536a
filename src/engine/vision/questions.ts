/*
 * Answers quick questions about a session's base picture, and warms up filling and cutting ahead
 * of use, with one shared promise per kind of work for all sessions.
 */
import { warmedUp as fillerWarmedUp } from '@/engine/vision/fill/fill'
import type { Face } from '@/engine/vision/seen'
import type { SessionState } from '@/engine/vision/session'
import { warmedUp as finderWarmedUp } from '@/engine/vision/subject/shape'
import { browserSessions } from '@/engine/vision/trained/browserSessions'

// These are answered at once, beside whatever is running.

export const faces = (session: SessionState): Promise<Face[]> => session.needBase().faces()

export const size = async (session: SessionState): Promise<{ width: number; height: number }> => {
  const { width, height } = session.needBase().pixels
  return { width, height }
}

const ready = new Map<unknown, Promise<void>>()

/** Does it once, unless it fails. */
function done(work: () => Promise<void>): Promise<void> {
  const known = ready.get(work) ?? work()
  ready.set(work, known)
  // A failure clears the entry, so the next call tries again; whoever awaits `known` still gets
  // the rejection.
  known.catch(() => ready.delete(work))
  return known
}

/**
 * Kept as constants because `done` finds earlier work by the function itself: an arrow made per
 * call would start anew.
 */
const warmFiller = () => fillerWarmedUp(browserSessions)
const warmFinder = () => finderWarmedUp({ sessions: browserSessions, size: 'small' })

export const readyToFill = (_session: SessionState): Promise<void> => done(warmFiller)

export const readyToCut = (_session: SessionState): Promise<void> => done(warmFinder)
