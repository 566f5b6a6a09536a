/*
 * Runs startPortraitFlow against a fake platform with one flow of two options and two faces. The
 * tests cover what is sent to the server, when an earlier picture is given again instead of a new
 * job, which project is used, and what is left after a refusal. Before each test the platform is
 * built anew, and the user is signed in before credits are set. The helper age sends a request
 * that a test can vary, and finished takes one through to its result.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { InsufficientCreditsError } from '@/app/errors'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { type PortraitFlowRequest, startPortraitFlow } from '@/features/portrait/pages/portraitFlow'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import {
  createProject,
  listConfiguredProjects,
  readProjectConfig,
  readSelectedProject,
  setSelectedProject,
} from '@/projects/projectFolder'

/**
 * The text of the chosen option takes the place of {prompt}: old1 gives 'Show this person as very
 * old'. The price of 10 is what the credits in the tests are measured against.
 */
const flows = {
  agechanger: {
    flowTemplate: {
      flowId: 'age-flow',
      credit: 10,
      options: { old1: 'very old', young1: 'a child' },
      steps: [{ engine: 'any', prompt: 'Show this person as {prompt}' }],
    },
  },
}

type TestPlatform = ReturnType<typeof fakePlatform<Record<never, never>>>
let platform: TestPlatform

/**
 * One opaque grey pixel. Different shades give the two faces different contents, so one can be
 * told from the other.
 */
const pixel = (shade: number) => ({ width: 1, height: 1, data: new Uint8ClampedArray([shade, shade, shade, 255]) })

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'ageChanging', route: '/flow/run' }] })
  await platform.cloud.auth.signInAnonymously()
  // Has to follow the sign-in, because the path of the credits contains the user's id.
  setCredits(100)
  await platform.files.write('packages/gui_editor/assets/flows/config.json', JSON.stringify(flows))
  for (const [name, shade] of [
    ['anna', 10],
    ['ben', 200],
  ] as const)
    await platform.files.write(`cache/${name}.png`, await platform.codec.encode(pixel(shade), 'png'))
})

const uid = () => platform.cloud.auth.user.value!.uid
const setCredits = (credits: number) =>
  platform.cloud.server.documents.patch(`userCredit/${uid()}`, { pro_gift: credits })

/**
 * The fields in more are spread last, so they replace the defaults.
 */
const age = (face: string, more: Partial<PortraitFlowRequest> = {}) =>
  startPortraitFlow({
    kind: 'ageChanging',
    option: 'old1',
    faces: [`cache/${face}.png`],
    project: null,
    ...more,
  })

async function finished(face: string, result: string): Promise<string> {
  const started = await age(face)
  // The flow answers either a job or a reused picture, and only a job can be finished. A reuse at
  // this point would make the test meaningless, so it throws.
  if (!('job' in started)) throw new Error('Nothing ran')
  platform.cloud.server.finishJob(started.job.id, new Blob([result]), 'png')
  await vi.waitFor(() => expect(backgroundJobs().job(started.job.id)?.status).toBe('completed'))
  // No page is mounted here to call onFinished, so the helper does it, with the path of the
  // result.
  await started.onFinished?.(started.job.outputPath)
  return started.job.outputPath
}

it('runs the option that was chosen, in a project of the face, which is then the selected one', async () => {
  const started = await age('anna')
  const job = 'job' in started ? started.job : null
  // The route comes from the registry entry; the flow id, the credits and the step come from the
  // flow file.
  expect(platform.cloud.server.documents.read(`jobs/${job!.id}`)!.metadata_in).toMatchObject({
    route: '/flow/run',
    flow_id: 'age-flow',
    creditdata: 10,
    steps: [{ engine: 'any', prompt: 'Show this person as very old' }],
  })
  const project = readSelectedProject()!
  expect(job!.outputPath.startsWith(project)).toBe(true)
  expect(await readProjectConfig(project)).toMatchObject({ feature: 'avatar', imagetype: 'face1' })
  expect(platform.files.has(`${project}source.png`)).toBe(true)
})

it('gives a person the picture again that was made of them, and nobody else', async () => {
  await finished('anna', 'old Anna')
  const again = await age('anna')
  // The same face with the same option gives the earlier picture. Another option or another face
  // starts a job.
  expect('reused' in again && new TextDecoder().decode(await platform.files.read(again.reused))).toBe('old Anna')
  expect('job' in (await age('anna', { option: 'young1' }))).toBe(true)
  expect('job' in (await age('ben'))).toBe(true)
  await finished('ben', 'old Ben')
  // The same request was answered with the earlier picture before; once Ben's is finished, it runs
  // a job again.
  expect('job' in (await age('anna'))).toBe(true)
})

it('goes on in the project that the face lies in', async () => {
  const project = await createProject({ feature: 'avatar' })
  const started = await age('anna', { project })
  expect('job' in started && started.job.outputPath.startsWith(project)).toBe(true)
  // A single entry shows that no second project was made beside the given one.
  expect(listConfiguredProjects()).toEqual([project])
})

it('leaves everything as it was when the job cannot be paid', async () => {
  const earlier = await createProject({ feature: 'avatar' })
  await setSelectedProject(earlier)
  // One credit less than the flow's price of 10.
  setCredits(9)
  await expect(age('anna')).rejects.toThrow(InsufficientCreditsError)
  // A run that can be paid creates a project and selects it, so both the list and the selection
  // have to be unchanged.
  expect(listConfiguredProjects()).toEqual([earlier])
  expect(readSelectedProject()).toBe(earlier)
})

it('names the flow and the option that is missing in it', async () => {
  await expect(age('anna', { option: 'old3' })).rejects.toThrow('Flow "age-flow" has no option "old3".')
})
