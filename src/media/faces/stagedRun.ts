import type { VisionModel } from '@/engine/vision/codes'
import { runStaged, type StagedRunResult, type Staging } from '@/media/faces/visionBridge'
import { ensureModelLoaded } from '@/media/faces/visionModels'

/** Runs a command of the vision engine with the models and buffers that it needs. */
export async function runWithStagedFiles(
  operation: () => Promise<string>,
  { models = [], ...staging }: Staging & { models?: readonly VisionModel[] } = {},
): Promise<StagedRunResult> {
  // Loading a model is a run of its own, so it comes before this one takes its turn.
  for (const model of models) await ensureModelLoaded(model)
  return runStaged(operation, staging)
}
