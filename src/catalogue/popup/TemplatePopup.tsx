import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { wait } from '@/app/logging/waits'
import { useScreenMetrics } from '@/app/screen'
import styles from '@/catalogue/popup/TemplatePopup.module.css'
import { TextField } from '@/gui_widgets/controls/TextField'
import { rootColorScheme } from '@/gui_widgets/theme/theme'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { preflightPage, type SlotBuilders } from '@/remote_ui/view/surfaceRequest'

export interface TemplatePopupRequest {
  /** What the button says, and what it costs; an empty price is free. */
  label: string
  credit: string
  /** What the person is asked to type, one field each. */
  inputs: readonly LocalizedText[]
  /** The template's picture or clip; it fills the room that it gets. */
  media: ReactNode
  /** Where the template's tile lies, seen from the popup. */
  pointer: 'down' | 'left'
  /** Given the typed texts in the order of the inputs, trimmed. */
  onGenerate: (texts: string[]) => void
}

interface Showing extends TemplatePopupRequest {
  texts: string[]
}

/** Below this height a popup above the strip would be too small to read. */
const lowScreen = 480

/** The choice of a tile is drawn before its popup comes. */
const pauseMs = 200

/** Spread on what belongs to the popup although it lies outside of it, such as the strip of templates. */
export const templatePopupGroup = { 'data-tap-group': 'popup_thumbnail_group' }

/** The popup beside the chosen template of a page. A page keeps one and draws it with `TemplatePopupView`. */
export class TemplatePopup {
  readonly showing = new ValueNotifier<Showing | null>(null)
  #generation = 0

  /** Shows the popup unless it is asked for again, or closed, in the meantime. */
  async renderRemoteSurface(request: TemplatePopupRequest): Promise<void> {
    const own = ++this.#generation
    this.showing.value = null
    await wait(pauseMs)
    if (own !== this.#generation) return
    const showing: Showing = { ...request, texts: request.inputs.map(() => '') }
    const passes = await preflightPage({ ...pageOf(showing), slots: slotsOf(showing) })
    if (own !== this.#generation) return
    if (passes) this.showing.value = showing
    else this.close()
  }

  close(): void {
    this.#generation++
    this.showing.value = null
  }

  generate({ texts, onGenerate }: Showing): void {
    const typed = texts.map((text) => text.trim())
    this.close()
    onGenerate(typed)
  }
}

const icon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_widgets' })

/** What a panel with a generate button reads. */
function generatePanelData(request: Pick<TemplatePopupRequest, 'label' | 'credit' | 'pointer' | 'inputs'>) {
  const { accent: button, white: label } = rootColorScheme()
  return {
    label: request.label,
    credit: request.credit,
    inputs: request.inputs.map((_, index) => ({ index })),
    pointer: request.pointer,
    colors: { button, label },
    icons: { done: icon('done'), lightning: icon('lightning') },
  }
}

const pageOf = (showing: Showing) => ({
  package: 'popup',
  page: 'template',
  data: { page: generatePanelData(showing) },
})

const slotsOf = (showing: Showing): SlotBuilders => ({
  media: () => showing.media,
  input: ({ index }) => <TemplateInput showing={showing} index={Number(index)} />,
})

function TemplateInput({ showing, index }: { showing: Showing; index: number }) {
  const [text, setText] = useState(showing.texts[index] ?? '')
  const label = resolveLanguageCode(showing.inputs[index] ?? {})
  return (
    <TextField
      value={text}
      placeholder={label}
      aria-label={label}
      onChange={(next) => {
        setText(next)
        showing.texts[index] = next
      }}
    />
  )
}

/** Draws the popup above the page that it stands in. A tap anywhere else closes it. */
export function TemplatePopupView({ popup }: { popup: TemplatePopup }) {
  const showing = useValue(popup.showing)
  const { keyboard } = useValue(platform().device.metrics)
  const { height } = useScreenMetrics()
  useEffect(() => {
    if (!showing) return
    const onPointerDown = ({ target }: PointerEvent) => {
      const { 'data-tap-group': group } = templatePopupGroup
      if (!(target instanceof Element && target.closest(`[data-tap-group=${group}]`))) popup.close()
    }
    document.addEventListener('pointerdown', onPointerDown)
    return () => document.removeEventListener('pointerdown', onPointerDown)
  }, [popup, showing])
  if (!showing) return null
  const style = { '--keyboard': `${keyboard}px`, '--screen': `${height}px` } as CSSProperties
  const above = keyboard
    ? styles.aboveKeyboard
    : height < lowScreen
      ? `${styles.centred} ${styles.low}`
      : styles.centred
  const side = showing.pointer === 'left' ? styles.side : above
  return (
    <div className={`${styles.layer} ${side}`} style={style}>
      <div className={styles.card} {...templatePopupGroup}>
        <RemoteSurfaceView
          {...pageOf(showing)}
          slots={slotsOf(showing)}
          actions={{ generate: () => popup.generate(showing) }}
          onNothing={() => popup.showing.value === showing && popup.close()}
        />
      </div>
    </div>
  )
}
