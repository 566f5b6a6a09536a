import { TextField } from '@/gui_widgets/controls/TextField'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

interface TemplateInputsProps {
  /** What a template asks a person to write. */
  inputs: readonly LocalizedText[]
  /** What stands in the fields, in their order. */
  texts: readonly string[]
  onChange: (texts: string[]) => void
  /** Puts the keyboard into the first one. */
  focuses?: boolean
}

/** A field for each text that a template needs. */
export const TemplateInputs = ({ inputs, texts, onChange, focuses = false }: TemplateInputsProps) =>
  inputs.map((input, index) => {
    const label = resolveLanguageCode(input)
    return (
      <TextField
        key={index}
        value={texts[index]!}
        placeholder={label}
        aria-label={label}
        autoFocus={focuses && index === 0}
        onChange={(text) => onChange(texts.with(index, text))}
      />
    )
  })
