/*
 * Drives a motion template from raw content to a submitted job on a fake platform and checks what
 * the job document holds. Each row pairs a template with the part of `metadata_in` it must lead
 * to. The body signs in, grants credits, fills a project folder, selects it, and only then
 * submits, since submitting works from the selected project.
 */
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { parseContentSections } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { aiVideoFilterModule } from '@/features/ai_video/module'
import { submitVideoFlowFromProject } from '@/jobs/flowJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { setSelectedProject } from '@/projects/projectFolder'

it.each([
  {
    name: 'both photos of two people',
    template: { feature: 'bodyAnimate', imageType: 'face2', steps: [{ engine: 'veo', prompt: 'Two people' }] },
    sent: {
      path_in_image: 'remote/image.png',
      path_in_image2: 'remote/image2.png',
      steps: [{ engine: 'veo', prompt: 'Two people' }],
      creditdata: 40,
    },
  },
  {
    name: 'a clip with the sentence of a template that has no steps, at the price of its length',
    template: { feature: 'aiVideoEdit', inputType: 'video', prompt: { en: 'Make it noir' }, creditPerSec: 10 },
    sent: { path_in_video: 'remote/video.mp4', steps: [{ engine: 'omni', prompt: 'Make it noir' }], creditdata: 40 },
  },
])('a motion template sends $name', async ({ template, sent }) => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add(aiVideoFilterModule)
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  // Both rows get the same three files, so the template decides which of them the request must
  // name.
  for (const file of ['source.png', 'source2.png', 'source.mp4']) await platform.files.write(`projects/1/${file}`, file)
  await setSelectedProject('projects/1/')
  const [item] = parseContentSections('a/c.json', { all: { data: { 'x.mp4': template } } }).sections[0]!.mediaItems
  // The four seconds make the price of the second row: 4 × 10 credits per second = 40.
  const job = await submitVideoFlowFromProject(item!, { seconds: 4 })
  // `toMatchObject` compares the listed fields only; the document may hold more.
  expect(documents.read(`jobs/${job.id}`)!.metadata_in).toMatchObject(sent)
})
