import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { TestClient } from '@server/test/client'
import { afterAll, describe, expect, it, vi } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'tavimo-'))
const generator = join(folder, 'generator.mjs')
/** Once this file is there, slow jobs end. */
const enough = join(folder, 'enough')
writeFileSync(
  generator,
  `import { existsSync, writeFileSync } from 'node:fs'
   const soon = () => new Promise((resolve) => setTimeout(resolve, 20))
   export const estimateSeconds = () => 1
   export const generate = async ({ parameters: { prompt }, outputFolder, signal }) => {
     if (prompt === 'refused') throw Object.assign(new Error('No'), { status: 415, errorCode: 'bad_media' })
     if (prompt === 'crash') process.exit(3)
     if (prompt === 'busy') {
       writeFileSync(outputFolder + '/../../busy.pid', String(process.pid))
       for (const end = Date.now() + 60_000; Date.now() < end; );
     }
     while (prompt === 'endless' || (prompt === 'slow' && !existsSync(${JSON.stringify(enough)}))) await soon()
     writeFileSync(outputFolder + '/x.png', prompt)
     return { file: outputFolder + '/x.png' }
   }`,
)
const running = new Set<ChildProcess>()
afterAll(() => {
  for (const one of running) one.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

/** The server as it is started for real, with its worker threads. */
async function start(changes: Record<string, string> = {}) {
  const environment = {
    ...process.env,
    TAVIMO_PORT: '0',
    TAVIMO_DATA: join(folder, 'data'),
    TAVIMO_GENERATOR: generator,
    ...changes,
  }
  const server = spawn(process.execPath, ['tools/run.mjs', 'server/main.ts'], {
    env: environment,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  running.add(server)
  let output = ''
  server.stderr.on('data', (text) => (output += text))
  const ended = once(server, 'exit').then(([code]) => ({ code, output }))
  const origin = new Promise<string>((resolve) => {
    server.stdout.on('data', (text) => resolve(/http\S+/.exec(String(text))![0]))
  })
  return {
    origin: await Promise.race([origin, ended.then(() => '')]),
    ended,
    async kill(signal: NodeJS.Signals) {
      server.kill(signal)
      running.delete(server)
      return ended
    },
  }
}

describe('the server process', () => {
  it('loses no accepted job when it is killed, and stops taking one that kills it', async () => {
    let server = await start()
    const ana = await new TestClient(server.origin).signIn()
    const again = async () => {
      await server.kill('SIGKILL')
      server = await start()
      return Object.assign(new TestClient(server.origin), { uid: ana.uid, idToken: ana.idToken })
    }
    const isRunning = (client: TestClient, id: string) =>
      expect.poll(async () => (await client.document(`jobs/${id}`)).status).toBe(103)

    const slow = await ana.submit({ prompt: 'slow' })
    await isRunning(ana, slow)
    let client = await again()
    writeFileSync(enough, '')
    expect(await client.result(await client.ended(slow))).toBe('slow')

    const refused = await client.ended(await client.submit({ prompt: 'refused' }))
    const crashed = await client.ended(await client.submit({ prompt: 'crash' }))
    const next = await client.ended(await client.submit({ prompt: 'next' }))
    expect([refused.error_code, crashed.error_code, await client.result(next)]).toEqual([
      'bad_media',
      'internal',
      'next',
    ])

    const endless = await client.submit({ prompt: 'endless' })
    for (let times = 0; times < 2; times++) {
      await isRunning(client, endless)
      client = await again()
    }
    expect(await client.ended(endless)).toMatchObject({ status: 500, error_code: 'interrupted' })
    expect((await server.kill('SIGTERM')).code).toBe(0)
  })

  it('leaves no generator behind that computes for nobody', async () => {
    const server = await start()
    const ana = await new TestClient(server.origin).signIn()
    await ana.submit({ prompt: 'busy' })
    // The file is there a moment before the number is in it.
    const pid = await vi.waitFor(() => Number(/\d+/.exec(readFileSync(join(folder, 'data/busy.pid'), 'utf8'))![0]))
    await server.kill('SIGKILL')
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
  })

  it('says what to do when it cannot start', async () => {
    expect(await (await start({ TAVIMO_HOST: '0.0.0.0' })).ended).toMatchObject({
      code: 1,
      output: expect.stringContaining('TAVIMO_CERT'),
    })
    const server = await start()
    const { port } = new URL(server.origin)
    const second = await start({ TAVIMO_PORT: port, TAVIMO_DATA: join(folder, 'other') })
    expect(await second.ended).toMatchObject({ code: 1, output: expect.stringContaining(`Port ${port} is taken`) })
    await server.kill('SIGTERM')
  })

  it('has its data folder to itself', async () => {
    rmSync(enough, { force: true })
    const server = await start()
    const ana = await new TestClient(server.origin).signIn()
    const id = await ana.submit({ prompt: 'slow' })
    await expect.poll(async () => (await ana.document(`jobs/${id}`)).status).toBe(103)
    expect(await (await start()).ended).toMatchObject({
      code: 1,
      output: expect.stringContaining(`Another Tavimo uses the folder ${join(folder, 'data')}`),
    })
    writeFileSync(enough, '')
    expect(await ana.result(await ana.ended(id))).toBe('slow')
    await server.kill('SIGTERM')
  })

  it('tells of a damaged database instead of writing around the damage', async () => {
    const data = { TAVIMO_DATA: join(folder, 'damaged') }
    await (await start(data)).kill('SIGTERM')
    const file = join(folder, 'damaged/tavimo.db')
    writeFileSync(file, readFileSync(file).fill(0xff, 8192, 16_384))
    expect(await (await start(data)).ended).toMatchObject({
      code: 1,
      output: expect.stringMatching(/The database \S+tavimo\.db is damaged .*: move it and its "-wal" file away/),
    })
  })
})
