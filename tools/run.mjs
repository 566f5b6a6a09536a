// Runs a TypeScript file of this project in Node: `node tools/run.mjs tools/some.ts [argument ...]`.
import { rmSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { bundle } from './bundle.mjs'

const [entry, ...rest] = process.argv.slice(2)
const output = resolve('node_modules/.cache', `${basename(entry, '.ts')}-${process.pid}`)
process.on('exit', () => rmSync(output, { recursive: true, force: true }))
const { main } = await bundle({ main: resolve(entry) }, output)
process.argv = [process.argv[0], main, ...rest]
await import(pathToFileURL(main).href)
