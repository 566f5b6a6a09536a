/*
 * Drives the face swap page in a browser, with a fake server and a vision session of fixed
 * answers. The first test goes through two rounds and checks that the second one sends the first
 * result, with face centres scaled to its size. The second test holds two face searches open and
 * ends them in a chosen order, to see that an older project does not replace the photo picked
 * meanwhile. The helpers at the top read the shared platform, so they serve the first test's jobs
 * only, while picture and session serve both.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import { FaceSwap } from '@/features/portrait/pages/FaceSwap'
import type { ShownResult } from '@/generate/usePortraitRun'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

const platform = fakePlatform()
const { server, auth } = platform.cloud

/** Two faces in the target; every photo of a face holds exactly one. */
const session = {
  setBase: async () => ({ width: 100, height: 50 }),
  // Pixel boxes in a picture of 100 by 50, with their centres at 20,20 and 70,20.
  faces: async () => [10, 60].map((x) => ({ box: { x, y: 10, width: 20, height: 20 } })),
  cropFaces: async (photo: string, prefix: string) => {
    await platform.files.copy(photo, `${prefix}0.png`)
    return [{ path: `${prefix}0.png`, bounds: { x: 0, y: 0, width: 10, height: 10 } }]
  },
  close: async () => {},
}

async function picture(width: number, height: number, color: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas.convertToBlob()
}

/**
 * Cuts the five characters of 'jobs/' from each path to get the id. The test takes jobs by
 * position, so the first one started has to be listed first.
 */
const jobs = () =>
  server.documents
    .paths()
    .filter((path) => path.startsWith('jobs/'))
    .map((path) => ({
      id: path.slice(5),
      request: server.documents.read(path)!.metadata_in as Record<string, unknown>,
    }))

it('gives one person after the other a new face, each time in the newest result', async () => {
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => session } } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'faceSwap', route: '/image/faceswap_single' }] })
  await auth.signInAnonymously()
  // The same size as setBase answers; the centres expected below rest on it.
  await platform.files.write('picked/group.png', await picture(100, 50, 'teal'))
  for (const name of ['ann', 'bob']) await platform.files.write(`picked/${name}.png`, await picture(10, 10, 'tan'))
  const shown: ShownResult = new ValueNotifier<string | null>(null)
  await render(
    <div style={{ display: 'flex', height: 800 }}>
      <FaceSwap shown={shown} />
    </div>,
  )
  const generate = page.getByRole('button', { name: 'Generate' })
  const pick = async (name: string, file: string) => {
    platform.picker.answers.push([`picked/${file}.png`])
    await page.getByRole('button', { name }).click()
  }
  const finish = async (index: number, color: string) => {
    // The tap on Generate only sets the work going, so the job has to turn up before it can be
    // finished. Index 1 waits for two jobs.
    await vi.waitFor(() => expect(jobs()).toHaveLength(index + 1))
    // The result comes in twice the size of the photo.
    server.finishJob(jobs()[index]!.id, await picture(200, 100, color), 'png')
    // The next round starts from the result on view, so the page must have moved to the new one
    // first.
    await vi.waitFor(() => expect(shown.value).toBe(jobs()[index]!.request.output_path))
  }

  await pick('Upload the photo', 'group')
  await page.getByRole('button', { name: 'Face 1' }).click()
  // A person is chosen, but there is no face to put on them yet.
  await expect.element(generate).toBeDisabled()
  await pick('Your Photo', 'ann')
  await generate.click()
  await finish(0, 'red')
  expect(jobs()[0]!.request).toMatchObject({ face_center_points: '20,20', path_in_target: 'remote/target.png' })

  // The same face again would change nothing.
  await expect.element(generate).toBeDisabled()
  // The markers go once the face on hand has made the newest result, and come back with the next
  // face.
  await expect.element(page.getByRole('button', { name: 'Face 2' })).not.toBeInTheDocument()
  await pick('Your Photo', 'bob')
  await page.getByRole('button', { name: 'Face 2' }).click()
  await generate.click()
  await finish(1, 'blue')
  // The centre 70,20 of the photo becomes 140,40 in the first result, which is 200 by 100.
  // Measuring the source photo instead would give 70,20.
  expect(jobs()[1]!.request).toMatchObject({ face_center_points: '140,40' })
  // The group photo is 100 wide, so a width of 200 shows that the first result was uploaded as the
  // target.
  const sent = await createImageBitmap(server.file(`${auth.user.value!.uid}/remote/target.png`)!)
  expect(sent.width).toBe(200)
})

it('stays with the photo that was just picked when an older result comes while its faces are looked for', async () => {
  const own = fakePlatform()
  // Each search waits for a promise of its own, so the test decides which one ends first.
  const [searching, later] = [new Deferred(), new Deferred()]
  const setBase = vi.fn(async (path: string) => {
    await (path.includes('older') ? later : searching).promise
    return { width: 100, height: 50 }
  })
  setEnvironment(
    new AppEnvironment(own, { vision: { openSession: () => ({ ...session, setBase }) } } as unknown as Engine),
  )
  await own.files.write('picked/group.png', await picture(100, 50, 'teal'))
  // The photo to search and one result; its name is not 0.png, so the page counts it as a result.
  for (const path of ['source.png', 'proc/1.png'])
    await own.files.write(`projects/older/${path}`, await picture(100, 50, 'red'))
  const shown: ShownResult = new ValueNotifier<string | null>(null)
  await render(
    <div style={{ display: 'flex', height: 800 }}>
      <FaceSwap shown={shown} />
    </div>,
  )
  own.picker.answers.push(['picked/group.png'])
  await page.getByRole('button', { name: 'Upload the photo' }).click()
  // The search in the picked photo must be under way before the older result comes, while the page
  // still has no target. With one it would not open the older project at all.
  await vi.waitFor(() => expect(setBase).toHaveBeenCalledOnce())
  shown.value = 'projects/older/proc/1.png'
  await vi.waitFor(() => expect(setBase).toHaveBeenCalledTimes(2))
  searching.complete()
  // The picked photo is the target now and has no results, so the page replaces the older path
  // with null.
  await vi.waitFor(() => expect(shown.value).toBeNull())
  // If open did not look at the latest target after its search, the older project would take over
  // here and its result would show again.
  later.complete()
  // All that follows from it happens at once.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(shown.value).toBeNull()
})
