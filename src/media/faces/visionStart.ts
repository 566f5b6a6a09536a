import { engine, platform, service } from '@/app/environment'
import { TimeoutRunner } from '@/app/logging/runner'

const nativeLogPath = 'debug/native_log.txt'
const nativeLogLimit = 5_242_880

const start = service(() => ({ runner: new TimeoutRunner('lumeno_init_background'), begun: false }))

/** Starts the vision engine, once. The app does so behind its first page; whoever comes earlier starts it himself. */
export async function startVision(): Promise<void> {
  const { runner } = start()
  if (!start().begun) {
    start().begun = true
    await runner.run(activateNativeVision)
  }
  await runner.finished
}

async function activateNativeVision(): Promise<void> {
  await startNativeLog()
  const { vision } = engine()
  await vision.set('0 true true true false')
  await vision.set('1 /')
  await vision.set('2')
}

/** An engine log that has grown too long begins anew. */
async function startNativeLog(): Promise<void> {
  const { files } = platform()
  const size = files.entry(nativeLogPath)?.size ?? 0
  // A log that cannot be removed is no reason to do without the engine.
  if (size > nativeLogLimit) await files.remove(nativeLogPath).catch(() => {})
  await engine().vision.construct(nativeLogPath)
}
