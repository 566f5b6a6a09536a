/*
 * Each test runs real backends one after another on the same temporary folder, changes files there
 * while none is running, and checks what the next start makes of it. The helpers read the current
 * folder when they are called, so they follow the one that was made for the running test.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { utimes } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openBackend } from '@server/backend'
import { readSettings } from '@server/settings'
import { TestClient } from '@server/test/client'
import { copyingGenerator } from '@server/test/testBackend'
import { afterEach, beforeEach, expect, it } from 'vitest'

let dataFolder: string
beforeEach(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'tavimo-'))
})
afterEach(() => rmSync(dataFolder, { recursive: true }))

/**
 * Port 0 lets the system pick a free port, so the origin has to be read from each backend anew.
 */
const open = () => openBackend({ ...readSettings({}), port: 0, dataFolder }, copyingGenerator)
const blobs = () =>
  readdirSync(join(dataFolder, 'blobs'), { recursive: true, withFileTypes: true })
    .filter((one) => one.isFile())
    .map((one) => join(one.parentPath, one.name))
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000)

it('keeps everybody’s files when it is started without its database, and still clears up after itself', async () => {
  let backend = await open()
  const ana = await new TestClient(backend.origin).signIn()
  await ana.upload('remote/image.png', 'mine')
  await backend.close()
  const [file] = blobs()
  await utimes(file!, hoursAgo(5), hoursAgo(5))
  // The prefix also catches the files that SQLite keeps beside its database, such as the "-wal"
  // one.
  for (const name of readdirSync(dataFolder)) if (name.startsWith('tavimo.db')) rmSync(join(dataFolder, name))

  backend = await open()
  // This sign-in gives the new database an account, which the third start below then finds.
  await new TestClient(backend.origin).signIn()
  await backend.close()
  // A later start, when the new database has accounts.
  const now = Date.now
  // Three hours ahead, Ana's file counts as eight hours old and the leftover as almost three, so
  // age alone cannot be what spares hers.
  Date.now = () => now() + 3 * 3_600_000
  const leftover = `${file!.slice(0, -4)}left`
  writeFileSync(leftover, 'nobody’s')
  // The clock of files can lag behind by some milliseconds.
  await utimes(leftover, new Date(now() + 1000), new Date(now() + 1000))
  await (await open()).close()
  Date.now = now
  expect([existsSync(file!), existsSync(leftover)]).toEqual([true, false])
})

it('starts with a signing key that a power cut left empty, and people stay signed in', async () => {
  let backend = await open()
  const ana = await new TestClient(backend.origin).signIn()
  await backend.close()
  truncateSync(join(dataFolder, 'signing.key'))
  backend = await open()
  const { body } = await new TestClient(backend.origin).post('/v1/auth/refresh', { refreshToken: ana.refreshToken })
  expect(body.user.uid).toBe(ana.uid)
  await backend.close()
})
