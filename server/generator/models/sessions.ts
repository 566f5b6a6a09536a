import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { keptSessions, type Session, type Sessions } from '@/engine/vision/trained/session'

/** Several generator processes run side by side, each with its own sessions. */
const threads = 2
/** Runs several times in a row, four times as fast when it may keep its memory from run to run. */
const greedy = 'filler-512.onnx'
/** After so long without work it gives that back. */
const restMs = 5000

/** The larger models. Each stays loaded in this process from its first use. */
export const sessions: Sessions = keptSessions((file) =>
  openSession(join(contentFolder(), 'assets/models', file), file === greedy),
)

async function openSession(path: string, keepsMemory: boolean): Promise<Session> {
  const { InferenceSession, Tensor } = await import('onnxruntime-node')
  let session: ReturnType<typeof open> | null = null
  const open = () => {
    const opening = InferenceSession.create(path, {
      intraOpNumThreads: threads,
      // Both keep memory for the next run, with the larger models gigabytes of it.
      enableCpuMemArena: keepsMemory,
      enableMemPattern: false,
    })
    // What failed for want of memory is tried again.
    opening.catch(() => {
      session = null
    })
    return opening
  }
  session = open()
  await session
  let [running, resting] = [0, undefined as NodeJS.Timeout | undefined]
  return async (inputs) => {
    clearTimeout(resting)
    running++
    try {
      session ??= open()
      const current = await session
      const outputs = await current.run(
        Object.fromEntries(
          Object.entries(inputs).map(([name, { data, shape }]) => [name, new Tensor('float32', data, shape)]),
        ),
      )
      return current.outputNames.map((name) => outputs[name]!.data as Float32Array)
    } finally {
      running--
      if (keepsMemory && !running)
        resting = setTimeout(() => {
          const idle = session
          session = null
          void idle?.then((one) => one.release())
        }, restMs).unref()
    }
  }
}
