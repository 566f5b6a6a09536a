// Imports go up the list of folders, never down. Fails with the imports that break this.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const order = `platform engine l10n app gui_widgets backend accounts media remote_ui engagement messaging settings home
  features gui_editor gui_editor_video gui_collage gui_parallax funnel_vintagecam funnel_stylmo startup`.split(/\s+/)
const services = order.slice(order.indexOf('backend'), order.indexOf('settings') + 1)
const root = resolve('src')

const wrong = []
for (const name of readdirSync(root, { recursive: true })) {
  if (!/\.tsx?$/.test(name) || name.includes('.test.')) continue
  const own = name.split('/')[0]
  for (const [, target] of readFileSync(join(root, name), 'utf8').matchAll(
    /(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g,
  )) {
    const path = target.startsWith('@/') ? target.slice(2) : relative(root, resolve(root, dirname(name), target))
    const other = path.split('/')[0]
    if (!target.startsWith('@/') && !target.startsWith('.')) continue
    if (own === other || !order.includes(own) || !order.includes(other)) continue
    if (services.includes(own) && services.includes(other)) continue
    if (order.indexOf(other) > order.indexOf(own)) wrong.push(`src/${name} imports ${target}`)
  }
}
if (wrong.length) {
  console.error(
    `These imports go down the list of folders; let the lower folder register itself instead:\n${wrong.join('\n')}`,
  )
  process.exit(1)
}
