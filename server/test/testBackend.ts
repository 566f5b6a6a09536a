import { mkdtempSync } from 'node:fs'
import { copyFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay, setImmediate as turn } from 'node:timers/promises'
import { type Backend, openBackend } from '@server/backend'
import type { GenerationRequest } from '@server/jobs/generator'
import type { Generator } from '@server/services'
import { readSettings, type Settings } from '@server/settings'
import { expect, vi } from 'vitest'

/** The result of a test's job: its first input, else its prompt. */
export const copyingGenerator: Generator = {
  estimateSeconds: () => 2,
  async generate({ inputs, parameters, outputFolder, extension }) {
    const file = join(outputFolder, `result.${extension}`)
    const [input] = Object.values(inputs)
    await (input ? copyFile(input, file) : writeFile(file, String(parameters.prompt)))
    return { file }
  },
}

/** Its jobs run until the test ends them, the first one first. */
export function heldGenerator() {
  const running: ((error?: Error) => void)[] = []
  return {
    ...copyingGenerator,
    async generate(request: GenerationRequest) {
      await new Promise<void>((resolve, reject) => {
        running.push((error) => (error ? reject(error) : resolve()))
      })
      return copyingGenerator.generate(request)
    },
    async endJob(error?: Error) {
      await vi.waitFor(() => expect(running).not.toEqual([]))
      running.shift()!(error)
    },
  }
}

export type TestBackend = Backend & {
  settings: Settings
  /** Stops it as it is and starts another one on the same data. */
  restart(changes?: Partial<Settings>, generator?: Generator): Promise<void>
}

/** A real backend on a free port, with data of its own that go with it. */
export async function openTestBackend(
  changes: Partial<Settings> = {},
  generator: Generator = copyingGenerator,
): Promise<TestBackend> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'tavimo-'))
  const settings = { ...readSettings({}), port: 0, dataFolder, startCredits: 0, testers: ['*'], ...changes }
  let backend = await openBackend(settings, generator)
  return {
    settings,
    get origin() {
      return backend.origin
    },
    async restart(more = {}, other = generator) {
      await backend.close()
      backend = await openBackend({ ...settings, port: Number(new URL(backend.origin).port), ...more }, other)
      // Until `fetch` has noticed which of its connections are gone: a timer alone may be due before it could.
      await delay(20)
      await turn()
    },
    async close() {
      await backend.close()
      await rm(dataFolder, { recursive: true, force: true })
    },
  }
}
