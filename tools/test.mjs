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

/** Answers whether it went well. What a check says comes in one piece, since the tests report at the same time. */
function passes([name, command, args]) {
  const step = spawn(command, args, { stdio: name === 'tests' ? 'inherit' : 'pipe' })
  const said = []
  for (const stream of [step.stdout, step.stderr]) stream?.on('data', (part) => said.push(part))
  return new Promise((resolve) => {
    step.on('error', ({ message }) => {
      console.error(message)
      resolve(false)
    })
    step.on('close', (code) => {
      process.stdout.write(Buffer.concat(said))
      resolve(code === 0)
    })
  })
}

const passed = await Promise.all(steps.map(passes))
const failed = steps.filter((_, at) => !passed[at]).map(([name]) => name)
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
