import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { pushPage } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { rawFlags } from '@/app/storage/timedPrefsCache'
import { startTour, type TourAnchor, type TourFlow } from '@/engagement/tours/tours'
import { type HomeShowcaseAnchor, showcaseAnchors, showcaseAnchorText } from '@/home/showcaseAnchors'
import { textsOf } from '@/l10n/useTexts'

const homeAnchor = (anchor: HomeShowcaseAnchor): TourAnchor => ({
  id: showcaseAnchors[anchor],
  text: showcaseAnchorText(anchor),
})

/** From home's first two buttons to the styles of the avatars page. */
const avatarIntro = (): TourFlow => ({
  name: 'home_avatar_intro',
  version: 1,
  steps: [
    { delayMs: 1000, anchors: [homeAnchor('edit')] },
    {
      delayMs: 200,
      anchors: [homeAnchor('aiPhoto')],
      // The page stays open: the tour goes on there.
      onStepComplete: () => void pushPage('page_init_avatars'),
    },
    // Only the portrait layout lists the styles.
    ...(isPortraitLayout().value
      ? [{ delayMs: 1500, anchors: [{ id: 'firstAvatarRow', text: textsOf('avatars').avatarTourHint }] }]
      : []),
  ],
  onFinish: () => {
    logInfo('Complete showcase flow finished')
    logAnalyticsEvent('shwc_avatar_done')
  },
})

/** What home offers, for those who have asked to be shown around. */
const homeTour = (): TourFlow => ({
  name: 'home',
  version: 1,
  steps: (['edit', 'aiPhoto', 'aiCreate', 'motion', 'collage'] as const)
    .filter((anchor) => document.getElementById(showcaseAnchors[anchor]))
    .map((anchor) => ({ delayMs: 300, anchors: [homeAnchor(anchor)] })),
})

const editorTour = (): TourFlow => ({
  name: 'editor',
  version: 1,
  steps: [
    { delayMs: 1000, anchors: [{ id: editorTools, text: textsOf('app').tourEditorTools }] },
    { delayMs: 200, anchors: [{ id: 'editorPicture', text: textsOf('app').tourEditorPicture }] },
  ],
})

const editorTools = 'editorTools'
/** Somebody who looks for a photo takes their time. */
const longestChoiceMs = 120_000

/** Shows a newcomer the editor's tools once a photo is there. */
export async function startEditorTour(): Promise<void> {
  const flow = editorTour()
  if (rawFlags().readCachedTyped(`showcase_${flow.name}_v${flow.version}`, 'flag')) return
  for (let waited = 0; !document.getElementById(editorTools); waited += 500) {
    if (waited >= longestChoiceMs) return
    await wait(500)
  }
  await startTour(flow)
}

export const startHomeTour = (): Promise<void> => startTour(homeTour())

/** The tour of a season, for links that name one. Nothing happens for a name that stands for none. */
export async function startSeasonalTour(season: string): Promise<void> {
  if (season === 'halloween' || season === 'christmas') await startTour(avatarIntro())
}
