import { logError } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { runTrackedJob } from '@/jobs/runJob'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

const stylesFile = 'packages/funnel_logomaker/assets/logo_maker/styles/config.json'

/** The visual styles of logos; none when they cannot be read. */
export async function loadLogoStyles(): Promise<readonly MediaItem[]> {
  try {
    return (await loadContentSections(stylesFile)).sections[0]?.mediaItems ?? []
  } catch (error) {
    logError('The logo styles could not be read; the page shows none', error)
    return []
  }
}

const hasText = (text: LocalizedText | undefined): text is LocalizedText => Object.values(text ?? {}).some(Boolean)

/** What a style asks for: its prompt, else its name. Backends read English best. */
export function logoStylePrompt(style: MediaItem | undefined): string {
  const text = [style?.prompt, style?.metadata.name].find(hasText)
  return text ? resolveLanguageCode(text, 'en') : ''
}

export interface LogoWish {
  description: string
  companyName: string
  keywords: readonly string[]
  stylePrompt: string
  /** How many logos there are already: the next one shall look different. */
  version: number
}

/** Has a logo made. Without a project a new one begins. */
export const startLogo = (wish: LogoWish, project: string | null): Promise<JobRecord> =>
  runTrackedJob('logoGenerate', {
    project: project ?? { feature: 'logoMaker' },
    parameters: {
      prompt: wish.description,
      style_prompt: wish.stylePrompt,
      company_name: wish.companyName,
      keywords: [...wish.keywords],
      version: wish.version,
    },
  })
