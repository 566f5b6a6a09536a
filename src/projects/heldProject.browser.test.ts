/*
 * Checks that a project has one holder at a time, through reopening, renaming, failure and
 * deletion. The platform is a fake one, while names are claimed through the same function that
 * HeldProject uses.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { claim } from '@/platform/oneTabAtATime'
import { HeldProject } from '@/projects/heldProject'
import { createProject, openProjects, projectMoves } from '@/projects/projectFolder'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

const newProject = () => createProject({ feature: 'edit' })

test('whoever goes back and at once into the project again waits for their own closing', async () => {
  const folder = await newProject()
  const first = await HeldProject.take(folder, 'edit')
  const events: string[] = []
  first.lost.listen(async (why) => {
    events.push(`first ${why}`)
    // The pause gives the closing a length: if take did not wait for letGo, 'second' would come
    // before 'stored'.
    await new Promise((resolve) => setTimeout(resolve, 50))
    events.push('stored')
    await first.letGo()
  })
  const second = await HeldProject.take(folder, 'edit')
  events.push('second')
  expect(events).toEqual(['first reopened', 'stored', 'second'])
  expect(openProjects().get('edit')).toBe(folder)
  await second.letGo()
  expect(openProjects().get('edit')).toBeUndefined()
})

test('another window is refused until the project is let go, also one that could not be opened, under each name', async () => {
  const folder = await newProject()
  // The opener throws, so open has to let go by itself; otherwise the next take would wait forever
  // for this holder.
  const failing = HeldProject.open(folder, 'edit', async () => {
    throw new Error('damaged')
  })
  await expect(failing).rejects.toThrow('damaged')

  const held = await HeldProject.take(folder, 'edit')
  projectMoves().notify({ from: folder, to: 'projects/Lake/' })
  // A rename adds a lock and keeps the old one, so both names stay refused until letGo.
  await expect.poll(() => claim('project projects/Lake/')).toBeNull()
  expect(await claim(`project ${folder}`)).toBeNull()
  await held.letGo()

  // Claimed past HeldProject, as another window would: take finds no holder here to wait for and
  // fails.
  const other = (await claim(`project ${folder}`))!
  await expect(HeldProject.take(folder, 'edit')).rejects.toMatchObject({ code: 'busy' })
  await other()
  await (await HeldProject.take(folder, 'edit')).letGo()
})

test('nothing is left of a deleted project, also not what was written a moment too late', async () => {
  const folder = await newProject()
  const held = await HeldProject.take(folder, 'edit')
  await platform().files.remove(folder)
  // Written after the removal, so it is left to letGo to clear the folder again.
  await platform().files.write(`${folder}proc/late.json`, '{}')
  await expect.poll(() => held.lost.value).toBe('deleted')
  await held.letGo()
  expect(platform().files.list(folder, true)).toEqual([])
})
