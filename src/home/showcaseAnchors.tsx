import { type ReactNode, useLayoutEffect, useState } from 'react'
import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { textsOf } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** Places that a tour points at, and the id that their element bears. */
export const showcaseAnchors = {
  edit: 'editButton',
  aiPhoto: 'avatarButton',
  aiCreate: 'aiCreateButton',
  motion: 'motionButton',
  collage: 'collageButton',
  vintagecam: 'vintagecamButton',
  stylmo: 'stylmoButton',
} as const
export type HomeShowcaseAnchor = keyof typeof showcaseAnchors

/** What a tour says about a place; nothing for the two that explain themselves. */
export function showcaseAnchorText(anchor: HomeShowcaseAnchor): string | null {
  const app = textsOf('app')
  const texts: { readonly [one in HomeShowcaseAnchor]?: string } = {
    edit: app.editAndEnhanceYourPhotosWithPowerfulTools,
    aiPhoto: app.createStunningAiAvatars,
    aiCreate: app.generateAmazingImagesFromTextWithAi,
    motion: app.animateYourPhotosWithAiMotionEffects,
    collage: app.combineYourPhotosIntoBeautifulCollages,
  }
  return texts[anchor] ?? null
}

interface Placement {
  readonly anchor: HomeShowcaseAnchor
  readonly owner: object
}

/** Everything on the screen that would carry an anchor, in the order in which it came. */
const placements = service(() => new ValueNotifier<readonly Placement[]>([]))

/** Marks its content for tours. Of several with one anchor the first carries it; when that goes, the next takes over. */
export function ShowcaseAnchor({ anchor, children }: { anchor: HomeShowcaseAnchor; children: ReactNode }) {
  const [owner] = useState(() => ({ hasWarned: false }))
  const all = useValue(placements())
  useLayoutEffect(() => {
    const list = placements()
    if (list.value.some((one) => one.anchor === anchor) && !owner.hasWarned) {
      owner.hasWarned = true
      logWarning(`home showcase anchor "${anchor}" is placed more than once; only the first placement carries it`)
    }
    list.value = [...list.value, { anchor, owner }]
    return () => {
      list.value = list.value.filter((one) => one.owner !== owner)
    }
  }, [anchor, owner])
  const carries = all.find((one) => one.anchor === anchor)?.owner === owner
  return <div id={carries ? showcaseAnchors[anchor] : undefined}>{children}</div>
}
