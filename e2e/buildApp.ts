import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    appFolder: string
  }
}

/** Builds the app once for all roads. */
export default async function buildApp(project: TestProject): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-e2e-'))
  const appFolder = join(folder, 'app')
  await build({ logLevel: 'error', mode: 'production', build: { outDir: appFolder, emptyOutDir: true } })
  project.provide('appFolder', appFolder)
  return () => rmSync(folder, { recursive: true, force: true })
}
