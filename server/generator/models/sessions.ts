import { join } from 'node:path'
import { keptSessions, type Sessions } from '@/engine/vision/trained/session'

/** Several generator processes run side by side, each with its own sessions. */
const threads = 2

const opened = new Map<string, Sessions>()

/** The models in the folder of bundled content. They stay loaded in this process. */
export function sessionsIn(contentFolder: string): Sessions {
  let sessions = opened.get(contentFolder)
  if (!sessions) {
    sessions = keptSessions(async (file) => {
      const { InferenceSession, Tensor } = await import('onnxruntime-node')
      const session = await InferenceSession.create(join(contentFolder, 'assets/models', file), {
        intraOpNumThreads: threads,
        // Both keep memory for the next run, gigabytes of it.
        enableCpuMemArena: false,
        enableMemPattern: false,
      })
      return async (inputs) => {
        const outputs = await session.run(
          Object.fromEntries(
            Object.entries(inputs).map(([name, { data, shape }]) => [name, new Tensor('float32', data, shape)]),
          ),
        )
        return session.outputNames.map((name) => outputs[name]!.data as Float32Array)
      }
    })
    opened.set(contentFolder, sessions)
  }
  return sessions
}
