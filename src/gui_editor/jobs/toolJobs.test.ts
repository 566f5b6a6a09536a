/*
 * Runs the tool jobs on a fake platform with a vision session reduced to the three methods they
 * call. The first test follows a picture from export through upload and job to the decoded bitmap;
 * the second blends the working files directly. The platform is new for each test, while `blend`
 * is shared by the whole file.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { postProcessBlend, runColorizeJob, tmpImagePath } from '@/gui_editor/jobs/toolJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const pixel = { width: 1, height: 1, data: new Uint8ClampedArray([9, 9, 9, 255]) }
/**
 * The key is the template name that `runColorizeJob` asks for; its flow id, credit and steps turn
 * up again in the job's metadata.
 */
const flows = { colorize: { flowTemplate: { flowId: 'colour-flow', credit: 3, steps: [{ prompt: 'in colour' }] } } }
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const blend = vi.fn(async () => {})
const vision = {
  exportBase: (path: string) => platform.files.write(path, 'what is being edited'),
  blend,
  output: async () => ({ width: 1 }),
} as unknown as VisionSession

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'colorize', route: '/flow/run' }] })
  await platform.cloud.auth.signInAnonymously()
  // The gift of 10 covers the template's credit of 3.
  platform.cloud.server.documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 10 })
  await platform.files.write('packages/gui_editor/assets/flows/config.json', JSON.stringify(flows))
})

it("sends the editor's picture through a flow and answers the result, of which no file stays", async () => {
  const { server, auth } = platform.cloud
  const created = vi.fn()
  const result = runColorizeJob(vision, created)
  // The result can't be awaited yet: it settles only after `finishJob`, which needs the id handed
  // to `created`.
  await vi.waitFor(() => expect(created).toHaveBeenCalledOnce())
  const [{ id, metadataIn }] = created.mock.calls[0]!
  expect(metadataIn).toMatchObject({ flow_id: 'colour-flow', creditdata: 3, steps: [{ prompt: 'in colour' }] })
  expect(await server.file(`${auth.user.value!.uid}/remote/image.png`)!.text()).toBe('what is being edited')
  server.finishJob(id, await platform.codec.encode(pixel, 'png'), 'png')
  expect(await result).toMatchObject({ width: 1, height: 1 })
  // `workingImage` names no result or output path, so the file is removed once it is decoded.
  expect(platform.files.list('downloads')).toEqual([])
})

it('blends a result over its start by a share, and nothing without one', async () => {
  await platform.files.write(tmpImagePath(1), 'before')
  // Only working file "1" exists here, so the answer is null and `blend` isn't reached.
  expect(await postProcessBlend(vision, 100)).toBeNull()
  await platform.files.write(tmpImagePath(2), 'after')
  expect(await postProcessBlend(vision, 50)).toEqual({ width: 1 })
  // The result comes first and the start second; an intensity of 50 becomes 50 / 100 = 0.5.
  expect(blend).toHaveBeenCalledExactlyOnceWith('tmp/2.png', 'tmp/1.png', 0.5)
})
