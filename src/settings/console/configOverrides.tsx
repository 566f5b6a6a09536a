/*
 * Lets a console user replace one remote configuration value by hand, or drop all replacements
 * after a warning. The current value decides the form: a boolean is answered by a tap on a chip, a
 * number or text is typed and saved. The dialog only hands back a value; storing it is left to the
 * function that opened it, which reports whether anything was set.
 */
import { useState } from 'react'
import {
  type ConfigValue,
  clearRemoteConfigOverrides,
  remoteConfigValueFor,
  setRemoteConfigOverride,
} from '@/app/storage/remoteConfig'
import { Button } from '@/gui_widgets/controls/Button'
import { ChipRow } from '@/gui_widgets/controls/ChipRow'
import { TextField } from '@/gui_widgets/controls/TextField'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf, useTexts } from '@/l10n/useTexts'

/** Asks for another value of a configuration key, in the kind that the key has. Answers whether one was set. */
export async function editConfigOverride(key: string): Promise<boolean> {
  // A key without a value is edited as text, because the type of this value picks the kind of
  // input.
  const value = remoteConfigValueFor(key) ?? ''
  const edited = await showAppDialog<ConfigValue>(<OverrideDialog name={key} value={value} />)
  // Compared with undefined, since false, 0 and an empty text are values that a person may choose;
  // undefined means that the dialog was left without one.
  if (edited === undefined) return false
  await setRemoteConfigOverride(key, edited)
  return true
}

/**
 * The answer comes once the clearing is finished, so a caller can wait for it before showing the
 * values again.
 */
export async function confirmClearOverrides(): Promise<boolean> {
  const sure = await showWarningConfirm(textsOf('common').clearAllOverrides)
  if (sure) await clearRemoteConfigOverrides()
  return sure
}

/** What was typed as a value of the same kind; nothing while it is none. */
function typedOverride(text: string, old: ConfigValue): ConfigValue | undefined {
  if (typeof old !== 'number') return text
  // Blanks around the digits are allowed: " -12 " gives -12, while "1.5", "1e3" and an empty field
  // give undefined, which shows the error and locks the save button.
  return /^[+-]?\d+$/.test(text.trim()) ? Number(text) : undefined
}

function OverrideDialog({ name, value }: { name: string; value: ConfigValue }) {
  const texts = useTexts('common')
  const close = useClose<ConfigValue>()
  const [text, setText] = useState(String(value))
  const typed = typedOverride(text, value)
  return (
    <PopupCard>
      <h2 className="textStyle10">{texts.editKey({ key: name })}</h2>
      {typeof value === 'boolean' ? (
        <ChipRow
          items={[true, false].map((choice) => ({
            label: String(choice),
            selected: choice === value,
            onTap: () => close(choice),
          }))}
        />
      ) : (
        <TextField
          label={name}
          value={text}
          inputMode={typeof value === 'number' ? 'numeric' : 'text'}
          error={typed === undefined ? 'A whole number' : null}
          onChange={setText}
        />
      )}
      <PopupActions>
        <Button onClick={() => close()}>{texts.cancel}</Button>
        {typeof value !== 'boolean' && (
          <Button kind="filled" disabled={typed === undefined} onClick={() => close(typed)}>
            {texts.save}
          </Button>
        )}
      </PopupActions>
    </PopupCard>
  )
}
