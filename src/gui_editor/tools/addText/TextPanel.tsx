/*
 * Lets a person write texts on the picture and choose a font for the selected one. The presets
 * load first; then one model holds the items, the selection and the typing state. The text boxes
 * and the font strip both work on that model, and its notifier renders the panel again. Texts that
 * are not blank go to the session as layers to be placed at confirm, and the model serves as the
 * editor's history while the panel is open.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { logError } from '@/app/logging/log'
import { useChosenInMiddle } from '@/editing/panels/middle'
import panels from '@/editing/panels/panels.module.css'
import { fontFamilies } from '@/engine/text/fonts'
import { sampleOf, scriptOf } from '@/engine/text/scripts'
import { useEditor } from '@/gui_editor/session/useSession'
import { layerOf } from '@/gui_editor/text/drawText'
import { loadFontsFor, loadOnceByKey } from '@/gui_editor/text/fonts'
import { TextBox } from '@/gui_editor/text/TextBox'
import { isBlank, TextItemsModel } from '@/gui_editor/text/textBoxes'
import { differentIn, loadTextStyles, lookOf, type TextStylePreset } from '@/gui_editor/text/textStyles'
import styles from '@/gui_editor/tools/addText/TextPanel.module.css'
import { KitText } from '@/gui_widgets/controls/KitText'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Writes texts on the picture, in a choice of fonts. */
export function Panel() {
  const [presets, setPresets] = useState<readonly TextStylePreset[] | null>(null)
  useEffect(() => {
    // Loading can outlast the panel, so a late answer is dropped once this is set.
    let closed = false
    void stylesToOffer().then((loaded) => !closed && setPresets(loaded))
    return () => {
      closed = true
    }
  }, [])
  return presets ? <Texts presets={presets} /> : <ProgressRing className={panels.waiting} />
}

async function stylesToOffer(): Promise<TextStylePreset[]> {
  try {
    const loaded = await loadTextStyles()
    // The first text stands in the first font; the others may come while a person looks at them.
    if (loaded[0]) await loadOnceByKey(loaded[0].name)
    return loaded
  } catch (error) {
    logError('Error loading text overlay configs', error)
    // An empty list, unlike null, ends the waiting: the panel opens with a hint in place of fonts.
    // A failure to load the first font lands here too, and then no preset is offered.
    return []
  }
}

function Texts({ presets }: { presets: readonly TextStylePreset[] }) {
  const { session, overlay, stage, setOwnHistory } = useEditor()
  const { fonts, fontsNotThere } = useTexts('editor')
  // Made once, so later renders keep the same items. The session must already show a picture at
  // this moment, and without presets the model starts with null for a style.
  const [model] = useState(() => new TextItemsModel(presets[0] ?? null, session.shown.value!))
  const { items, selected, typing } = useValue(model.changes)

  useEffect(() => {
    setOwnHistory(model)
    return () => setOwnHistory(null)
  }, [model, setOwnHistory])
  // With nothing selected the last text decides. Its script settles both the sample letters and
  // which presets are offered; without a script the sample is Aa.
  const script = scriptOf((model.selected ?? items.at(-1))?.text ?? '')
  const sample = script ? sampleOf[script] : 'Aa'
  const offered = useMemo(() => differentIn(script, presets), [script, presets])
  useEffect(() => {
    for (const { name } of offered) void loadFontsFor(sample, name)
  }, [offered, sample])
  useEffect(() => {
    // Blank texts get no layer. The others are handed over as a function, so they are drawn for
    // the size that it is called with, and Promise.all keeps them in the order of the items
    // whichever is ready first. When no text is left, a preview that is there is withdrawn.
    const texts = items.filter((item) => !isBlank(item))
    if (texts.length)
      session.keepAtConfirm(async ({ width, height }) => [
        'placeImages',
        await Promise.all(texts.map((item) => layerOf(item, Math.max(width, height)))),
      ])
    else if (session.state.value.tool?.previews) session.preview(null)
  }, [session, items])
  // The path of an event is fixed when it is sent, so something inside the overlay that was
  // removed by the tap still counts as inside. A look at where the target is now would take it for
  // a tap beside the texts.
  useEffect(() => {
    // A tap beside all texts lets go of the selected one.
    const letGo = (event: MouseEvent) => {
      // What was tapped may have gone with the tap.
      if (!event.composedPath().includes(overlay!)) model.finish()
    }
    stage?.addEventListener('click', letGo)
    return () => stage?.removeEventListener('click', letGo)
  }, [overlay, stage, model])

  const style = model.selected?.style
  // Compared by look and not by identity, since the text may have a preset that is not among those
  // offered for this script. An offered one that looks the same then shows as pressed.
  const chosen = style && offered.find((one) => lookOf(script, one) === lookOf(script, style))
  const strip = useRef<HTMLDivElement>(null)
  useChosenInMiddle(strip, chosen)
  return (
    <div className={panels.panel}>
      {items.map((item) => (
        <TextBox key={item.key} model={model} item={item} selected={item.key === selected} typing={typing} />
      ))}
      {presets.length === 0 && <p className={panels.hint}>{fontsNotThere}</p>}
      <div ref={strip} className={styles.fonts} role="toolbar" aria-label={fonts}>
        {offered.map((preset) => (
          <button
            key={preset.id}
            type="button"
            className={styles.font}
            aria-pressed={preset === chosen}
            // The keyboard stays open.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => {
              // The last text takes the font if none is selected, so there must be at least one
              // item here.
              if (!model.selected) model.select(items.at(-1)!.key)
              model.change({ style: preset })
              model.settle()
            }}
          >
            <span
              className={styles.sample}
              style={{ fontFamily: fontFamilies(sample, preset.name), ...coloursOf(preset) }}
            >
              {sample}
            </span>
            <KitText maxLines={1}>{preset.displayName}</KitText>
          </button>
        ))}
      </div>
    </div>
  )
}

/**
 * Without a primary colour the falsy value spreads to nothing, and an outline colour is left out
 * as well. The stroke is painted before the fill, so the outline does not cover the inside of the
 * letters.
 */
const coloursOf = ({ primaryColour, outlineColour }: TextStylePreset) =>
  primaryColour && {
    color: primaryColour,
    ...(outlineColour && { WebkitTextStroke: `0.16em ${outlineColour}`, paintOrder: 'stroke fill' }),
  }
