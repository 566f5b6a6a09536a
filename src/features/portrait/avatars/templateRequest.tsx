/*
 * Builds the popup request for an avatar style and starts the generation once the person confirms.
 * The request carries the price, text inputs and preview, and its `onGenerate` passes the entered
 * texts on. Generation then either runs at once on the current project or goes through
 * `withProject` with the input spec of the style.
 */
import { withProject } from '@/catalogue/itemProject'
import type { TemplatePopupRequest } from '@/catalogue/popup/TemplatePopup'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { priceTextOf } from '@/credits/prices'
import type { AvatarProject } from '@/features/portrait/avatars/avatarProject'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { generateFromSelectedProject, jobKindOfItem } from '@/jobs/flowJobs'
import { textsOf } from '@/l10n/useTexts'
import { avatarCardInputSpec, faceModeOf } from '@/media/pick/mediaPickSpec'
import { nameOf } from '@/platform/filePaths'

/** The popup that explains a style and starts it. `projectNow` is asked when the person has decided. */
export const templateRequest = (
  item: MediaItem,
  section: ContentSection,
  pointer: TemplatePopupRequest['pointer'],
  projectNow: () => AvatarProject | null,
): TemplatePopupRequest => ({
  label: textsOf('common').generate,
  credit: priceTextOf({ kind: jobKindOfItem(item), item }, true),
  inputs: item.textInputs ?? [],
  media: <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" muted looping />,
  pointer,
  // `projectNow()` is called here, at the moment of confirming, so a project that changed while
  // the popup was open is still respected. The promise is not awaited.
  onGenerate: (texts) => void generate(item, section, texts, projectNow()),
})

/** Makes an avatar of the selected photos; a style for other photos asks for those first. */
async function generate(
  item: MediaItem,
  section: ContentSection,
  texts: string[],
  project: AvatarProject | null,
): Promise<void> {
  // Describes the photos this style needs. It is both compared with the current project and handed
  // to `withProject`.
  const spec = avatarCardInputSpec(item)
  // Kept as a function because it may start now or be handed over to `withProject`.
  const run = async () => {
    const analytics = { item: nameOf(item.filePath), category: section.name }
    await runWithBusyIndicator(() => generateFromSelectedProject(item, { texts, analytics }))
  }
  // The current project is used directly if its mode equals the face mode of the style and it has
  // a source. With no project, another mode or no source, the second branch is taken.
  if (project?.mode === faceModeOf(spec) && project.source) await run()
  else await withProject('avatar', run, spec)
}
