/*
 * Runs the editor's model and `generateTryOn` against a fake platform, from asking for a look to
 * reopening the project. Each test gets a new platform and a project with a source photo. Looks
 * are asked for through `wear`, which also finishes the job on the fake server, or through
 * `generateTryOn` directly where the job has to stay open, fail or carry taps.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { generateTryOn, paidOn } from '@/funnel_stylmo/editor/generateTryOn'
import { TryOnEditorModel } from '@/funnel_stylmo/editor/TryOnEditorModel'
import { parseStyleCatalogue, selectionsIn } from '@/funnel_stylmo/looks/catalogue'
import { type EntrySelection, type Look, lookPrice, withChange } from '@/funnel_stylmo/looks/look'
import { stylmoTools } from '@/funnel_stylmo/stylmoTools'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { createProject } from '@/projects/projectFolder'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let folder: string

/**
 * Stands for loading the page anew: the environment is replaced, while `platform` stays and with
 * it the stored files and jobs.
 */
const restart = () => {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: stylmoTools })
}

beforeEach(async () => {
  platform = fakePlatform()
  restart()
  await platform.cloud.auth.signInAnonymously()
  folder = await createProject({ feature: 'stylmo' })
  await platform.files.write(`${folder}source.png`, 'photo')
})

const record = {
  credit: 0,
  undertone: '',
  shape: '',
  feature: 'cosmeticLook',
  steps: [{ engine: 'gemini', prompt: '' }],
}
/**
 * Gives six entries, two for each area. The ids `one` and `two` come back in every area, so
 * `entry` has to look for both area and id.
 */
const all = (['makeup', 'retouch', 'nails'] as const).flatMap((category) =>
  selectionsIn(
    category,
    parseStyleCatalogue(`packages/funnel_stylmo/assets/${category}/config.json`, {
      natural: { data: { 'one.webp': record, 'two.webp': record } },
    }),
  ),
)
const entry = (category: string, id: string): EntrySelection =>
  all.find((one) => one.category === category && one.entry.id === id)!
const [evening, day, teeth] = [entry('makeup', 'one'), entry('makeup', 'two'), entry('retouch', 'one')]

const jobs = () => {
  const { documents } = platform.cloud.server
  return documents.paths().filter((path) => path.startsWith('jobs/'))
}
/**
 * Takes the last path as the newest job; `slice(5)` cuts off `jobs/` and leaves the id.
 */
const finishNewest = () => platform.cloud.server.finishJob(jobs().at(-1)!.slice(5), new Blob(['picture']), 'png')
const wear = async (model: TryOnEditorModel, look: Look) => {
  const count = jobs().length
  await generateTryOn(model, look, paidOn(model, all))
  // No new job means that a picture made before was shown again, so there is nothing to finish.
  if (jobs().length === count) return
  finishNewest()
  await vi.waitFor(() => expect(model.picture).not.toBeNull())
}
const names = (model: TryOnEditorModel) => model.operations.map(({ area, itemId }) => `${area} ${itemId}`)

it('makes each look from the photo and what shows, and keeps every picture through undo and a closed page', async () => {
  const model = await TryOnEditorModel.open(folder)
  expect(model.picture).toBe(`${folder}source.png`)
  await wear(model, [evening])
  const first = model.picture
  await wear(model, withChange([evening], teeth))
  // Back from the second try to the first. The next look is then made from there, and the second
  // try still stays in the list.
  model.step(-1)
  expect([model.picture, names(model)]).toEqual([first, ['makeup one']])
  await wear(model, withChange([evening], day))
  expect(names(model)).toEqual(['makeup two'])
  const uploads = platform.cloud.server.documents.paths().filter((path) => path.startsWith('jobs/')).length
  // What was made before shows again, whatever the order of its taps.
  await wear(model, withChange([teeth], evening))
  // The look with both entries was the second try. Asked for in the other order it is found again,
  // so the number of jobs stays the same.
  expect([names(model), jobs().length]).toEqual([['makeup one', 'retouch one'], uploads])

  await model.close()
  restart()
  const again = await TryOnEditorModel.open(folder)
  expect([again.kept.tries.length, names(again)]).toEqual([3, ['makeup one', 'retouch one']])
  // Ends at -1, where the photo shows and nothing is worn.
  while (again.canStep(-1)) again.step(-1)
  expect([again.picture, names(again)]).toEqual([`${folder}source.png`, []])
})

it('brings a picture that came while the page was closed, and forgets one that never will', async () => {
  const model = await TryOnEditorModel.open(folder)
  // Not through `wear`, because the job must still be running when the model is closed.
  await generateTryOn(model, [evening], new Set())
  await model.close()
  finishNewest()
  // The photo lies outside `proc`, so this passes only once the look's own picture is there. Until
  // then each attempt opens the project again.
  await vi.waitFor(async () => expect((await TryOnEditorModel.open(folder)).picture).toContain('/proc/'))

  const open = await TryOnEditorModel.open(folder)
  // Added without a job, so nothing will ever arrive at `9.png` and `settle` drops it. The try
  // with a picture stays.
  await open.add({ operations: [{ itemId: 'two', area: 'makeup', section: 'natural', name: 'two' }], result: '9.png' })
  await open.settle()
  expect([open.kept.tries.length, names(open)]).toEqual([1, ['makeup one']])
})

it('shows the look before, when a new one could not be asked for', async () => {
  const model = await TryOnEditorModel.open(folder)
  await wear(model, [evening])
  // By the time this call fails, the new try is already noted. It has to be taken out again, and
  // `kept.at` put back to where it was.
  vi.spyOn(platform.cloud.documents, 'add').mockRejectedValue(new Error('refused'))
  await expect(generateTryOn(model, [day], new Set())).rejects.toThrow()
  expect([names(model), model.kept.tries.length]).toEqual([['makeup one'], 1])
})

it('asks for nothing twice on the same photo', async () => {
  const priced = (one: EntrySelection): EntrySelection => ({
    ...one,
    entry: { ...one.entry, item: { ...one.entry.item, credit: 10 } },
  })
  const model = await TryOnEditorModel.open(folder)
  await wear(model, [evening])
  const look = [evening, teeth].map(priced)
  // Two entries at 10 each would come to 20, but the makeup was already worn in a finished
  // picture, which leaves the 10 for the teeth. The priced copies keep their file paths, by which
  // paid entries are known.
  expect(lookPrice(look, paidOn(model, all))).toBe(10)
})

it('keeps what was tapped on the nails for the next style and after a restart, as long as they are worn', async () => {
  const model = await TryOnEditorModel.open(folder)
  const [nails, tap] = [entry('nails', 'one'), { x: 0.5, y: 0.25 }]
  await wear(model, [nails])
  const untouched = model.picture
  // The same nails with a tap count as another look, so a new picture is made instead of the first
  // one showing again.
  await generateTryOn(model, [nails], new Set(), [tap])
  finishNewest()
  await vi.waitFor(() => expect(model.picture).not.toBeNull())
  expect(model.picture).not.toBe(untouched)
  // No taps are handed over here; they are taken from the try that shows.
  await wear(model, [nails, evening])
  expect(platform.cloud.server.documents.read(jobs().at(-1)!)?.metadata_in).toMatchObject({ taps: [tap] })
  await model.close()
  restart()
  const again = await TryOnEditorModel.open(folder)
  expect(again.shownTry?.taps).toEqual([tap])
  // Without nails in the look the taps are left out, though the try before it had them.
  await wear(again, [evening])
  expect(again.shownTry?.taps).toBeUndefined()
})
