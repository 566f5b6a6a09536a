/*
 * Offers templates that change a clip, and starts the chosen one. A tap in the strip opens a
 * dialog with the template's example, its text inputs and its price. The dialog answers through
 * the navigator: submitting pops it with the texts, and openTemplate, which has been waiting for
 * that answer, turns them into a job for the clip. Closing it without an answer starts nothing.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { videoThumbName } from '@/catalogue/browseModel'
import { TemplateInputs } from '@/catalogue/TemplateInputs'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { usePriceText } from '@/credits/prices'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import panels from '@/editing/panels/panels.module.css'
import { type ClipToChange, ClipTool } from '@/gui_editor_video/changing/ClipTool'
import styles from '@/gui_editor_video/changing/changing.module.css'
import { templateWish } from '@/gui_editor_video/changing/templateWish'
import { useSections } from '@/gui_editor_video/panels/catalogues'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

const catalogue = 'packages/gui_editor_video/assets/ai_video_editing/config.json'

/** Ready-made changes for a clip. */
export function Panel() {
  useEffect(() => logScreenView('aivid_init'), [])
  const sections = useSections(catalogue)
  // Set at the tap, before the dialog has answered. The strip marks it just while the clip's item
  // has a lastAiEditPrompt, so on a clip without one a dismissed dialog leaves no template marked.
  const [last, setLast] = useState<MediaItem | null>(null)
  if (!sections) return <ProgressRing size={32} className={panels.waiting} />
  return (
    <ClipTool inWindow>
      {(clip) => (
        <ConfigItemStrip
          sections={sections}
          selected={clip.item.lastAiEditPrompt === undefined ? null : last}
          onSelect={(_, tapped) => {
            setLast(tapped)
            void openTemplate(tapped, clip)
          }}
          picture={(item) => <Example template={item} />}
        />
      )}
    </ClipTool>
  )
}

/** Plays what a template makes, over its first picture. */
const Example = ({ template: { filePath }, radius }: { template: MediaItem; radius?: number }) => (
  <MediaImage
    src={filePath}
    poster={videoThumbName(filePath)}
    fit="cover"
    width="100%"
    height="100%"
    radius={radius}
    muted
    looping
  />
)

/**
 * The clip's seconds go both into the dialog's price and into the job, so the two agree.
 */
async function openTemplate(template: MediaItem, { seconds, start }: ClipToChange): Promise<void> {
  const inputs = await showAppPopup<string[]>(<PromptInputDialog template={template} seconds={seconds} />)
  // An empty list is truthy and goes on: a template without text inputs answers with [] and still
  // starts. Testing the length here would block those templates.
  if (!inputs) return
  // The name is logged in English whatever language the person uses, so that one template counts
  // as one in the analytics.
  logAnalyticsEvent('aivid_asset_tap', { asset: itemName(template, 'en') })
  start(templateWish(template, inputs, seconds))
}

/** Shows a template, asks for its words, and names its price. */
function PromptInputDialog({ template, seconds }: { template: MediaItem; seconds: number }) {
  const { apply } = useTexts('common')
  const { aspectRatio, textInputs = [] } = template
  const price = usePriceText({ kind: 'aiVideoEdit', item: template, seconds })
  // One empty text for each input, in the same order, as texts and inputs are matched by position.
  // Two inputs begin as two empty strings.
  const [texts, setTexts] = useState(() => textInputs.map(() => ''))
  return (
    <PopupCard>
      <form
        className={styles.template}
        aria-label={itemName(template)}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // This list becomes the result that openTemplate awaits. Trimming keeps its length, so
          // the positions still fit the inputs.
          navigator().pop(texts.map((text) => text.trim()))
        }}
      >
        <div style={{ aspectRatio }}>
          <Example template={template} radius={12} />
        </div>
        <TemplateInputs inputs={textInputs} texts={texts} onChange={setTexts} focuses />
        <Button type="submit" kind="next" wide price={price}>
          {apply}
        </Button>
      </form>
    </PopupCard>
  )
}
