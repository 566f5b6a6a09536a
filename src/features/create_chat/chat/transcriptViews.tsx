/*
 * Draws the parts of a chat page: message bubbles, the row that waits for a reply, suggestion
 * chips, the strip of attachments and the prompt field. None of them keeps chat state: what they
 * show comes in through props, and each tap or keystroke goes back out through a callback. A
 * change therefore becomes visible only when the parent renders again with new props.
 */
import type { Ref } from 'react'
import type { ChatMessage } from '@/features/create_chat/chat/messages'
import type { ChatSuggestion } from '@/features/create_chat/chat/suggestions'
import styles from '@/features/create_chat/chat/transcriptViews.module.css'
import { Chip } from '@/gui_widgets/controls/Chip'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { jobProgress } from '@/jobs/jobProgress'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { useTexts } from '@/l10n/useTexts'

/**
 * Text and media are each left out when empty, so a message of pictures alone has no blank
 * paragraph. Paths serve as React keys, so one message must not list the same path twice.
 */
export const MessageBubble = ({ message: { isAgent, text, imagePaths } }: { message: ChatMessage }) => (
  <div className={`${styles.bubble} ${isAgent ? '' : styles.own}`}>
    {imagePaths.length > 0 && (
      <div className={styles.media}>
        {imagePaths.map((path) => (
          <span key={path} className={styles.thumb}>
            <MediaImage src={path} fit="cover" radius={12} autoPlay={false} />
          </span>
        ))}
      </div>
    )}
    {text && (
      <p className={styles.text} dir="auto">
        {text}
      </p>
    )}
  </div>
)

interface PendingReplyRowProps {
  /**
   * Chooses only the waiting text, and only until the job runs late.
   */
  isVideo: boolean
  /** Nothing while the backend has no job yet. */
  jobOf: () => JobRecord | undefined
  /**
   * Reachable only once `jobOf` returns a job, since before that there is nothing to cancel.
   */
  onCancel: () => void
}

/** Stands where the reply will be, and tells how far it is. */
export function PendingReplyRow({ isVideo, jobOf, onCancel }: PendingReplyRowProps) {
  const texts = useTexts('io')
  const { cancel } = useTexts('common')
  const now = useSeconds()
  // Asked again on each render, so a job that appears later brings its progress and the cancel row
  // with it.
  const job = jobOf()
  // Stays undefined without a job; the row then shows the ordinary waiting text. The ring gets a
  // share only if the job also has an `expectedEnd`.
  const progress = job && jobProgress(job, now)
  return (
    <>
      <div className={`${styles.bubble} ${styles.pending}`}>
        <ProgressRing size={22} stroke={2} share={job?.expectedEnd && progress?.share} />
        {progress?.late ? texts.aLittleLonger : isVideo ? texts.workingOnYourVideo : texts.workingOnYourPhoto}
      </div>
      {job && <ActionRow icon="cancel" label={cancel} onTap={onCancel} />}
    </>
  )
}

interface ActionRowProps {
  icon: IconSource
  label: string
  onTap: () => void
}

/** What can be done about the last turn. */
export const ActionRow = ({ icon, label, onTap }: ActionRowProps) => (
  <button type="button" className={styles.action} onClick={onTap}>
    <AppIcon icon={icon} size={16} label="" />
    {label}
  </button>
)

interface SuggestionChipsProps {
  suggestions: readonly ChatSuggestion[]
  /**
   * Gets the label as it was shown, in the resolved language, beside the suggestion that holds the
   * prompt.
   */
  onPick: (suggestion: ChatSuggestion, label: string) => void
}

/**
 * Keys are positions because ids need not be unique: `parseSuggestions` gives every entry without
 * an id an empty one.
 */
export const SuggestionChips = ({ suggestions, onPick }: SuggestionChipsProps) => (
  <div className={styles.chips}>
    {suggestions.map((one, index) => {
      const label = resolveLanguageCode(one.label)
      return (
        <Chip key={index} onClick={() => onPick(one, label)}>
          {label}
        </Chip>
      )
    })}
  </div>
)

interface AttachmentStripProps {
  paths: readonly string[]
  /** Absent while nothing can be removed. */
  onRemove?: (path: string) => void
}

/** What the next turn works on, beside the shown result. */
export function AttachmentStrip({ paths, onRemove }: AttachmentStripProps) {
  // Renamed because `delete` is a reserved word and cannot name a variable.
  const { delete: remove } = useTexts('common')
  return (
    <div className={styles.strip}>
      {paths.map((path) => (
        <span key={path} className={styles.item}>
          <MediaImage src={path} fit="cover" radius={10} autoPlay={false} />
          {onRemove && (
            <button type="button" className={styles.remove} aria-label={remove} onClick={() => onRemove(path)}>
              <AppIcon icon="cancel" size={12} label="" />
            </button>
          )}
        </span>
      ))}
    </div>
  )
}

interface PromptFieldProps {
  ref?: Ref<HTMLTextAreaElement>
  /**
   * The field is controlled: typed text stays only if `onChange` leads to a new `value`.
   */
  value: string
  onChange: (value: string) => void
  onFocus: () => void
  /**
   * Called on Enter even for blank text, so the receiver has to check whether sending is possible.
   */
  onSubmit: () => void
}

/** Grows with its text. Enter sends; with Shift it begins a new line. */
export function PromptField({ ref, value, onChange, onFocus, onSubmit }: PromptFieldProps) {
  const { describeYourChange } = useTexts('aichat')
  return (
    <textarea
      ref={ref}
      className={styles.prompt}
      rows={1}
      value={value}
      dir="auto"
      enterKeyHint="send"
      placeholder={describeYourChange}
      aria-label={describeYourChange}
      onChange={(event) => onChange(event.currentTarget.value)}
      onFocus={onFocus}
      onKeyDown={(event) => {
        // While a word is being composed, Enter only confirms it.
        if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
        // Without this the textarea would also insert a line break for the same key press.
        event.preventDefault()
        onSubmit()
      }}
    />
  )
}
