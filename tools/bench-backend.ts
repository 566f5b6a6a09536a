// Signed-in people who listen to their documents and submit jobs, all at once, against a server of its own process.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { openBackend } from '@server/backend'
import { readSettings } from '@server/settings'
import { TestClient } from '@server/test/client'
import { WebSocket } from 'ws'

const people = 200
const jobsEach = 5
const pictureBytes = 500_000
const largeBytes = 500_000_000
const megabyte = 1_000_000

if (process.argv[2] === 'server') await serve(process.argv[3]!)
else await measure()

/** Jobs that copy their input: what is measured is everything around them. */
async function serve(dataFolder: string): Promise<void> {
  const { origin } = await openBackend(
    { ...readSettings({}), port: 0, dataFolder, workers: 8 },
    {
      estimateSeconds: () => 1,
      async generate({ inputs, outputFolder }) {
        const file = join(outputFolder, 'result.png')
        await copyFile(inputs.image!, file)
        return { file }
      },
    },
  )
  process.on('message', () => process.send!(process.memoryUsage().rss / megabyte))
  process.send!(origin)
}

async function measure(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-bench-'))
  const server = fork(process.argv[1]!, ['server', folder])
  try {
    const [origin] = (await once(server, 'message')) as [string]
    const memory = async () => {
      server.send('memory')
      return Math.round(((await once(server, 'message')) as [number])[0])
    }
    const signIns = await timed(people, () => new TestClient(origin).signIn())
    console.log(`${people} people signed in: ${signIns.perSecond} a second`)

    const jobs = await timed(people, async (index) => runJobs(signIns.results[index]!))
    const waits = jobs.results.flat().sort((one, other) => one - other)
    console.log(
      `${people * jobsEach} jobs of ${pictureBytes / 1000} kB: ${jobs.perSecond * jobsEach} a second, ` +
        `from upload to the result's message ${at(waits, 0.5)} ms in the middle, ${at(waits, 0.95)} ms for 95 %`,
    )

    const before = await memory()
    const started = performance.now()
    await uploadLarge(signIns.results[0]!)
    const seconds = (performance.now() - started) / 1000
    console.log(
      `An upload of ${largeBytes / megabyte} MB: ${Math.round(largeBytes / megabyte / seconds)} MB a second, ` +
        `the server's memory went from ${before} to ${await memory()} MB`,
    )
  } finally {
    server.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function runJobs(person: TestClient): Promise<number[]> {
  const socket = new WebSocket(`${person.origin.replace('http', 'ws')}/v1/db/listen`)
  await once(socket, 'open')
  socket.send(JSON.stringify({ token: person.idToken }))
  const waits: number[] = []
  for (let n = 0; n < jobsEach; n++) {
    const started = performance.now()
    await person.upload('remote/image.png', Buffer.alloc(pictureBytes, n))
    const id = await person.submit({ path_in_image: 'remote/image.png' })
    const done = new Promise<void>((resolve, reject) => {
      socket.on('message', (text) => {
        const { listen, snapshot } = JSON.parse(String(text))
        if (listen !== n || snapshot.data.status < 200) return
        if (snapshot.data.status === 200) resolve()
        else reject(new Error(`A job ended with ${snapshot.data.status} ${snapshot.data.error_code}`))
      })
    })
    socket.send(JSON.stringify({ listen: n, path: `jobs/${id}` }))
    await done
    waits.push(performance.now() - started)
  }
  socket.close()
  return waits
}

async function uploadLarge(person: TestClient): Promise<void> {
  const { body } = await person.post('/v1/call/s3_upload_url', { paths: ['remote/clip.mp4'], expiry_seconds: 600 })
  const chunk = Buffer.alloc(megabyte)
  const chunks = (function* () {
    for (let sent = 0; sent < largeBytes; sent += chunk.length) yield chunk
  })()
  const request = { method: 'PUT', body: Readable.toWeb(Readable.from(chunks)), duplex: 'half' }
  const { status } = await fetch(person.origin + body.urls[0], request as RequestInit)
  if (status !== 200) throw new Error(`The upload was refused with ${status}`)
}

async function timed<T>(times: number, run: (index: number) => Promise<T>) {
  const started = performance.now()
  const results = await Promise.all(Array.from({ length: times }, (_, index) => run(index)))
  return { results, perSecond: Math.round((times / (performance.now() - started)) * 1000) }
}

function at(sorted: number[], share: number): number {
  return Math.round(sorted[Math.floor(sorted.length * share)]!)
}
