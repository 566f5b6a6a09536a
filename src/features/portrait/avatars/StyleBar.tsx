/*
 * Offers the chosen style in a template bar and starts its generation. The bar is keyed by the
 * style's file path, so another style mounts a new bar with fresh state, and without a style it
 * has no generate action.
 */
import { withProject } from '@/catalogue/itemProject'
import { TemplateBar } from '@/catalogue/TemplateBar'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import type { AvatarProject } from '@/features/portrait/avatars/avatarProject'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { generateFromSelectedProject, jobKindOfItem } from '@/jobs/flowJobs'
import { avatarCardInputSpec, faceModeOf } from '@/media/pick/mediaPickSpec'
import { nameOf } from '@/platform/filePaths'

export interface ChosenStyle {
  readonly item: MediaItem
  readonly section: ContentSection
}

interface StyleBarProps {
  style: ChosenStyle | null
  project: AvatarProject | null
}

/** Makes an avatar in the chosen style. */
export const StyleBar = ({ style, project }: StyleBarProps) => (
  <TemplateBar
    key={style?.item.filePath}
    inputs={style?.item.textInputs ?? []}
    order={style && { kind: jobKindOfItem(style.item), item: style.item }}
    mayBeFree
    onGenerate={style ? (texts) => void generate(style, texts, project) : undefined}
  />
)

/** Works on the selected photos; a style for other photos asks for those first. */
async function generate({ item, section }: ChosenStyle, texts: readonly string[], project: AvatarProject | null) {
  const spec = avatarCardInputSpec(item)
  // One closure for both ways below, so the texts and analytics are the same whichever way the
  // photos come.
  const run = async () => {
    const analytics = { item: nameOf(item.filePath), category: section.name }
    await runWithBusyIndicator(() => generateFromSelectedProject(item, { texts, analytics }))
  }
  // A selected project with mode `face1` does not serve a style whose spec asks for `face2`, nor
  // does one whose source file is gone; `withProject` then gets `run` as its callback.
  if (project?.mode === faceModeOf(spec) && project.source) await run()
  else await withProject('avatar', run, spec)
}
