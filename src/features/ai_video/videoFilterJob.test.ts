/*
 * Checks the whole request that a style and a person's words produce for a clip. It calls the
 * generation directly, without a page, and reads the stored job back from the fake server.
 */
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { parseContentSections } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { aiVideoFilterModule } from '@/features/ai_video/module'
import { startAiVideoFilterGeneration } from '@/features/ai_video/videoFilterJob'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it('sends the clip with the words that a person typed, at the price of its length', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add(aiVideoFilterModule)
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  await platform.files.write('projects/1/source.mp4', 'clip')
  // The placeholders stand out of order and one has no number, which counts as the first text.
  // With "rain" and "a street" the prompt becomes "a street with rain, rain"; replacing the bare
  // `USER_INPUT` first would spoil the numbered ones.
  const style = {
    prompt: { en: 'USER_INPUT2 with USER_INPUT1, USER_INPUT' },
    refImage: 'assets/ref.png',
    creditPerSec: 4,
  }
  const [item] = parseContentSections('a/c.json', { all: { data: { 'noir.mp4': style } } }).sections[0]!.mediaItems

  // The price follows from the length: 2.5 seconds × 4 credits = 10.
  const job = await startAiVideoFilterGeneration(item!, ['rain', 'a street'], { project: 'projects/1/', seconds: 2.5 })
  // The name of the result is made at run time, so only its folder, digits and extension are
  // checked.
  expect(job!.outputPath).toMatch(/^projects\/1\/proc\/\d+\.mp4$/)
  expect(documents.read(`jobs/${job!.id}`)!.metadata_in).toMatchObject({
    route: '/flow/run',
    video_name: 'noir.mp4',
    video_seconds: 2.5,
    creditdata: 10,
    path_in_video: 'remote/video.mp4',
    steps: [
      {
        engine: 'omni',
        inputs: [
          { source: 'user:video', role: 'video' },
          { source: 'asset:assets/ref.png', role: 'refImage' },
        ],
        prompt: 'a street with rain, rain',
        outputs: [{}],
      },
    ],
  })
})
