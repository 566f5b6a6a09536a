// The README lists the rooms of `src/` from the ground up: each imports only from those before it, and none from the
// backend, but for the fake platform that tests use. Fails with the imports that break this.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const [, table] = readFileSync('README.md', 'utf8').split('| room | holds |')
const order = [...table.split('\n\n')[0].matchAll(/`(\w+)`/g)].map(([, room]) => room)
const root = resolve('src')

const wrong = []
for (const name of readdirSync(root, { recursive: true })) {
  if (!/\.tsx?$/.test(name) || name.includes('.test.')) continue
  const own = name.split('/')[0]
  if (!order.includes(own)) wrong.push(`src/${own} has no place in the README's list of rooms`)
  for (const [, target] of readFileSync(join(root, name), 'utf8').matchAll(
    /(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g,
  )) {
    if (!/^(\.|@\/|@server\/)/.test(target)) continue
    const path = target.startsWith('.')
      ? relative(root, resolve(root, dirname(name), target))
      : target.replace(/^@\//, '').replace(/^@server\//, '../server/')
    const goesUp = order.indexOf(path.split('/')[0]) > order.indexOf(own)
    if (goesUp || (path.startsWith('../server/') && !name.startsWith('platform/fake/')))
      wrong.push(`src/${name} imports ${target}`)
  }
}
if (wrong.length) {
  console.error(
    `These imports go up the list of rooms, or to the backend; let the higher room register itself instead:\n${wrong.join('\n')}`,
  )
  process.exit(1)
}
