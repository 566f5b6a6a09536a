import { validateEmail, validatePassword } from '@/accounts/emailRules'
import type { FormField } from '@/accounts/pages/AccountForm'
import { sentenceCase } from '@/accounts/sentenceCase'
import type { TextSet } from '@/l10n/textSet'

type Texts = TextSet<'common'>

/** Beside a password the address is what password managers call the user name. */
export const emailField = (texts: Texts, autoComplete: 'username' | 'email'): FormField => ({
  name: 'email',
  label: sentenceCase(texts.email),
  type: 'email',
  autoComplete,
  check: validateEmail,
  missing: texts.invalidEmail,
})

/** For somebody who has a password. */
export const passwordField = (texts: Texts): FormField => ({
  name: 'password',
  label: texts.password,
  type: 'password',
  autoComplete: 'current-password',
  check: (value) => validatePassword(value, { requireCharacterClasses: false }),
  missing: texts.passwordTooShort,
})

/** For somebody who chooses one. */
export const newPasswordField = (texts: Texts, label = texts.password): FormField => ({
  name: 'password',
  label,
  type: 'password',
  autoComplete: 'new-password',
  check: (value) => validatePassword(value),
  missing: texts.passwordTooShort,
})
