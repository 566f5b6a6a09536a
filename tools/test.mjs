// `npm test`: types, lint, tests in Node, tests in Chromium. Installs what is missing.
import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { installPackages, needChromium } from './setup.mjs'

installPackages()
process.env.CHROMIUM = needChromium()

const bin = (name) => `node_modules/.bin/${name}`
const report = `node_modules/.cache/tests-${process.pid}.json`

const steps = [
  ['types', bin('tsc'), ['--noEmit']],
  ['lint', bin('biome'), ['ci', '--reporter=summary', '.']],
  ['layers', process.execPath, ['tools/layers.mjs']],
  [
    'tests',
    bin('vitest'),
    ['run', '--silent=passed-only', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
  ],
]

const failed = []
for (const [name, command, args] of steps) {
  const code = await new Promise((resolve) =>
    spawn(command, args, { stdio: 'inherit' }).on('close', resolve).on('error', resolve),
  )
  if (code !== 0) failed.push(name)
}
try {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  console.log(`${numPassedTests} passed, ${numFailedTests} failed`)
  rmSync(report)
} catch {
  console.error('The tests left no report.')
}
if (failed.length) {
  console.error(`Failed: ${failed.join(', ')}`)
  process.exit(1)
}
