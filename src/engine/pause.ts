/** Long work stops this often to let messages in. */
const pauseMs = 30

const channel = new MessageChannel()
const waiting: (() => void)[] = []
channel.port1.onmessage = () => waiting.shift()?.()
let pausedAt = 0

/** Lets in what has arrived meanwhile; unlike a timer, without a delay. */
export async function pause(): Promise<void> {
  if (performance.now() - pausedAt <= pauseMs) return
  await new Promise<void>((resolve) => {
    waiting.push(resolve)
    channel.port2.postMessage(null)
  })
  pausedAt = performance.now()
}
