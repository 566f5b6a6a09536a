// `npm run dev`: the backend, and the app with live reload in front of it.
import { spawn } from 'node:child_process'
import { installPackages } from './setup.mjs'

installPackages()
const { bundleServer } = await import('./bundle.mjs')
const { main } = await bundleServer('dist/server')
const backend = spawn(process.execPath, ['--enable-source-maps', main], { stdio: 'inherit' })
const app = spawn('node_modules/.bin/vite', [], { stdio: 'inherit' })
const stop = () => {
  backend.kill()
  app.kill()
}
backend.on('exit', stop)
app.on('exit', stop)
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
