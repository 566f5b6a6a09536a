// One guest does the worst that is known, against a server of its own process, while somebody else opens the app and has a
// logo made. What they wait for then stands beside what they wait for alone.
import { fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { TestClient } from '@server/test/client'
import { endlessFilm } from '@server/test/endlessFilm'
import { WebSocket } from 'ws'

const attackMs = 8000
const pauseMs = 50

/** What the guest sends again and again for a while, with at most so many requests under way. */
interface Attack {
  prepare?(guest: TestClient): Promise<unknown>
  strike(guest: TestClient, round: number): Promise<unknown>
  atOnce?: number
  /** How many guests do the same; one by default. */
  guests?: number
}

const large = Object.fromEntries(Array.from({ length: 1500 }, (_, index) => [`field${index}`, 'x'.repeat(600)]))
const commit = (guest: TestClient, body: object) => guest.post('/v1/db/commit', body)
const profile = (guest: TestClient) => `users/${guest.uid}`
const write = (guest: TestClient, data: object) => ({ kind: 'merge', path: profile(guest), data })
const fillProfile = (guest: TestClient) => commit(guest, { writes: [write(guest, large)] })
const copyFolder = (guest: TestClient, from_path: string, to_path: string) =>
  guest.post('/v1/call/s3_copy_directory', { from_path, to_path })

const attacks: Record<string, Attack> = {
  '500 reads of one large document': {
    prepare: fillProfile,
    strike: (guest) => commit(guest, { reads: Array(500).fill({ path: profile(guest), version: 1 }), writes: [] }),
  },
  '500 merges into it': {
    prepare: fillProfile,
    strike: (guest, round) => commit(guest, { writes: Array(500).fill(write(guest, { bio: String(round) })) }),
  },
  'as much as a commit may change': {
    prepare: fillProfile,
    strike: (guest, round) => commit(guest, { writes: Array(3).fill(write(guest, { bio: String(round) })) }),
  },
  'a hundred new message tokens': {
    strike: (guest, round) =>
      commit(guest, {
        writes: Array.from({ length: 100 }, (_, index) => write(guest, { fcm_token: `${round} ${index}` })),
      }),
  },
  'a large document followed on new sockets': {
    prepare: fillProfile,
    async strike(guest, round) {
      const socket = new WebSocket(`${guest.origin.replace('http', 'ws')}/v1/db/listen`)
      await once(socket, 'open')
      socket.send(JSON.stringify({ token: guest.idToken }))
      socket.send(JSON.stringify({ listen: round, path: profile(guest) }))
      await Promise.race([once(socket, 'message'), once(socket, 'close')])
      socket.terminate()
    },
  },
  'deep nesting without an account': {
    strike: (guest) => new TestClient(guest.origin).send('POST', '/v1/auth/anonymous', '['.repeat(2_000_000)),
    atOnce: 10,
  },
  'a folder with all files that one may have': {
    async prepare(guest) {
      await guest.upload('remote/a/0', 'x')
      const pairs = Array.from({ length: 999 }, (_, index) => ({
        from_path: 'remote/a/0',
        to_path: `remote/a/${index + 1}`,
      }))
      await guest.post('/v1/call/s3_copy', { path_pairs: pairs })
      for (const name of ['b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j'])
        await copyFolder(guest, 'remote/a', `remote/all/${name}`)
    },
    async strike(guest, round) {
      await copyFolder(guest, 'remote/all', `remote/more${round}`)
      await guest.post('/v1/call/s3_delete_directory', { path: `remote/more${round}` })
    },
    atOnce: 20,
  },
  '2000 silent connections': {
    async prepare({ origin }) {
      const { hostname, port } = new URL(origin)
      for (let index = 0; index < 2000; index++) connect(Number(port), hostname).on('error', () => {})
    },
    strike: () => delay(100),
    atOnce: 1,
  },
  'films, and logos with endless prompts': {
    async prepare(guest) {
      await guest.upload('remote/video.mp4', readFileSync('public/assets/motion/videos/hero_picture.mp4'))
      const film = {
        kind: 'videoEdit',
        route: '/video/erase',
        path_in_video: 'remote/video.mp4',
        path_in_mask: 'remote/mask.png',
      }
      await guest.upload('remote/mask.png', readFileSync('public/assets/icons/appIcon192.png'))
      for (let index = 0; index < 20; index++) await guest.submit(film)
    },
    strike: (guest) => guest.submit({ kind: 'logoGenerate', route: '/image/logo', prompt: 'fox '.repeat(250_000) }),
    atOnce: 2,
  },
  'two guests with films of 4K that say one second and last eleven hours': {
    async prepare(guest) {
      const folder = mkdtempSync(join(tmpdir(), 'tavimo-film-'))
      await endlessFilm(join(folder, 'film'), 3840, 2160, 11 * 3600)
      await guest.upload('remote/video.mkv', readFileSync(join(folder, 'film')))
      rmSync(folder, { recursive: true })
      const conversion = { kind: 'convert', route: '/video/convert', path_in_video: 'remote/video.mkv' }
      for (let index = 0; index < 20; index++) await guest.submit(conversion)
    },
    strike: () => delay(100),
    atOnce: 1,
    guests: 2,
  },
}

const [, , role, ...rest] = process.argv
if (role === 'guest') await attack(rest[0]!, attacks[rest[1]!]!)
else await measure()

async function attack(origin: string, { prepare, strike, atOnce = 50 }: Attack): Promise<void> {
  const guest = await new TestClient(origin).signIn()
  await prepare?.(guest)
  process.send!('ready')
  const end = Date.now() + attackMs
  let round = 0
  await Promise.all(
    Array.from({ length: atOnce }, async () => {
      while (Date.now() < end) await strike(guest, round++).catch(() => {})
    }),
  )
  process.exit()
}

async function measure(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-bench-'))
  const server = spawn(process.execPath, ['tools/run.mjs', 'server/main.ts'], {
    env: { ...process.env, TAVIMO_PORT: '0', TAVIMO_DATA: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  try {
    const [line] = await once(server.stdout, 'data')
    const origin = /http\S+/.exec(String(line))![0]
    const person = await new TestClient(origin).signIn()
    await logo(person) // loads what the first one needs
    let usual = 0
    await report('alone', delay(3000))
    const chosen = Object.keys(attacks).filter((name) => name.includes(role ?? ''))
    for (const name of chosen) {
      const guests = Array.from({ length: attacks[name]!.guests ?? 1 }, () =>
        fork(process.argv[1]!, ['guest', origin, name]),
      )
      const ends = guests.map((guest) => once(guest, 'exit'))
      await Promise.all(guests.map((guest) => once(guest, 'message')))
      await report(name, Promise.all(ends))
    }

    async function report(name: string, end: Promise<unknown>) {
      const [pages, logos] = await Promise.all([
        timesUntil(end, () => open(origin)),
        timesUntil(end, () => logo(person)),
      ])
      usual ||= middleOf(logos)
      const times = (middleOf(logos) / usual).toFixed(1)
      console.log(`${name}: the page opens in ${told(pages)}; a logo comes in ${told(logos)}, ${times} times as long`)
    }
  } finally {
    server.kill()
    await once(server, 'exit')
    rmSync(folder, { recursive: true, force: true })
  }
}

/** How long something takes, again and again. */
async function timesUntil(end: Promise<unknown>, run: () => Promise<void>): Promise<number[]> {
  const took: number[] = []
  let isOver = false
  void end.then(() => {
    isOver = true
  })
  while (!isOver) {
    const started = performance.now()
    await run()
    took.push(performance.now() - started)
    await delay(pauseMs)
  }
  return took.sort((one, other) => one - other)
}

/** The page with all the code that it begins with. */
async function open(origin: string): Promise<void> {
  const page = await (await fetch(origin)).text()
  const code = [...page.matchAll(/(?:src|href)="(\/code\/[^"]+)"/g)].map(([, path]) => fetch(origin + path))
  for (const reply of await Promise.all(code)) if ((await reply.text()) && !reply.ok) throw new Error(`${reply.status}`)
}

async function logo(person: TestClient): Promise<void> {
  const order = { kind: 'logoGenerate', route: '/image/logo', prompt: 'a fox', company_name: 'Fox' }
  const { status } = await person.ended(await person.submit(order))
  if (status !== 200) throw new Error(`The logo ended with ${status}`)
}

function middleOf(sorted: number[]): number {
  return sorted[Math.floor(sorted.length / 2)]!
}

function told(sorted: number[]): string {
  const at = (share: number) => Math.round(sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))]!)
  return `${at(0.5)} ms (95 %: ${at(0.95)}, all: ${at(1)})`
}
