import { toPixels } from '@server/generator/pixels/picture'
import type { FilmedFrame } from '@server/generator/templates/reel'
import { type ShotPlan, shotsOf } from '@server/generator/templates/shot'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import { type FrameInput, frameModule } from '@server/generator/video/frameThread'

interface TemplateInput extends FrameInput {
  /** The frames that this one is drawn from. */
  around: FilmedFrame[]
}

/** Draws the frames of a film in a template. */
export const frames = frameModule(import.meta.url, ({ template, plan }: { template: ClipTemplate; plan: ShotPlan }) => {
  const shotFrom = shotsOf(plan)
  const start = plan.people.seconds[0]!
  return async ({ seconds, around }: TemplateInput) =>
    toPixels(await clipTemplates[template].draw(shotFrom(around, seconds - start), seconds - start))
})
