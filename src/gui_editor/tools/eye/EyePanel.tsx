import { useState } from 'react'
import type { FacePlace } from '@/engine/vision/visionEngine'
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import { OptionIconStrip } from '@/gui_editor/panels/OptionIconStrip'
import { OptionSlider } from '@/gui_editor/panels/OptionSlider'
import panel from '@/gui_editor/panels/panels.module.css'
import type { Edit } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/eye/EyePanel.module.css'
import { Choices } from '@/gui_widgets/controls/Choices'
import { useTexts } from '@/l10n/useTexts'

type SubTool = 'eyeColor' | 'eyeBallSize' | 'eyeWhiten'

const colors = [
  '#8ab6d6',
  '#3f7fbf',
  '#2c4f8f',
  '#7fa88a',
  '#3f8f5f',
  '#8a9a4a',
  '#c09a4a',
  '#a8702f',
  '#6f4526',
  '#3f2a1c',
  '#8f9aa3',
  '#8a6fb0',
]
/** How strong a new colour is, in percent. */
const firstOpacity = 67

export const Panel = () => <FaceToolPanel needs="eyes">{(face) => <EyeTools face={face} />}</FaceToolPanel>

function EyeTools({ face }: { face: FacePlace }) {
  const session = useSession()
  const common = useTexts('common')
  const texts = useTexts('editor')
  const [selected, setSelected] = useState<SubTool>('eyeColor')
  const [color, setColor] = useState<string | null>(null)
  const [opacity, setOpacity] = useState(firstOpacity)
  const [value, setValue] = useState(0)
  const [edit, setEdit] = useState<Edit | null>(null)

  const preview = (next: Edit | null) => {
    setEdit(() => next)
    session.preview(next)
  }
  /** What was changed until now stays, and the next tool goes on from there. */
  const choose = (tool: SubTool) => {
    if (tool === selected) return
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
    preview(percent > 0 ? (vision) => vision.colorEyes(face, next, percent / 100) : null)
  }
  const slide = (next: number) => {
    setValue(next)
    const change: Edit =
      selected === 'eyeWhiten'
        ? (vision) => vision.whitenEyes(face, next / 100)
        : (vision) => vision.enlargeIrises(face, next / 100)
    preview(next > 0 ? change : null)
  }
  return (
    <div className={panel.panel}>
      {selected === 'eyeColor' ? (
        <>
          {color && (
            <OptionSlider label={texts.opacity} value={opacity} onChange={(percent) => paint(color, percent)} />
          )}
          <Choices role="radiogroup" className={styles.colors} aria-label={common.color}>
            {colors.map((one, index) => (
              // biome-ignore lint/a11y/useSemanticElements: the row moves between its buttons
              <button
                key={one}
                type="button"
                role="radio"
                className={styles.color}
                style={{ background: one }}
                aria-checked={one === color}
                aria-label={`${common.color} ${index + 1}`}
                onClick={() => paint(one, opacity)}
              />
            ))}
          </Choices>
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
