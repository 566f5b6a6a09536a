import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const dayMs = 86_400_000

/**
 * Builds into `folder`, and leaves the code of the versions before it there for a day: a page that is open during an
 * update still loads parts of its own version.
 */
export function buildBesideOldCode(folder, build, now = Date.now()) {
  const [code, aside, list] = [join(folder, 'app/code'), join(folder, 'old-code'), join(folder, 'old-code.json')]
  const replaced = existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : {}
  rmSync(aside, { recursive: true, force: true })
  if (existsSync(code)) renameSync(code, aside)
  else mkdirSync(aside, { recursive: true })
  build()
  const kept = {}
  for (const name of readdirSync(aside)) {
    const since = replaced[name] ?? now
    if (existsSync(join(code, name)) || now - since > dayMs) continue
    renameSync(join(aside, name), join(code, name))
    kept[name] = since
  }
  rmSync(aside, { recursive: true })
  writeFileSync(list, JSON.stringify(kept))
}
