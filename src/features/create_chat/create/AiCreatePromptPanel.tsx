/*
 * Lays out the prompt box, the buttons for inspiration and creating, the style tiles and the
 * examples in one column. The form, the price and the catalogues come in as props and each action
 * goes back through a callback, so the parent stays the one owner of what will be asked for.
 * Whether the style tiles are expanded is the one thing kept here.
 */
import { useState } from 'react'
import { Inspirations } from '@/catalogue/inspirations/Inspirations'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { AiCreatePromptBox } from '@/features/create_chat/create/AiCreatePromptBox'
import styles from '@/features/create_chat/create/AiCreatePromptPanel.module.css'
import type { CreateOptions } from '@/features/create_chat/create/options'
import { StyleTileGrid } from '@/features/create_chat/create/StyleTileGrid'
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { useTexts } from '@/l10n/useTexts'

interface AiCreatePromptPanelProps {
  prompt: string
  onPrompt: (prompt: string) => void
  options: CreateOptions
  onOptions: (options: CreateOptions) => void
  /** The price as text; empty when it is free. */
  credit: string
  /**
   * Disables the button; onCreate is called without another check, so this has to cover each
   * reason not to begin.
   */
  canCreate: boolean
  onCreate: () => void
  onInspire: () => void
  /**
   * With an empty list the grid is left out altogether.
   */
  styles: readonly MediaItem[]
  /**
   * An index into styles, not an id.
   */
  selectedStyle: number
  onSelectStyle: (index: number) => void
  /**
   * The first section alone is shown; an empty list passes undefined on to Inspirations.
   */
  examples: readonly ContentSection[]
  onPickExample: (example: MediaItem) => void
}

/** Stands beside the results on wide screens: the prompt, the styles and examples. */
export function AiCreatePromptPanel(props: AiCreatePromptPanelProps) {
  // The props are not taken apart here, since a local named styles would hide the imported style
  // sheet.
  const texts = useTexts('aicreate')
  const { create } = useTexts('common')
  // Separate from the page's own state for its sheet, so creating does not fold the tiles here.
  const [expanded, setExpanded] = useState(false)
  return (
    <div className={styles.panel}>
      <h2 className={`textStyle06 ${styles.heading}`}>
        <KitText align="center">{texts.generateImages}</KitText>
      </h2>
      <AiCreatePromptBox
        prompt={props.prompt}
        onPrompt={props.onPrompt}
        options={props.options}
        onOptions={props.onOptions}
        fieldHeight={140}
      />
      <div className={styles.buttons}>
        <Button icon="bulb" onClick={props.onInspire}>
          {texts.inspiration}
        </Button>
        <Button kind="next" icon="apply" price={props.credit} disabled={!props.canCreate} onClick={props.onCreate}>
          {create}
        </Button>
      </div>
      {props.styles.length > 0 && (
        <StyleTileGrid
          items={props.styles}
          selected={props.selectedStyle}
          onSelect={props.onSelectStyle}
          rows={3}
          expanded={expanded}
          onExpanded={setExpanded}
        />
      )}
      <Inspirations section={props.examples[0]} onPick={props.onPickExample} />
    </div>
  )
}
