import { textsOf } from '@/l10n/useTexts'

// Anchored at its start only: a keyboard often leaves a blank after an address.
const emailPattern = /^[a-zA-Z0-9!#$%&'*+\-./=?^_`{|}~,]+@[a-zA-Z0-9-]+\.[a-zA-Z]+/
const shortestPassword = 8
const shortestName = 3
const characterClasses = [/[A-Z]/, /[a-z]/, /[!@#$%^&*(),.?":{};|<>\\/_-]/]

/** What is wrong with an address; null for a good one and for one that is not typed yet. */
export const validateEmail = (text: string): string | null =>
  text === '' || emailPattern.test(text) ? null : textsOf('common').invalidEmail

/** What is wrong with a password. Who signs in is asked for its length only: it was chosen by the rules of its day. */
export function validatePassword(text: string, { requireCharacterClasses = true } = {}): string | null {
  if (text === '') return null
  if (text.length < shortestPassword) return textsOf('common').passwordTooShort
  if (requireCharacterClasses && !characterClasses.every((one) => one.test(text)))
    return textsOf('common').passwordTooWeakSeeRules
  return null
}

/** What is wrong with the name that somebody chooses; null for a good one and for one that is not typed yet. */
export const validateName = (text: string): string | null =>
  text === '' || text.trim().length >= shortestName ? null : textsOf('common').nameTooShort

const reviewAccounts = new Set(
  (import.meta.env?.VITE_REVIEW_ACCOUNTS ?? '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean),
)

/** Accounts of store reviewers, a build setting: they sign in with a password and need no mailbox. */
export const isReviewAccountEmail = (email: string): boolean => reviewAccounts.has(email.trim().toLowerCase())
