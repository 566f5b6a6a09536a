/*
 * Lets a person word a change for a clip and starts it as a paid job. The words live in a draft
 * that belongs to the film session, not in the component, and both tabs work on that one draft.
 * Picking a saved prompt doesn't start anything: it overwrites the draft and goes back to the
 * first tab, where the text can still be altered. From there the trimmed text goes to the start
 * function that ClipTool hands down with the clip.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { usePriceText } from '@/credits/prices'
import { isPromptShortEnough } from '@/generate/promptLength'
import { type ClipToChange, ClipTool } from '@/gui_editor_video/changing/ClipTool'
import { draftOf } from '@/gui_editor_video/changing/changeClip'
import styles from '@/gui_editor_video/changing/changing.module.css'
import { savedPrompts } from '@/gui_editor_video/changing/savedPrompts'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { Button } from '@/gui_widgets/controls/Button'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { TextField } from '@/gui_widgets/controls/TextField'
import { buildOmniVideoRequest } from '@/jobs/flowSteps'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const tabs = ['new', 'yours'] as const

/** Changes a clip as a person says, in words that are new or have worked before. */
export function Panel() {
  const { newPrompt, yourPrompts } = useTexts('aicreate')
  const [tab, setTab] = useState<(typeof tabs)[number]>('new')
  const draft = draftOf(useFilmSession())
  const prompt = useValue(draft)
  const setPrompt = (text: string) => {
    // Writing to the notifier is enough: useValue above renders the panel again with the new text.
    draft.value = text
  }
  useEffect(() => {
    logScreenView('aivid_prompt')
    // Loading begins with the panel, not with the second tab, and nobody waits for it. The list
    // listens to the prompts and fills in when they arrive.
    void savedPrompts().loadSavedPrompts()
  }, [])
  const open = (next: typeof tab) => {
    // A tap on the tab that is open already must not count as a pick in the analytics.
    if (next === tab) return
    logAnalyticsEvent('aivid_tab_pick', { tab: next })
    setTab(next)
  }
  const use = (text: string) => {
    logAnalyticsEvent('aivid_saved_pick')
    setPrompt(text)
    setTab('new')
  }
  return (
    <ClipTool inWindow>
      {(clip) => (
        <>
          <Choices role="tablist" className={styles.tabs}>
            {tabs.map((one) => (
              <Chip key={one} role="tab" selected={one === tab} onClick={() => open(one)}>
                {one === 'new' ? newPrompt : yourPrompts}
              </Chip>
            ))}
          </Choices>
          {tab === 'new' ? <NewPrompt clip={clip} prompt={prompt} onPrompt={setPrompt} /> : <YourPrompts onUse={use} />}
        </>
      )}
    </ClipTool>
  )
}

interface NewPromptProps {
  clip: ClipToChange
  prompt: string
  onPrompt: (prompt: string) => void
}

function NewPrompt({ clip: { seconds, start }, prompt, onPrompt }: NewPromptProps) {
  const common = useTexts('common')
  const { describeTheEditForThisClip: hint } = useTexts('aicreate')
  const price = usePriceText({ kind: 'aiVideoEdit', seconds })
  // The field keeps the text as typed, while the buttons and the job go by the trimmed one. Three
  // spaces count as nothing, so both buttons stay disabled.
  const text = prompt.trim()
  const apply = () => {
    // The button is disabled just for empty text, so a prompt that is too long gets this far and
    // ends here, before anything is logged or started.
    if (!isPromptShortEnough(text)) return
    const values = { source: 'new' }
    logAnalyticsEvent('aivid_edit_gen', values)
    // The order carries the same seconds that the price on the button was worked out from. Change
    // both together, or the button names another price than the order implies.
    start({
      kind: 'aiVideoEdit',
      prompt: text,
      isOwnPrompt: true,
      told: { event: 'aivid_edit', values },
      steps: buildOmniVideoRequest(text),
      order: { seconds },
    })
  }
  return (
    <div className={styles.wish}>
      <TextField multiline value={prompt} onChange={onPrompt} placeholder={hint} aria-label={hint} />
      <div className={styles.buttons}>
        <Button disabled={!text} onClick={() => onPrompt('')}>
          {common.clear}
        </Button>
        <Button kind="next" price={price} disabled={!text} onClick={apply}>
          {common.apply}
        </Button>
      </div>
    </div>
  )
}

function YourPrompts({ onUse }: { onUse: (prompt: string) => void }) {
  const { noSavedPromptsYet, usePrompt } = useTexts('aicreate')
  const prompts = useValue(savedPrompts().prompts)
  // Holds the id and not the name, so two prompts with the same name stay apart. Selecting merely
  // reveals the button that uses the prompt.
  const [selected, setSelected] = useState<string | null>(null)
  if (!prompts.length) return <p className={styles.hint}>{noSavedPromptsYet}</p>
  return (
    <ul className={styles.saved}>
      {prompts.map(({ id, name, prompt }) => (
        <li key={id}>
          <button
            type="button"
            dir="auto"
            className={styles.prompt}
            aria-pressed={id === selected}
            onClick={() => setSelected(id)}
          >
            {name}
          </button>
          {id === selected && <Button onClick={() => onUse(prompt)}>{usePrompt}</Button>}
        </li>
      ))}
    </ul>
  )
}
