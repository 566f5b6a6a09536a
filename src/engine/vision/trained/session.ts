/** A block of numbers as models take them. */
export interface Numbers {
  data: Float32Array
  shape: readonly number[]
}

/** Runs a model once, which blocks its thread; answers the outputs in the model's own order. */
export type Session = (inputs: Record<string, Numbers>) => Promise<Float32Array[]>

type SessionName =
  | 'sam-encoder'
  | 'sam-decoder'
  | 'subject-small'
  | 'subject-large'
  | 'retouching-128'
  | 'deblurring-256'
  | 'denoising-256'
  | 'filler-512'
  | 'clearer-2x'
  | 'likely-colours'
  | 'names'

/**
 * Opens a model at its first use and keeps it. Browser workers get this from `browserSessions.ts`, the backend's
 * generator has its own.
 */
export type Sessions = (name: SessionName) => Promise<Session>

/** Keeps what `open` answers; what failed is tried again. */
export function keptSessions(open: (file: string) => Promise<Session>): Sessions {
  const kept = new Map<SessionName, Promise<Session>>()
  return (name) => {
    let session = kept.get(name)
    if (!session) {
      session = open(`${name}.onnx`)
      session.catch(() => kept.delete(name))
      kept.set(name, session)
    }
    return session
  }
}
