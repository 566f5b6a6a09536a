import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

const dayMs = 86_400_000

/**
 * A page that is open during an update goes on loading the code that it was built with. The server finds it beside the
 * app for a day.
 */
export function keepOldCode(): Plugin {
  let appFolder = ''
  return {
    name: 'keep-old-code',
    apply: 'build',
    configResolved: ({ root, build }) => {
      appFolder = resolve(root, build.outDir)
    },
    buildStart: () => setAside(join(appFolder, 'code'), join(`${appFolder}-before`, 'code'), Date.now()),
  }
}

/** Moves the files that a build is about to replace. Those that were moved a day ago go. */
export function setAside(current: string, old: string, nowMs: number): void {
  mkdirSync(old, { recursive: true })
  for (const name of readdirSync(old))
    if (statSync(join(old, name)).mtimeMs < nowMs - dayMs) rmSync(join(old, name), { recursive: true })
  if (!existsSync(current)) return
  for (const name of readdirSync(current)) {
    renameSync(join(current, name), join(old, name))
    utimesSync(join(old, name), nowMs / 1000, nowMs / 1000)
  }
}
