import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    appFolder: string
  }
}

/** Where it stands how the build went, once it has ended: nothing, or what went wrong. */
export const outcomeOf = (appFolder: string) => `${appFolder}.outcome`

/** Begins to build the app, once for all roads. Other tests run meanwhile. */
export default function buildApp(project: TestProject): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-e2e-'))
  const appFolder = join(folder, 'app')
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel=error', '--emptyOutDir', `--outDir=${appFolder}`]
  const build = execFile(process.execPath, vite, (error, _, problems) => {
    const draft = join(folder, 'outcome')
    writeFileSync(draft, error ? `${error.message}\n${problems}` : '')
    renameSync(draft, outcomeOf(appFolder))
  })
  const ended = once(build, 'close')
  project.provide('appFolder', appFolder)
  return async () => {
    build.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
}
