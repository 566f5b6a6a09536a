/*
 * Gives each of three eye tools its own control for one face: colour swatches with an opacity
 * slider, or a slider for iris size or whitening. Each change becomes an edit that is previewed
 * through the session and remembered here, so that choosing another tool can make it permanent
 * before the controls start afresh. When the session stops previewing, the controls fall back to
 * no colour and zero.
 */
import { useState } from 'react'
import { ColorSwatches } from '@/editing/panels/ColorSwatches'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panel from '@/editing/panels/panels.module.css'
import type { FacePlace } from '@/engine/vision/visionEngine'
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import type { Asked } from '@/gui_editor/session/edits'
import { useSession } from '@/gui_editor/session/useSession'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

type SubTool = 'eyeColor' | 'eyeBallSize' | 'eyeWhiten'

/** How strong a new colour is, in percent. */
const firstOpacity = 66

export const Panel = () => <FaceToolPanel needs="eyes">{(face) => <EyeTools face={face} />}</FaceToolPanel>

function EyeTools({ face }: { face: FacePlace }) {
  const session = useSession()
  const common = useTexts('common')
  const texts = useTexts('editor')
  const [selected, setSelected] = useState<SubTool>('eyeColor')
  const { tool: open } = useValue(session.state)
  const [chosenColor, setColor] = useState<string | null>(null)
  const [opacity, setOpacity] = useState(firstOpacity)
  const [chosenValue, setValue] = useState(0)
  const [edit, setEdit] = useState<Asked | null>(null)
  // An edit is remembered here but the session no longer previews one, so the controls read as
  // untouched without their state having to be reset.
  const isUndone = edit !== null && !open?.previews
  const [color, value] = isUndone ? [null, 0] : [chosenColor, chosenValue]

  const preview = (next: Asked | null) => {
    setEdit(next)
    session.preview(next)
  }
  /** What was changed until now stays, and the next tool goes on from there. */
  const choose = (tool: SubTool) => {
    if (tool === selected) return
    // Needs both the edit and a running preview: an edit that no longer shows must not be made
    // just because the tool changes.
    if (edit && session.state.value.tool?.previews) void session.make(edit)
    setEdit(null)
    setSelected(tool)
    setColor(null)
    setOpacity(firstOpacity)
    setValue(0)
  }
  const paint = (next: string, percent: number) => {
    setColor(next)
    setOpacity(percent)
    // At 66 percent the edit gets 0.66. At 0 there is no edit, but the colour stays chosen, so its
    // slider stays too and can be raised again.
    preview(percent > 0 ? ['colorEyes', face, next, percent / 100] : null)
  }
  const slide = (next: number) => {
    setValue(next)
    const change = selected === 'eyeWhiten' ? 'whitenEyes' : 'enlargeIrises'
    preview(next > 0 ? [change, face, next / 100] : null)
  }
  return (
    <div className={panel.panel}>
      {selected === 'eyeColor' ? (
        <>
          {color && (
            <OptionSlider label={texts.opacity} value={opacity} onChange={(percent) => paint(color, percent)} />
          )}
          <ColorSwatches selected={color} onSelect={(next) => paint(next, opacity)} />
        </>
      ) : (
        <OptionSlider
          key={selected}
          label={selected === 'eyeWhiten' ? common.whiten : texts.irisSize}
          value={value}
          onChange={slide}
        />
      )}
      <OptionIconStrip
        selected={selected}
        onSelect={choose}
        options={[
          { key: 'eyeColor', icon: 'eyeColor', label: common.color },
          { key: 'eyeBallSize', icon: 'eyeBallSize', label: texts.irisSize },
          { key: 'eyeWhiten', icon: 'eyesWhiten', label: common.whiten },
        ]}
      />
    </div>
  )
}
