/*
 * Runs the pool against a small script in real child processes, while this process's timeouts are
 * faked. Two marker files keep both sides in step: the script writes one when it is asked, and
 * waits for the other before it reports progress.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { GeneratorPool } from '@server/jobs/generatorPool'
import { endOfTooLarge } from '@server/jobs/workerMessages'
import { expect, it, vi } from 'vitest'

it('lets a process load for as long as a busy machine takes, and then gives each look a moment', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-pool-'))
  const [entry, asked, loaded] = ['generator.mjs', 'asked', 'loaded'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ]
  // The file name picks the ending: killed by the signal for too much memory, a result of 7, or no
  // answer at all.
  writeFileSync(
    entry,
    `import { existsSync, writeFileSync } from 'node:fs'
     process.on('message', async ({ file }) => {
       writeFileSync(${JSON.stringify(asked)}, '')
       while (!existsSync(${JSON.stringify(loaded)})) await new Promise((resolve) => setTimeout(resolve, 20))
       process.send({ kind: 'progress', share: 0 })
       if (file === 'huge.mp4') process.kill(process.pid, ${JSON.stringify(endOfTooLarge)})
       if (file === 'short.mp4') process.send({ kind: 'result', result: 7 })
     })`,
  )
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const pool = new GeneratorPool(pathToFileURL(entry), { generator: null, workers: 1 })
  const seconds = pool.secondsOf('short.mp4')
  await vi.waitFor(() => expect(existsSync(asked)).toBe(true))
  // Ten minutes pass without progress. The limit of a look starts with the first progress message,
  // so nothing is stopped yet.
  vi.advanceTimersByTime(600_000)
  writeFileSync(loaded, '')
  expect(await seconds).toBe(7)

  await expect(pool.secondsOf('huge.mp4')).rejects.toMatchObject({ errorCode: 'bad_media' })
  const endless = expect(pool.secondsOf('endless.mp4')).rejects.toThrow('stopped in the middle')
  // The one pending timer is that limit; moving the clock before it exists would leave the look
  // running.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1))
  vi.advanceTimersByTime(10_000)
  await endless
  vi.useRealTimers()
  await pool.close()
  rmSync(folder, { recursive: true })
})
