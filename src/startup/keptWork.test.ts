/*
 * Checks the two notices about kept projects: that files will not last, and that files are gone.
 * `restart` renews the environment over the same `platform`, so files and stored marks stay while
 * notices and routes begin empty. What still shows after a restart was therefore decided by stored
 * state.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { watchKeptWork } from '@/startup/keptWork'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const restart = () => {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  milestones().pageHome.complete()
  watchKeptWork()
}
const toasts = () => overlayNotices().notices.value.length
/**
 * The home page from `restart` is not counted, so what is left are the dialogs over it.
 */
const asked = () => navigator().routes.value.length - 1

beforeEach(() => {
  platform = fakePlatform()
  restart()
})

it('says once, with the first project, that a private window keeps nothing for long', async () => {
  const isLasting = vi.spyOn(platform.files, 'isLasting').mockResolvedValue(false)
  // A file outside `projects` must not even lead to the question whether storage lasts.
  await platform.files.write('tmp/picked.png', 'x')
  expect(isLasting).not.toHaveBeenCalled()
  await platform.files.write('projects/1/config.json', '{}')
  await vi.waitFor(() => expect(toasts()).toBe(1))
  restart()
  await platform.files.write('projects/2/config.json', '{}')
  // One call in all and no new toast: the second start knows that it was said.
  expect([isLasting.mock.calls.length, toasts(), asked()]).toEqual([1, 0, 0])
})

it('says that the files of projects are gone, and does so once', async () => {
  await platform.files.write('projects/1/config.json', '{}')
  // A project folder without a `config.json` stands for lost files; project 1 has one and must
  // stay.
  await platform.files.makeFolder('projects/2/proc')
  // Has no `config.json` either, but must not be taken for a lost project.
  await platform.files.makeFolder('projects/gallery')
  restart()
  await vi.waitFor(() => expect(asked()).toBe(1))
  navigator().pop()
  await vi.waitFor(() => expect(platform.files.has('projects/2')).toBe(false))
  expect([platform.files.has('projects/1'), platform.files.has('projects/gallery')]).toEqual([true, true])
})
