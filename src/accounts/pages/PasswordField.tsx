/*
 * Wraps TextField with a button that switches between hidden and readable text. Every new field
 * starts hidden.
 */
import { useState } from 'react'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { useTexts } from '@/l10n/useTexts'

/** A field whose text is hidden until the person wants to see it. */
export function PasswordField(props: Omit<React.ComponentProps<typeof TextField>, 'type' | 'trailing'>) {
  const texts = useTexts('common')
  const [shown, setShown] = useState(false)
  // Order counts around the spread: a caller can replace the autoComplete above it, as the form
  // does for new passwords, but not the type and the typing aids below it.
  return (
    <TextField
      autoComplete="current-password"
      {...props}
      type={shown ? 'text' : 'password'}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      trailing={
        <IconButton
          icon={shown ? 'eyeOff' : 'eye'}
          size={32}
          iconSize={20}
          label={shown ? texts.hidePassword : texts.showPassword}
          onClick={() => setShown(!shown)}
        />
      }
    />
  )
}
