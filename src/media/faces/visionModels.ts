import { engine, platform, service } from '@/app/environment'
import { logDebug, logWarning } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import { type VisionModel, visionModelFiles, visionModels } from '@/engine/vision/codes'
import { queryNativeFlag, runStaged } from '@/media/faces/visionBridge'

export const modelAssetPath = (model: VisionModel): string => `assets/models/${visionModelFiles[model]}`

/** Each family has its own load command; the face models work only together. */
const families: { command: string; models: readonly VisionModel[] }[] = [
  { command: '3', models: ['onnxBlazeFace', 'onnxFaceMesh'] },
  { command: '4', models: ['torchInpainter'] },
  { command: '5', models: ['onnxInpainter'] },
  { command: '5', models: ['onnxFaceParse'] },
  { command: '5', models: ['onnxEfficientSam'] },
  { command: '5', models: ['onnxSelfieSegmenter'] },
]

const loads = service(() => new SharedRuns<string>())

export const isModelLoaded = (model: VisionModel): Promise<boolean> =>
  queryNativeFlag(`10 ${visionModels.indexOf(model)}`)

/** Loads the model into the engine unless it is there; callers at the same time share one load. */
export async function ensureModelLoaded(model: VisionModel): Promise<boolean> {
  const family = families.find(({ models }) => models.includes(model))!
  await loads().run(family.models[0]!, () => loadFamily(family))
  return isModelLoaded(model)
}

async function loadFamily({ command, models }: (typeof families)[number]): Promise<void> {
  const { files } = platform()
  const push: [string, Uint8Array][] = []
  for (const model of models) {
    const path = modelAssetPath(model)
    if (await isModelLoaded(model)) continue
    if (files.has(path) || files.bundled(path)) push.push([path, await files.read(path)])
    else logWarning(`Model ${model} does not exist locally, skipping load`)
  }
  if (push.length === 0) return
  logDebug(`Loading models: ${push.map(([path]) => path).join(', ')}`)
  await runStaged(() => engine().vision.set(command), { push })
}

/** Loads the face models for a video engine that follows faces; answers what it wants to know about them. */
export async function prepareFaceMeshModels() {
  await ensureModelLoaded('onnxFaceMesh')
  return {
    faceMesh: true,
    blazeFaceModelPath: `/${modelAssetPath('onnxBlazeFace')}`,
    meshModelPath: `/${modelAssetPath('onnxFaceMesh')}`,
  }
}
