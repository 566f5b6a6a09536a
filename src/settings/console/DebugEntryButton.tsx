/*
 * Draws a floating button with the counts of warnings and errors and the credit balance, and tells
 * tap, long press and drag apart. Pointer down starts a timer and notes where the button was
 * gripped; a move beyond the slop or the end of the timer rules out a tap. The click that follows
 * pointer up opens the console only if the press still counts as a tap. The place is read from the
 * debug settings at first and written back after a drag.
 */
import { useRef, useState } from 'react'
import { logBook } from '@/app/logging/log'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { barServices } from '@/gui_widgets/bars/barServices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import styles from '@/settings/console/DebugEntryButton.module.css'
import { openDebugConsole } from '@/settings/console/debugMode'

/** Room that the button needs within the window. */
const side = 60
/** A finger that moved this far drags. */
const slopPx = 6
const longPressMs = 500

/**
 * The limit itself is still written out: with a limit of 99, 99 gives 99 and 100 gives 99+.
 */
const shortCount = (count: number, most: number) => (count > most ? `${most}+` : count)

/** Floats above every page while logging is on. A tap opens the console, a long press the log; it can be dragged. */
export function DebugEntryButton() {
  const warnings = useValue(logBook.warnings)
  const errors = useValue(logBook.errors)
  const credits = useValue(barServices().creditBalance) ?? 0
  const [place, setPlace] = useState(() => ({
    x: debugSettings().readCachedTyped('debugFabX', 'real') ?? 20,
    y: debugSettings().readCachedTyped('debugFabY', 'real') ?? 100,
  }))
  // The grip, which is the pointer's offset from the button's top left corner, and the state of
  // the press. It is a ref because changing it needs no redraw and the timer must see the current
  // press.
  const press = useRef({ x: 0, y: 0, isTap: true, timer: undefined as ReturnType<typeof setTimeout> | undefined })

  const down = (event: React.PointerEvent) => {
    // Keeps the moves coming to the button when the finger runs ahead of it.
    event.currentTarget.setPointerCapture(event.pointerId)
    clearTimeout(press.current.timer)
    const timer = setTimeout(() => {
      // Without this, the click after release would open the console on top of the log.
      press.current.isTap = false
      void openDebugConsole(true)
    }, longPressMs)
    // With the button at 20, 100 and the pointer at 45, 130 the grip is 25, 30. A later pointer at
    // 75, 140 then puts the button at 50, 110.
    press.current = { x: event.clientX - place.x, y: event.clientY - place.y, isTap: true, timer }
  }
  const move = (event: React.PointerEvent) => {
    // A mouse that hovers with no button down also sends moves.
    if (!event.buttons) return
    const x = event.clientX - press.current.x
    const y = event.clientY - press.current.y
    // A shift of 3 by 4 is 5 px and remains a tap. Once a drag has begun the test is skipped, as
    // the place follows the finger and the steps between moves are often smaller than the slop.
    if (press.current.isTap && Math.hypot(x - place.x, y - place.y) < slopPx) return
    clearTimeout(press.current.timer)
    press.current.isTap = false
    // Keeps the whole button inside the window: at a width of 390 the left edge can be 0 to 330.
    const within = (value: number, size: number) => clamp(value, 0, size - side)
    setPlace({ x: within(x, innerWidth), y: within(y, innerHeight) })
  }
  const up = () => {
    clearTimeout(press.current.timer)
    // A tap leaves the place as it was, so nothing is stored; opening the console is left to the
    // click handler.
    if (press.current.isTap) return
    void debugSettings().writeStored('debugFabX', place.x)
    void debugSettings().writeStored('debugFabY', place.y)
  }
  return (
    <button
      type="button"
      aria-label="Debug"
      className={styles.entry}
      style={{ left: place.x, top: place.y }}
      onPointerDown={down}
      onPointerMove={move}
      onPointerUp={up}
      onContextMenu={(event) => event.preventDefault()}
      onClick={() => {
        // A key press has no pointer before it.
        if (press.current.isTap) void openDebugConsole()
        // Made ready for the keyboard: after a drag or a long press, the next click may come from
        // a key, with no pointer down to reset the flag.
        press.current.isTap = true
      }}
    >
      <span className={styles.bug}>
        <AppIcon icon="bug" label="" />
      </span>
      <span className={styles.counts}>
        {warnings > 0 && <span className={styles.warnings}>{shortCount(warnings, 99)}</span>}
        {errors > 0 && <span className={styles.errors}>{shortCount(errors, 99)}</span>}
      </span>
      <span className={styles.credits}>★ {shortCount(credits, 9999)}</span>
    </button>
  )
}
