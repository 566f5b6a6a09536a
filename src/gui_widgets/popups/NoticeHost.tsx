/*
 * Draws the notices that the shared manager keeps as a list: a toast as one line, a banner as a
 * card around its own content. Nothing is taken off the list here: a button, a flick or a touch
 * elsewhere calls the manager's dismiss, which marks the notice as leaving and removes it a little
 * later, and the changed list is then drawn again. During a drag the card is styled directly
 * through a ref, so that a moving finger causes no rendering.
 */
import { useEffect, useRef } from 'react'
import { useScreenMetrics } from '@/app/screen'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/popups/NoticeHost.module.css'
import { type BannerPosition, type Notice, overlayNotices, spoken } from '@/gui_widgets/popups/notices'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Draws toasts and banners above every page. It is the one place from which screen readers hear news. */
export function NoticeHost() {
  const notices = useValue(overlayNotices().notices)
  // The count is part of the paragraph's key: the same text said twice makes a new element, a
  // change that a live region can report, where an unchanged one would stay silent.
  const { text, count } = useValue(spoken())
  return (
    <div className={styles.host} aria-live="polite">
      {text && (
        <p key={`said ${count}`} className="unseen">
          {text}
        </p>
      )}
      {notices.map((notice) =>
        notice.kind === 'toast' ? (
          <Toast key={notice.id} notice={notice} />
        ) : (
          <Banner key={notice.id} notice={notice} />
        ),
      )}
    </div>
  )
}

function Toast({ notice }: { notice: Notice & { kind: 'toast' } }) {
  const texts = useTexts('common')
  // A failure gets the alert role, which interrupts a screen reader; other toasts wait their turn
  // in the polite region.
  const failure = notice.type === 'error'
  return (
    <div
      role={failure ? 'alert' : undefined}
      className={`${styles.toast} ${notice.leaving ? styles.leaving : ''} textStyle11`}
    >
      <AppIcon icon={failure ? 'report' : 'done'} size={20} label="" className={failure ? styles.error : styles.info} />
      {notice.text}
      {failure && (
        <IconButton
          icon="cancel"
          iconSize={18}
          label={texts.dismiss}
          className={styles.close}
          onClick={() => overlayNotices().dismiss(notice.id)}
        />
      )}
    </div>
  )
}

/** From this way in pixels, or this speed in pixels per second, a banner that is let go leaves. */
const farEnough = 50
const fastEnough = 500

/** Whether a banner that is let go there leaves. A top one only leaves upwards, a bottom one downwards. */
export function leavesAfterDrag(position: BannerPosition, offset: number, speed: number): boolean {
  // Turns the way out into positive numbers: a top banner let go at -60 gives 60, more than 50,
  // and leaves, while one pulled down to 80 gives -80 and stays. Exactly 50 is not enough.
  const away = position === 'top' ? -1 : 1
  if (position === 'center') return Math.abs(offset) > farEnough || Math.abs(speed) > fastEnough
  return offset * away > farEnough || speed * away > fastEnough
}

function Banner({ notice }: { notice: Notice & { kind: 'banner' } }) {
  const { content, position, verticalOffset = 0, horizontalMargin = 30, untouchedMs } = notice.banner
  const { width, height } = useScreenMetrics()
  const card = useRef<HTMLDivElement>(null)
  // The press under way, or null between presses. As a ref it can change with each move without
  // drawing the banner again.
  const drag = useRef<{ y: number; lastY: number; lastTime: number; speed: number } | null>(null)

  // Waits untouchedMs, then lets the first touch outside the card dismiss the banner. It depends
  // on the id and not on the notice object, which the manager replaces when the banner starts to
  // leave. The cleanup covers both stages, the running timer and the listener.
  useEffect(() => {
    if (untouchedMs === undefined) return
    const leave = ({ target }: Event) => {
      if (!card.current?.contains(target as Node)) overlayNotices().dismiss(notice.id)
    }
    // Listening on window in the capture phase sees the touch even where an element further down
    // stops the event.
    const timer = setTimeout(() => window.addEventListener('pointerdown', leave, true), untouchedMs)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('pointerdown', leave, true)
    }
  }, [untouchedMs, notice.id])

  const move = (offset: number, smooth = false) => {
    // Pulled the wrong way, the card loses its transform and rests in its place: a top banner
    // follows a finger 30 pixels up, but not 30 down.
    const outwards = position === 'center' || (position === 'top' ? offset < 0 : offset > 0)
    if (!card.current) return
    card.current.style.transition = smooth ? 'transform 200ms' : ''
    card.current.style.transform = outwards ? `translateY(${offset}px)` : ''
  }
  const release = (event: React.PointerEvent) => {
    const from = drag.current
    // Cleared before anything else, so that later moves and a second up or cancel event find no
    // drag until the next press.
    drag.current = null
    if (!from) return
    if (leavesAfterDrag(position, event.clientY - from.y, from.speed)) overlayNotices().dismiss(notice.id)
    else move(0, true)
  }

  const classes = [styles.banner, styles[position], width > height && styles.wide, notice.leaving && styles.leaving]
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      style={{ '--margin': `${horizontalMargin}px`, '--offset': `${verticalOffset}px` } as React.CSSProperties}
    >
      <div
        ref={card}
        onPointerDown={(event) => {
          drag.current = { y: event.clientY, lastY: event.clientY, lastTime: event.timeStamp, speed: 0 }
        }}
        onPointerMove={(event) => {
          const now = drag.current
          if (!now) return
          const seconds = (event.timeStamp - now.lastTime) / 1000
          // Taken from the last two events only, sign included: 12 pixels up within 16 ms make
          // -750 pixels a second, past fastEnough. Events with the same time keep the earlier
          // speed, as there is nothing to divide by.
          if (seconds > 0) now.speed = (event.clientY - now.lastY) / seconds
          now.lastY = event.clientY
          now.lastTime = event.timeStamp
          // Taken over only once it moves, so that taps still reach the card's buttons.
          if (Math.abs(event.clientY - now.y) > 6) event.currentTarget.setPointerCapture(event.pointerId)
          move(event.clientY - now.y)
        }}
        onPointerUp={release}
        onPointerCancel={release}
      >
        {content}
      </div>
    </div>
  )
}
