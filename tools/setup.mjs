// What every command needs first. Only Node's own modules: nothing may be installed yet.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Runs a command with its output shown; stops this process when it fails. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options })
  if (error) console.error(`${command} could not be started: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs the packages when they are absent, older than the lock file, or made for another machine. */
export function installPackages() {
  const major = Number(process.versions.node.split('.')[0])
  if (major < 20) {
    console.error(`Tavimo needs Node.js 20 or newer; this is ${process.version}.`)
    process.exit(1)
  }
  if (!isInstalled()) {
    console.log('Installing packages …')
    run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  }
  keepOwnPrograms('node_modules')
}

const list = 'node_modules/.package-lock.json'
const thisMachine = `${process.platform}/${process.arch}`
/** Names the machine that the packages were made for. */
const machineFile = '.machine'

function isInstalled() {
  if (!existsSync(list)) return false
  const named = `node_modules/${machineFile}`
  if (existsSync(named) && readFileSync(named, 'utf8') !== thisMachine) return false
  // A repository that was just cloned has new times: compare what is installed before installing again.
  return statSync(list).mtimeMs >= statSync('package-lock.json').mtimeMs - 1000 || sameVersions()
}

/** Removes what packages bring for other systems, and for graphics cards, which nothing here uses: a quarter of all. */
export function keepOwnPrograms(folder) {
  const remove = (path, isForeign) => {
    if (!existsSync(join(folder, path))) return
    for (const name of readdirSync(join(folder, path)))
      if (isForeign(name)) rmSync(join(folder, path, name), { recursive: true, force: true })
  }
  const [system, processor] = thisMachine.split('/')
  remove('onnxruntime-node/bin/napi-v6', (name) => name !== system)
  remove(`onnxruntime-node/bin/napi-v6/${system}`, (name) => name !== processor)
  remove('onnxruntime-web/dist', (name) => /\.(jsep|jspi|asyncify|all|webgl|webgpu)\./.test(name))
  writeFileSync(join(folder, machineFile), thisMachine)
}

function sameVersions() {
  const installed = JSON.parse(readFileSync(list, 'utf8')).packages
  const wanted = JSON.parse(readFileSync('package-lock.json', 'utf8')).packages
  return Object.entries(wanted).every(
    ([path, one]) => !path || one.optional || installed[path]?.version === one.version,
  )
}

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of names) if (folder && existsSync(join(folder, name))) return join(folder, name)
  return null
}

/** The browser for the tests. Where apt is there, it is installed. */
export function needChromium() {
  const found = findChromium()
  if (found) return found
  const root = process.getuid?.() === 0
  if (root && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium for the browser tests …')
    const quiet = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    run('apt-get', ['update', '-qq'], quiet)
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], quiet)
    const installed = findChromium()
    if (installed) return installed
  }
  console.error('The browser tests need Chromium: install the package "chromium", or name the program in CHROMIUM.')
  process.exit(1)
}
