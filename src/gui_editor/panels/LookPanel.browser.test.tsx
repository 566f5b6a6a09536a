/*
 * Runs `LookPanel` in a real browser against a fake platform, engine and session. The looks come
 * from a config written to the fake files, and their loading is replaced by `load`, so a test
 * decides which look is missing or late. What the panel does is read from the calls to `preview`
 * and `samples`.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import { type LoadedLook, LookPanel } from '@/gui_editor/panels/LookPanel'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { SessionContext } from '@/gui_editor/session/useSession'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

const config = 'looks/config.json'

/**
 * Returns a sheet as the panel expects it: squares of 144 side by side, one for each look.
 */
const samples = vi.fn((looks: readonly object[]) => createImageBitmap(new ImageData(144 * looks.length, 144)))

beforeEach(async () => {
  const platform = fakePlatform()
  const openSession = () => ({ setBase: async () => {}, samples, close: async () => {} })
  setEnvironment(new AppEnvironment(platform, { vision: { openSession } } as unknown as Engine))
  // The first name also titles the group, which is why the second test looks for a tab called
  // `Cold group`.
  const section = (...names: string[]) => ({
    metadata: { title: { en: `${names[0]} group` } },
    data: Object.fromEntries(names.map((name) => [`${name}.cube`, { name }])),
  })
  const content = { first: section('Warm', 'Lost'), second: section('Cold') }
  await platform.files.write(config, new TextEncoder().encode(JSON.stringify(content)))
})

/** A session that keeps what it was asked to preview. */
async function openSession() {
  const state = new ValueNotifier<{ tool: { previews: boolean } }>({ tool: { previews: false } })
  // The panel shrinks this picture for its samples: the shorter side goes from 400 to 288, a scale
  // of 0.72, which makes 432 by 288.
  return {
    state,
    shown: { value: { image: await createImageBitmap(new ImageData(600, 400)) } },
    newFilePrefix: () => 'tmp/',
    preview: vi.fn((edit: unknown) => {
      // The panel marks a look as chosen only while `previews` is true, so the fake must set it as
      // edits come and go.
      state.value = { tool: { previews: edit !== null } }
    }),
    drawLive: async () => {},
  }
}

/**
 * Null stands for a file that cannot be read. The other looks carry their path and strength, so
 * that the expectations can tell them apart.
 */
const load = async (path: string): Promise<LoadedLook | null> =>
  path.includes('Lost') ? null : (strength) => ({ table: { path, strength } })

it('tries looks on the photo, says which one is missing, and lets an undo take the look away', async () => {
  const session = await openSession()
  await render(
    <SessionContext value={session as unknown as EditSession}>
      <LookPanel config={config} load={load} />
    </SessionContext>,
  )
  const look = (name: string) => page.getByRole('button', { name })
  await expect.element(look('Lost')).toHaveTextContent('Missing')
  await look('Lost').click()
  // `choose` stops at a look that is null, before it previews.
  expect(session.preview).not.toHaveBeenCalled()

  await look('Warm').click()
  await expect.element(look('Warm')).toHaveAttribute('aria-pressed', 'true')
  // One picture for the whole group, and none for a group that nobody has opened.
  expect(samples).toHaveBeenCalledExactlyOnceWith(
    [{ table: { path: 'looks/Warm.cube', strength: 1 } }],
    expect.any(Number),
  )

  // Plays the undo: the panel still remembers Warm, but no longer counts it as current.
  session.state.value = { tool: { previews: false } }
  await expect.element(look('Warm')).toHaveAttribute('aria-pressed', 'false')
  // The first tap therefore chooses Warm again, and only the second takes it back with null.
  await look('Warm').click()
  await look('Warm').click()
  expect(session.preview.mock.lastCall![0]).toBeNull()
})

it('shows what was chosen last, also when the file of an earlier look comes late', async () => {
  const session = await openSession()
  const late = new Deferred<LoadedLook | null>()
  await render(
    <SessionContext value={session as unknown as EditSession}>
      <LookPanel config={config} load={(path) => (path.includes('Warm') ? late.promise : load(path))} />
    </SessionContext>,
  )
  // This choice now waits for the file, while the next taps go on to another look.
  await page.getByRole('button', { name: 'Warm' }).click()
  await page.getByRole('tab', { name: 'Cold group' }).click()
  await page.getByRole('button', { name: 'Cold', exact: true }).click()
  await vi.waitFor(() => expect(session.preview).toHaveBeenCalledOnce())
  late.complete((strength) => ({ table: { path: 'late', strength } }))
  // All that follows from it happens at once.
  await new Promise((resolve) => setTimeout(resolve))
  // Warm is dropped because the wanted item is Cold by then. The strength is 1, as the slider
  // starts at 100 percent.
  expect(session.preview).toHaveBeenCalledExactlyOnceWith({ table: { path: 'looks/Cold.cube', strength: 1 } })
})
