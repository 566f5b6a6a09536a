import { platform } from '@/app/environment'
import { QuietStop } from '@/app/errors'
import type { JobRecord } from '@/jobs/backgroundJobs'
import type { TemplateKind } from '@/jobs/flowKinds'
import { flowWish } from '@/jobs/flowTemplates'
import { runTrackedJob } from '@/jobs/runJob'
import { isStandInResult, markStandIn, shortfallAt } from '@/jobs/standIns'
import { createAvatarProject, createDualAvatarProject } from '@/media/projects/avatarProjects'
import { deleteProject } from '@/media/projects/projectChanges'
import { digestHex } from '@/platform/digest'
import { nextTimeMs } from '@/platform/files'
import {
  procFolderOf,
  readProjectConfig,
  readSelectedProject,
  secondPhotoPath,
  setSelectedProject,
  sourcePhotoPath,
  writeProjectConfig,
} from '@/projects/projectFolder'

export interface PortraitFlowRequest {
  kind: TemplateKind | 'emotions'
  /** Which of the flow's prompts to use; a flow without any has one fixed prompt. */
  option?: string
  /** One or two files with a face each. */
  faces: readonly [string] | readonly [string, string]
  /** The project that the faces lie in already; else a new one begins. */
  project: string | null
}

/** The running job, with what to do with its result; or the result that was made of the same faces before. */
export type StartedPortrait =
  { readonly job: JobRecord; readonly onFinished?: (result: string) => Promise<void> } | { readonly reused: string }

/** Makes a portrait of one or two faces in a project of its own. */
export async function startPortraitFlow(wish: PortraitFlowRequest): Promise<StartedPortrait> {
  const { kind, option, faces } = wish
  // The moods of a face need no words: the backend knows by itself what to do.
  const request = kind === 'emotions' ? {} : await flowWish(kind, { option })
  // Read now: the files may hold other faces by the time that the result is there.
  const digest = await digestHex(await Promise.all(faces.map((face) => platform().files.blob(face))))
  const kept = option ? await keptResult(option, digest) : null
  const selectedBefore = readSelectedProject()
  const known = wish.project ?? (await selectedProjectOf(digest))
  const project = known ?? (await createProject(faces, digest))
  let isUsed = known !== null
  try {
    await setSelectedProject(project)
    if (kept) {
      isUsed = true
      return { reused: await copyResult(kept, `${procFolderOf(project)}${nextTimeMs()}.png`) }
    }
    // The picked files go after a while; their project's stay.
    const [one, other] = wish.project ? faces : [sourcePhotoPath(project), faces[1] && secondPhotoPath(project)]
    const job = await runTrackedJob(
      kind,
      {
        project,
        uploads: { 'image.png': one, ...(other && { 'image2.png': other }) },
        ...request,
      },
      {
        onCreated: () => {
          isUsed = true
        },
      },
    )
    return { job, onFinished: option ? (result) => keepResult(option, digest, result) : undefined }
  } finally {
    // A job that could not be paid or sent leaves no empty project behind.
    if (!isUsed) {
      await deleteProject(project)
      if (selectedBefore) await setSelectedProject(selectedBefore)
    }
  }
}

async function createProject([one, other]: PortraitFlowRequest['faces'], digest: string): Promise<string> {
  const project = await (other ? createDualAvatarProject(one, other) : createAvatarProject(one))
  // The person was told why.
  if (!project) throw new QuietStop('The project of the portrait could not be made')
  await writeProjectConfig(project, { ...(await readProjectConfig(project)), faces: digest })
  return project
}

/** Whoever asks again for the same faces goes on in their project. */
async function selectedProjectOf(digest: string): Promise<string | null> {
  const selected = readSelectedProject()
  return selected && (await readProjectConfig(selected))?.faces === digest ? selected : null
}

// Kept results: asking again for the same thing of the same faces costs nothing.

const keptPath = async (option: string): Promise<string> => `tmp/${await digestHex(option)}.png`
/** Says whose picture it is, and of which result it is a copy: one that was reported comes to nobody again. */
const facesPath = (kept: string): string => `${kept}.faces`

async function keptResult(option: string, digest: string): Promise<string | null> {
  const { files } = platform()
  const kept = await keptPath(option)
  if (!files.has(kept) || !files.has(facesPath(kept))) return null
  const [faces, result] = new TextDecoder().decode(await files.read(facesPath(kept))).split('\n')
  return faces === digest && (!result || files.has(result)) ? kept : null
}

async function keepResult(option: string, digest: string, result: string): Promise<void> {
  const kept = await keptPath(option)
  // Without its faces the picture belongs to nobody, so they go first and come last.
  await platform().files.remove(facesPath(kept))
  await copyResult(result, kept)
  await platform().files.write(facesPath(kept), `${digest}\n${result}`)
}

async function copyResult(from: string, to: string): Promise<string> {
  await platform().files.copy(from, to)
  if (isStandInResult(from)) await markStandIn(to, shortfallAt(from))
  return to
}
