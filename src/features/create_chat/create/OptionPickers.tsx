/*
 * Supplies the controls for the creation options: a pill that opens choices, a switch between
 * picture and video, and one picker each for ratio, resolution and audio. None of them holds
 * state; the current value comes in and a pick goes out through a callback. The three pickers
 * share OptionTiles, which marks the chosen tile, ignores a tap on it, and logs a pick before
 * reporting it. Each picker adds its texts, its analytics event and the look of a tile.
 */
import type { ReactNode } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import styles from '@/features/create_chat/create/OptionPickers.module.css'
import { ratioPreviewSize } from '@/features/create_chat/create/options'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

interface AiCreateOptionPillProps {
  /**
   * Icon and label can each be left out: the audio pill has just an icon, the resolution pill just
   * a label. The spoken name is always there.
   */
  icon?: string
  label?: string
  /** What it sets, for people who do not see the icon. */
  name: string
  /** Whether its choices are open. */
  selected: boolean
  /**
   * The pill does not open anything itself; the owner decides and answers through selected.
   */
  onTap: () => void
}

/** Shows one option and opens its choices. */
export const AiCreateOptionPill = ({ icon, label, name, selected, onTap }: AiCreateOptionPillProps) => (
  <button
    type="button"
    className={styles.pill}
    aria-expanded={selected}
    aria-label={label ? `${name}: ${label}` : name}
    onClick={onTap}
  >
    {icon && <AppIcon icon={icon} size={18} label="" />}
    {label}
  </button>
)

/** Chooses between a picture and a video. */
export function AiCreateModeToggle({ isVideo, onChange }: { isVideo: boolean; onChange: (isVideo: boolean) => void }) {
  const texts = useTexts('common')
  // Draws one half of the switch; the parameter is the mode that this half stands for.
  const segment = (video: boolean) => (
    // biome-ignore lint/a11y/useSemanticElements: two segments of one switch
    <button
      type="button"
      role="radio"
      aria-checked={isVideo === video}
      className={styles.mode}
      onClick={() => {
        // A tap on the current mode must neither log a change nor send the options through
        // withMode again.
        if (isVideo === video) return
        logAnalyticsEvent('ac_mode_change', { mode: video ? 'video' : 'image' })
        onChange(video)
      }}
    >
      <AppIcon icon={video ? 'videoIcon' : 'imageIcon'} size={18} label="" />
      <span>{video ? texts.video : texts.image}</span>
    </button>
  )
  return (
    <Choices className={styles.toggle} role="radiogroup" aria-label={texts.select}>
      {segment(false)}
      {segment(true)}
    </Choices>
  )
}

/**
 * The parts that differ between the pickers. The pair returned by event is spread into the logging
 * call, so its order is the event's name, then its parameters.
 */
interface OptionTilesProps<T> {
  name: string
  options: readonly T[]
  value: T
  /** The analytics event of a choice, with its parameters. */
  event: (value: T) => [name: string, parameters: Record<string, string>]
  onPick: (value: T) => void
  /**
   * Draws the inside of a tile; the button around it, with its role and checked state, comes from
   * OptionTiles.
   */
  tile: (value: T) => ReactNode
  wordsOnly?: boolean
}

/**
 * Limited to strings and booleans because a value is compared with === and its text serves as the
 * key. The options must therefore differ from one another.
 */
function OptionTiles<T extends string | boolean>(props: OptionTilesProps<T>) {
  const { name, options, value, event, onPick, tile, wordsOnly } = props
  return (
    <Choices className={styles.tiles} role="radiogroup" aria-label={name}>
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a tile, not a small circle
        <button
          key={String(option)}
          type="button"
          role="radio"
          aria-checked={option === value}
          className={`${styles.tile} ${wordsOnly ? styles.word : ''}`}
          onClick={() => {
            // Picking the chosen value again changes nothing, so it is not logged as a pick
            // either.
            if (option === value) return
            logAnalyticsEvent(...event(option))
            onPick(option)
          }}
        >
          {tile(option)}
        </button>
      ))}
    </Choices>
  )
}

interface PickerProps<T> {
  options: readonly T[]
  value: T
  onPick: (value: T) => void
}

/**
 * The small shape in each tile takes its size from ratioPreviewSize, so 9:16 is drawn 13.5 wide
 * and 24 high.
 */
export const AiCreateRatioPicker = (props: PickerProps<string>) => (
  <OptionTiles
    {...props}
    name={useTexts('editor').ratio}
    event={(ratio) => ['ac_ratio_pick', { ratio }]}
    tile={(ratio) => (
      <>
        <span className={styles.preview} style={ratioPreviewSize(ratio)} />
        {ratio}
      </>
    )}
  />
)

export const AiCreateResolutionPicker = (props: PickerProps<string>) => (
  <OptionTiles
    {...props}
    wordsOnly
    name={useTexts('homepage').resolution}
    event={(res) => ['ac_res_pick', { res }]}
    tile={(resolution) => resolution}
  />
)

/**
 * Takes no options from outside, as the choice is always between on and off, with on first.
 */
export function AiCreateAudioPicker(props: Omit<PickerProps<boolean>, 'options'>) {
  const texts = useTexts('common')
  return (
    <OptionTiles
      {...props}
      options={[true, false]}
      name={useTexts('editor').audioLabel}
      event={(on) => ['ac_audio_change', { state: on ? 'on' : 'off' }]}
      tile={(on) => (
        <>
          <AppIcon icon={soundIcon(on)} size={26} label="" />
          <span className={styles.state}>{on ? texts.onLabel : texts.offLabel}</span>
        </>
      )}
    />
  )
}

/** The icon files are named after what a tap on them would do. */
export const soundIcon = (on: boolean): string => (on ? 'mute' : 'unmute')
