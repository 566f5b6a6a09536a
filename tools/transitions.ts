import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { type Transition, transitions } from './content/transitions.ts'

interface Entry {
  readonly name: string
  readonly author?: string
  readonly glsl: string
  readonly defaultParams: Readonly<Record<string, boolean | number | readonly number[]>>
}

const require = createRequire(import.meta.url)
const entries = require('gl-transitions') as Entry[]

function entryOf(name: string): Entry {
  const own = new URL(`./content/transitions/${name}.glsl`, import.meta.url)
  if (existsSync(own)) return { name, glsl: readFileSync(own, 'utf8'), defaultParams: {} }
  const entry = entries.find((one) => one.name === name)
  if (!entry) throw new Error(`There is no transition "${name}"`)
  return entry
}

/** A value as the language of shaders writes it. */
function written(type: string, value: boolean | number | readonly number[]): string {
  const parts = [value]
    .flat()
    .map((one) => (typeof one === 'number' && Number.isInteger(one) && !/^i/.test(type) ? `${one}.0` : `${one}`))
  return parts.length > 1 ? `${type}(${parts.join(', ')})` : parts[0]!
}

/** The text with our values in it: a film stores its path, and looks the same for ever. */
function textOf({ name, glsl, defaultParams }: Entry, { values, changes = [], pace, square }: Transition): string {
  const changed = changes.reduce((text, [old, now]) => {
    if (!text.includes(old)) throw new Error(`The transition "${name}" has no "${old}"`)
    return text.replaceAll(old, now)
  }, glsl)
  const fixed = changed.replace(/\buniform\s+(\w+)\s+(\w+)\s*;/g, (_, type: string, uniform: string) => {
    const value = values?.[uniform] ?? defaultParams[uniform]
    if (value === undefined) throw new Error(`The transition "${name}" has no value for "${uniform}"`)
    return `const ${type} ${uniform} = ${written(type, value)};`
  })
  return `${pace ? `#define pace ${pace}\n` : ''}${square ? '#define square\n' : ''}${fixed}`
}

/** Who wrote what others may use freely, and the words under which they let us. */
function licences(): string {
  const used = Object.values(transitions).flatMap(({ text }) => entries.find(({ name }) => name === text) ?? [])
  const authors = used.map(({ name, author }) => `${name} by ${author}`)
  return `${authors.join('\n')}\n\n${readFileSync(require.resolve('gl-transitions/LICENSE'), 'utf8')}`
}

/** Puts the texts of all transitions where the app finds them like other content. */
export function placedTransitions(publicFolder: string): Plugin {
  return {
    name: 'transitions',
    config() {
      const folder = join(publicFolder, 'packages/gui_editor_video/assets/video_transitions/glsl')
      mkdirSync(folder, { recursive: true })
      const texts = new Map(
        Object.entries(transitions).map(([name, one]) => [`${name}.glsl`, textOf(entryOf(one.text ?? name), one)]),
      )
      texts.set('LICENSES.txt', licences())
      for (const old of readdirSync(folder)) if (!texts.has(old)) rmSync(join(folder, old))
      for (const [name, text] of texts) {
        const path = join(folder, name)
        // Whoever watches the folder would reload the page for nothing.
        if (!existsSync(path) || readFileSync(path, 'utf8') !== text) writeFileSync(path, text)
      }
    },
  }
}
