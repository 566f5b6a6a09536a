import { platform } from '@/app/environment'
import { FlowGenerationException, SourceImageMissingException } from '@/app/errors'
import { jobKindByName } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import type { JobStep, MediaItem } from '@/content/catalogue'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { buildOmniVideoRequest } from '@/jobs/flowSteps'
import { fillPromptPlaceholders } from '@/jobs/prompts'
import { runTrackedJob } from '@/jobs/runJob'
import { resolveLanguageCode } from '@/l10n/localizedText'
import type { DataValue } from '@/platform/cloud/documents'
import { nameOf } from '@/platform/filePaths'
import { readSelectedProject, secondPhotoPath, sourcePhotoPath, sourceVideoPath } from '@/projects/projectFolder'

/** The job kind that makes an item; "flow" where it names none. */
export function jobKindOfItem(item: MediaItem): JobKind {
  const kind = jobKindByName(item.metadata.feature ?? '')
  return kind === 'none' ? 'flow' : kind
}

interface FlowOptions {
  project?: string
  extension?: 'png' | 'mp4'
  /** Remote file name to local path. */
  uploads?: Readonly<Record<string, string>>
  /** In place of the item's own steps. */
  steps?: readonly JobStep[]
  /** What the person wrote where the item asks for texts. */
  texts?: readonly string[]
  analytics?: Readonly<Record<string, DataValue>>
  useFreeRequest?: boolean
  /** The length of the clip that is sent. */
  seconds?: number
}

/** Starts the generation that a catalogue item stands for, and follows it. */
export function submitFlowJob(
  item: MediaItem,
  { steps = item.steps, texts = [], analytics, seconds, ...options }: FlowOptions,
): Promise<JobRecord> {
  const { flowId, flowVersion, inputName } = item.metadata
  return runTrackedJob(jobKindOfItem(item), {
    ...options,
    steps: steps && fillPromptPlaceholders(steps, texts),
    order: { item, seconds },
    parameters: {
      video_name: nameOf(item.filePath),
      flow_id: flowId,
      version: flowVersion,
      input_name: inputName,
      estimated_sec: item.estimatedSec,
      analytics: analytics && Object.keys(analytics).length ? analytics : undefined,
    },
  })
}

/** Runs an item with the photos of the selected project. */
export function generateFromSelectedProject(
  item: MediaItem,
  options: Pick<FlowOptions, 'texts' | 'analytics'> = {},
): Promise<JobRecord> {
  const project = selectedProject()
  const second = secondPhotoPath(project)
  const withSecond = item.metadata.imageType === 'face2' && platform().files.has(second)
  return submitFlowJob(item, {
    ...options,
    project,
    uploads: { 'image.png': existing(sourcePhotoPath(project)), ...(withSecond && { 'image2.png': second }) },
    useFreeRequest: true,
  })
}

/** Runs an item that makes a clip, with the selected project's photos or clip. */
export function submitVideoFlowFromProject(
  item: MediaItem,
  options: Pick<FlowOptions, 'steps' | 'texts' | 'analytics' | 'seconds'> = {},
): Promise<JobRecord> {
  const project = selectedProject()
  const { inputType, imageType } = item.metadata
  const isVideo = inputType === 'video'
  const source = existing(isVideo ? sourceVideoPath(project) : sourcePhotoPath(project))
  const isEdit = jobKindOfItem(item) === 'aiVideoEdit' && item.prompt
  return submitFlowJob(item, {
    steps: item.steps ?? (isEdit ? buildOmniVideoRequest(resolveLanguageCode(item.prompt!, 'en')) : undefined),
    ...options,
    project,
    extension: 'mp4',
    uploads: {
      [isVideo ? 'video.mp4' : 'image.png']: source,
      ...(imageType === 'face2' && { 'image2.png': existing(secondPhotoPath(project)) }),
    },
  })
}

function selectedProject(): string {
  const project = readSelectedProject()
  if (!project) throw new FlowGenerationException('Flow generation: Missing project information', 'flowGeneration')
  return project
}

function existing(path: string): string {
  if (platform().files.has(path)) return path
  throw new SourceImageMissingException('Flow generation: Source image not found', path)
}
