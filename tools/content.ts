// Makes the pictures, clips and catalogues that the app shows: `node tools/run.mjs tools/content.ts [group] [part of a path]`.
import { fork } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { dirname } from 'node:path'
import { avatars } from './content/groups/avatars'
import { clipLooks } from './content/groups/clipTemplates'
import { create } from './content/groups/create'
import { editorLooks } from './content/groups/editorLooks'
import { filters } from './content/groups/filters'
import { help } from './content/groups/help'
import { home } from './content/groups/home'
import { logos } from './content/groups/logos'
import { lotties } from './content/groups/lotties'
import { makeUp } from './content/groups/makeUp'
import { motion } from './content/groups/motion'
import { pictures } from './content/groups/pictures'
import { tryOn } from './content/groups/tryOn'
import type { Task } from './content/task'

const groups: Record<string, readonly Task[]> = {
  avatars,
  clipLooks,
  create,
  editorLooks,
  filters,
  help,
  home,
  logos,
  lotties,
  makeUp,
  motion,
  pictures,
  tryOn,
}

/**
 * The parent process sets `share`, such as `2/7` for the third of seven processes.
 */
const [group = '', part = '', share] = process.argv.slice(2)
/**
 * `group` has to be a whole name, `part` may stand anywhere in a path. Processes share the tasks
 * out by index, so this order must come out the same in each.
 */
const tasks = Object.entries(groups)
  .filter(([name]) => !group || group === name)
  .flatMap(([, list]) => list)
  .filter(({ path }) => path.includes(part))
if (!tasks.length) throw new Error(`Nothing to make. Groups: ${Object.keys(groups).join(', ')}`)

if (share === undefined) {
  // Drawing is slow and every file stands alone: several processes take them in turn.
  const count = Math.max(1, Math.min(tasks.length, availableParallelism() - 1))
  const ends = Array.from({ length: count }, (_, index) => {
    // The child gets the same two filters and so builds the same list. Its share leads it into the
    // other branch, or it would fork again.
    const child = fork(process.argv[1]!, [group, part, `${index}/${count}`])
    // A child ended by a signal has no code and counts as failed.
    return new Promise<number>((resolve) => child.on('exit', (code) => resolve(code ?? 1)))
  })
  const failed = (await Promise.all(ends)).some((code) => code !== 0)
  process.exitCode = failed ? 1 : 0
} else {
  const [own, count] = share.split('/').map(Number) as [number, number]
  // With three processes, number 1 takes tasks 1, 4, 7 and so on: each task falls to exactly one
  // process.
  for (const { path, make } of tasks.filter((_, index) => index % count === own)) {
    const start = performance.now()
    mkdirSync(dirname(`public/${path}`), { recursive: true })
    try {
      await make(`public/${path}`)
      console.log(`${path} (${((performance.now() - start) / 1000).toFixed(1)} s)`)
    } catch (error) {
      // The loop goes on after a failure, and the exit code tells the parent in the end.
      console.error(`${path} could not be made:`, error)
      process.exitCode = 1
    }
  }
}
