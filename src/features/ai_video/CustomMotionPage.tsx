/*
 * Collects a text and submits it as a film job, then opens the result page with the project folder
 * and the same text. The text can be typed, taken from an inspiration that the person opens, or
 * picked by the panel's inspiration button. The last two go through `take`, so they fill the same
 * prompt state that `create` reads.
 */
import { useEffect, useRef, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { Inspirations } from '@/catalogue/inspirations/Inspirations'
import { showInspiration } from '@/catalogue/inspirations/showInspiration'
import type { MediaItem } from '@/content/catalogue'
import { resolveItemTitle } from '@/content/itemTitle'
import { usePriceText } from '@/credits/prices'
import styles from '@/features/ai_video/CustomMotionPage.module.css'
import { submitCustomMotion } from '@/features/ai_video/customMotionJob'
import { loadCustomMotionInspirations } from '@/features/ai_video/customMotionStart'
import { RecentArtsStrip } from '@/features/create_chat/create/RecentArtsStrip'
import { chooseProject } from '@/generate/chooseProject'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { PromptPanel } from '@/gui_widgets/controls/PromptPanel'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { textsOf, useTexts } from '@/l10n/useTexts'

/** Lets a person take up an earlier film from words. */
export async function openCustomMotionProjects(): Promise<void> {
  // Nothing chosen means no page is pushed, and the person stays where they were.
  const projectDir = await chooseProject('customMotion')
  if (projectDir) void pushPage('page_custom_motion_result', { projectDir })
}

/** Makes a film from words alone. */
export function CustomMotionPage() {
  useEffect(() => logScreenView('custm_init'), [])
  const { customMotion, describeYourVideo } = useTexts('homepage')
  const price = usePriceText({ kind: 'textAnimate' })
  const [prompt, setPrompt] = useState('')
  const panel = useRef<HTMLDivElement>(null)
  // Only the first section that the loader yields is used. It is undefined while loading or when
  // the list is empty, so the code below has to allow for that.
  const [section] = useLoaded(loadCustomMotionInspirations, []) ?? []
  // Replaces whatever was typed with the item's title, and brings the panel into view because the
  // inspirations are listed below it.
  const take = (item: MediaItem) => {
    setPrompt(resolveItemTitle(item))
    panel.current?.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
  }
  const create = async () => {
    logAnalyticsEvent('custm_btn_tap')
    // Without a folder the page stays open with its prompt untouched, so the person can try again.
    const projectDir = await submitCustomMotion(prompt)
    if (projectDir) void pushPage('page_custom_motion_result', { projectDir, prompt })
  }
  return (
    <TopLevelPageScaffold
      title={customMotion}
      home
      feature="customMotion"
      onProjects={() => void openCustomMotionProjects()}
    >
      <div className={styles.page}>
        <RecentArtsStrip />
        <div ref={panel} className={styles.panel}>
          <PromptPanel
            prompt={prompt}
            onPrompt={setPrompt}
            hint={describeYourVideo}
            price={price}
            onCreate={() => void create()}
            onInspiration={() => {
              logAnalyticsEvent('custm_inspr_tap')
              // The clock serves as the dice: with 5 items, a time of 1003 gives 1003 % 5 = 3, the
              // fourth item. The length check is needed because a remainder by 0 is NaN, which
              // would hand `take` an undefined item.
              const items = section?.mediaItems ?? []
              if (items.length) take(items[Date.now() % items.length]!)
            }}
          />
        </div>
        <Inspirations
          section={section}
          onPick={async (item) => {
            // The item is taken up only if the person confirms it in the preview; closing that
            // leaves the prompt as it was.
            if (await showInspiration(item, textsOf('aicreate').usePrompt)) take(item)
          }}
        />
      </div>
    </TopLevelPageScaffold>
  )
}
