/*
 * Lets a person collect a short list of keywords as removable chips. The parent owns the list and
 * receives a complete new array on each change, while the half-typed text stays in local state.
 * Enter and the plus button share one `add` path, which leaves the rules about acceptable keywords
 * to `withKeyword`.
 */
import { useState } from 'react'
import styles from '@/features/portrait/logo_maker/KeywordChipsInput.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/**
 * Used by `withKeyword` and by the field's disabled state, so both stop at the same length.
 */
const mostKeywords = 5

/** The list with a typed keyword at its end; null when that adds nothing to it. */
export function withKeyword(keywords: readonly string[], typed: string): string[] | null {
  // Trimming comes before the checks, so " red " counts as a duplicate of "red". Case is kept:
  // "Red" and "red" are two keywords.
  const keyword = typed.trim()
  if (!keyword || keywords.includes(keyword) || keywords.length >= mostKeywords) return null
  // Copies instead of pushing, since the given array is the parent's state.
  return [...keywords, keyword]
}

interface KeywordChipsInputProps {
  keywords: readonly string[]
  onChange: (keywords: string[]) => void
}

/** Up to five keywords: typed one by one, removed with a tap. */
export function KeywordChipsInput({ keywords, onChange }: KeywordChipsInputProps) {
  const texts = useTexts('logomaker')
  const [typed, setTyped] = useState('')
  // A full list disables the field and hides the plus button; removing a chip enables both again.
  const isFull = keywords.length >= mostKeywords
  const add = () => {
    const next = withKeyword(keywords, typed)
    // A rejected keyword stays in the field, so it can be corrected. The field is emptied after a
    // successful add.
    if (!next) return
    onChange(next)
    setTyped('')
  }
  return (
    <div className={styles.keywords}>
      <TextField
        value={typed}
        onChange={setTyped}
        label={texts.keywordsLabel}
        placeholder={texts.addKeyword}
        disabled={isFull}
        onKeyDown={(event) => event.key === 'Enter' && add()}
        trailing={!isFull && <IconButton icon="plus" label={texts.addKeyword} size={36} onClick={add} />}
      />
      {keywords.length > 0 && (
        <div className={styles.chips}>
          {keywords.map((keyword) => (
            <button
              key={keyword}
              type="button"
              className={styles.chip}
              aria-label={texts.removeKeyword({ keyword })}
              onClick={() => onChange(keywords.filter((one) => one !== keyword))}
            >
              {keyword}
              <AppIcon icon="cancel" size={14} label="" />
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
