// `npm test`: types, lint, tests in Node, tests in Chromium. Installs what is missing.
import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { installPackages, needChromium } from './setup.mjs'

installPackages()
process.env.CHROMIUM = needChromium()

const bin = (name) => `node_modules/.bin/${name}`
const reportOf = (name) => `node_modules/.cache/${name}-${process.pid}.json`

const testsOf = (name, ...projects) => [
  name,
  bin('vitest'),
  [
    ...['run', '--silent=passed-only', '--reporter=default', '--reporter=json'],
    `--outputFile.json=${reportOf(name)}`,
    ...projects.map((project) => `--project=${project}`),
  ],
]

// One process would not be quick enough to hand out the code for all tests.
const tests = [testsOf('tests in Node', 'e2e', 'node'), testsOf('tests in Chromium', 'browser*')]

const steps = [
  ['types', bin('tsc'), ['--noEmit']],
  ['lint', bin('biome'), ['ci', '--reporter=summary', '.']],
  ['layers', process.execPath, ['tools/layers.mjs']],
  ...tests,
]

/** Answers whether it went well. What a check says comes in one piece, since the tests report at the same time. */
function passes(check) {
  const [, command, args] = check
  const step = spawn(command, args, { stdio: tests.includes(check) ? 'inherit' : 'pipe' })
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
for (const [name] of tests) {
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(reportOf(name), 'utf8'))
    console.log(`${name}: ${numPassedTests} passed, ${numFailedTests} failed`)
    rmSync(reportOf(name))
  } catch {
    console.error(`${name} left no report.`)
  }
}
if (failed.length) {
  console.error(`Failed: ${failed.join(', ')}`)
  process.exit(1)
}
