/*
 * Leads from a tapped style or motion card to its result page. Both kinds use startProject, which
 * asks for media and makes a project of them; a motion card may take up an earlier project
 * instead. The see-all functions log the tap and open the page with all cards, whose taps come
 * back to the same two openers.
 */
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { resolveItemTitle, textOfItem } from '@/content/itemTitle'
import { openSeeAll } from '@/home/SeeAllPage'
import { textsOf } from '@/l10n/useTexts'
import { pickFeatureInput } from '@/media/pick/featureInput'
import { aiVideoFilterInputSpec, faceModeOf, itemInputSpec, type MediaPickSpec } from '@/media/pick/mediaPickSpec'
import { hasProjectWithImageType } from '@/media/projects/avatarProjects'
import { createProjectFromInput } from '@/media/projects/inputProject'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { listProjectsByFeature, type ProjectConfig, setSelectedProject } from '@/projects/projectFolder'

/** The name under which statistics and job pages know a section. */
export const sectionEnglishTitle = ({ title, name }: ContentSection): string => title?.en ?? name

/** A card's prompt in English, else its name; nothing when it has neither. */
export const itemEnglishTitle = (item: MediaItem): string | null =>
  textOfItem(item) ? resolveItemTitle(item, 'en') : null

/**
 * False means that nothing was picked or no project came of it; callers then open no page.
 */
async function startProject(feature: 'aiVideoFilter' | 'faceMotion', spec: MediaPickSpec): Promise<boolean> {
  const input = await pickFeatureInput(spec)
  if (!input) return false
  // For input without a video the spread adds nothing, so `inputType` is absent rather than
  // undefined.
  const config: ProjectConfig = {
    feature,
    imagetype: faceModeOf(spec),
    ...(input.videoPath && { inputType: 'video' }),
  }
  return (await createProjectFromInput(config, input)) !== null
}

/** Lets a person pick what the style needs and opens it with that. */
export async function openAiVideoFilter(item: MediaItem): Promise<void> {
  if (await startProject('aiVideoFilter', aiVideoFilterInputSpec(item)))
    await pushPage('page_result_aivideofilter', { selectedMedia: item })
}

export function openAiVideoSeeAll(sections: readonly ContentSection[], section: ContentSection): void {
  logAnalyticsEvent('ps_all_tap', { category: sectionEnglishTitle(section) })
  openSeeAll({
    package: 'aivideofilter',
    title: () => textsOf('common').seeAll,
    sections,
    section,
    onCard: (item) => void openAiVideoFilter(item),
  })
}

/** Opens a motion card with an earlier project that has the faces it needs, else with newly picked media. */
export async function openMotionCard(item: MediaItem, section: ContentSection): Promise<void> {
  const spec = itemInputSpec(item)
  const mode = faceModeOf(spec)
  const open = () => pushPage('page_motion_result', { selectedCategory: section.name, title: itemEnglishTitle(item) })
  const start = async (wanted = spec) => {
    if (await startProject('faceMotion', wanted)) await open()
  }
  // Earlier projects are offered only if the card doesn't want a video and one has the matching
  // face mode. For a video the lookup is skipped altogether.
  if (spec.type === 'video' || !(await hasProjectWithImageType(mode, 'faceMotion'))) return start()
  await showProjectsScreen({
    title: textsOf('common').selectProject,
    featureKind: 'faceMotion',
    // Lists all faceMotion projects; the card's mode is merely the filter set at first.
    listProjects: () => listProjectsByFeature(new Set(['faceMotion'])),
    initialFilter: mode,
    showClear: true,
    showRename: true,
    showNames: true,
    onAdd: () => void start(),
    onUse: async (folder) => {
      // The motion page gets a section and a title but no folder, so the project has to be
      // selected before it opens. Popping first takes the project list off the stack, so that
      // going back from the result doesn't land on it.
      await setSelectedProject(folder)
      navigator().pop()
      await open()
    },
  })
}

export function openMotionSeeAll(sections: readonly ContentSection[], section: ContentSection): void {
  logAnalyticsEvent('home_seeall_tap', { category: section.name })
  openSeeAll({
    package: 'motion',
    title: () => textsOf('common').motion,
    sections,
    section,
    // Uses `from` instead of `section`, because the page holds all sections and selectedCategory
    // must name the one that the card came from.
    onCard: (item, from) => void openMotionCard(item, from),
  })
}
