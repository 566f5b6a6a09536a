/*
 * Draws the prompt field, a bar of option pills below it, and a panel with the choices of the pill
 * that was tapped last. Prompt and options belong to the parent: a change goes out through
 * onPrompt or onOptions and shows here once it comes back as props. The box itself remembers just
 * which panel is open and which one was drawn last. Through onChoices the parent hears when the
 * panel opens or closes, so that it can make room.
 */
import { useEffect, useState } from 'react'
import styles from '@/features/create_chat/create/AiCreatePromptBox.module.css'
import {
  AiCreateAudioPicker,
  AiCreateModeToggle,
  AiCreateOptionPill,
  AiCreateRatioPicker,
  AiCreateResolutionPicker,
  soundIcon,
} from '@/features/create_chat/create/OptionPickers'
import { type CreateOptions, ratiosFor, resolutionsFor, withMode } from '@/features/create_chat/create/options'
import { useTexts } from '@/l10n/useTexts'

type Panel = 'ratio' | 'resolution' | 'audio'

interface AiCreatePromptBoxProps {
  prompt: string
  onPrompt: (prompt: string) => void
  options: CreateOptions
  /**
   * Takes the whole set of options, not just the part that changed.
   */
  onOptions: (options: CreateOptions) => void
  /** Height of the field for the prompt. */
  fieldHeight?: number
  /** Told when a row of choices opens below the field, and when it closes. */
  onChoices?: (open: boolean) => void
}

/** Where a person writes what they want to see, and sets how it is made. */
export function AiCreatePromptBox(props: AiCreatePromptBoxProps) {
  const { prompt, onPrompt, options, onOptions, fieldHeight = 100, onChoices } = props
  const texts = useTexts('aicreate')
  const { resolution: resolutionName, describeYourVideo } = useTexts('homepage')
  const names = { ratio: useTexts('editor').ratio, resolution: resolutionName }
  const { audioLabel } = useTexts('editor')
  const [open, setOpen] = useState<Panel | null>(null)
  // What was open last stays drawn while the panel closes.
  const [shown, setShown] = useState<Panel>('ratio')
  const { isVideo, ratio, resolution, audio } = options
  const toggle = (panel: Panel) => {
    // A second tap on the same pill closes its panel; a tap on another pill switches over without
    // closing first.
    setOpen(open === panel ? null : panel)
    setShown(panel)
  }
  // Merges one changed field into the options. A change of mode goes through withMode instead,
  // because ratio and resolution may have to change with it.
  const set = (change: Partial<CreateOptions>) => onOptions({ ...options, ...change })
  // Pictures have no audio choices, so a switch to pictures while the audio panel is drawn falls
  // back to the ratios.
  const panel = shown === 'audio' && !isVideo ? 'ratio' : shown
  // The state itself stays at 'audio' after a switch to pictures; it just counts as closed, and
  // the panel opens again when the person returns to video.
  const isOpen = open !== null && (open !== 'audio' || isVideo)
  // Also runs after the first render, with false. A parent should pass a stable function, such as
  // a state setter, or this runs again after each of its renders.
  useEffect(() => onChoices?.(isOpen), [isOpen, onChoices])
  return (
    <div className={styles.box}>
      <textarea
        className={styles.prompt}
        style={{ blockSize: fieldHeight }}
        value={prompt}
        dir="auto"
        enterKeyHint="done"
        placeholder={isVideo ? describeYourVideo : texts.describeTheImageYouWantToCreate}
        aria-label={texts.promptLabel}
        onChange={(event) => onPrompt(event.currentTarget.value)}
      />
      <div className={styles.options}>
        <div className={styles.bar}>
          <AiCreateOptionPill
            icon="ratio"
            name={names.ratio}
            label={ratio}
            selected={open === 'ratio'}
            onTap={() => toggle('ratio')}
          />
          <AiCreateOptionPill
            name={names.resolution}
            label={resolution}
            selected={open === 'resolution'}
            onTap={() => toggle('resolution')}
          />
          {isVideo && (
            <AiCreateOptionPill
              icon={soundIcon(audio)}
              name={audioLabel}
              selected={open === 'audio'}
              onTap={() => toggle('audio')}
            />
          )}
          <AiCreateModeToggle isVideo={isVideo} onChange={(video) => onOptions(withMode(options, video))} />
        </div>
        <div className={`${styles.panel} ${isOpen ? styles.open : ''}`}>
          <div>
            {panel === 'ratio' && (
              <AiCreateRatioPicker options={ratiosFor(isVideo)} value={ratio} onPick={(next) => set({ ratio: next })} />
            )}
            {panel === 'resolution' && (
              <AiCreateResolutionPicker
                options={resolutionsFor(isVideo)}
                value={resolution}
                onPick={(next) => set({ resolution: next })}
              />
            )}
            {panel === 'audio' && <AiCreateAudioPicker value={audio} onPick={(on) => set({ audio: on })} />}
          </div>
        </div>
      </div>
    </div>
  )
}
