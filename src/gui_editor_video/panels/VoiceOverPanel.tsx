/*
 * Turns touches of one microphone button into recordings by a VoiceRecorder that the panel keeps
 * for its whole life. A tap begins with a countdown and the next one ends it; a longer press
 * begins without a countdown and ends when it is let go. For one touch, press, letGo and tap run
 * in this order and share the hold ref to tell the two ways apart. Mounting asks for the
 * microphone, and unmounting ends the recording.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import panels from '@/editing/panels/panels.module.css'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import styles from '@/gui_editor_video/panels/sound.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { VoiceRecorder } from '@/gui_editor_video/sound/VoiceRecorder'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { showAccessSheet } from '@/media/pick/AccessSheet'
import { useValue } from '@/platform/notifier'

/** A press that lasts so long records for as long as it lasts. */
const holdMs = 350

/** Records a voice while the film plays. */
export function Panel() {
  const texts = useTexts('video')
  const { tapOrHoldToRecord } = useTexts('editor')
  const session = useFilmSession()
  // Made by the initializer, so later renders do not make another recorder.
  const [recorder] = useState(() => new VoiceRecorder(session))
  const state = useValue(recorder.state)
  const count = useValue(recorder.count)
  const takes = useValue(recorder.takes)
  const isRecording = state === 'recording'
  // A ref, since the timer changes it between renders and the click after a press has to see that.
  const hold = useRef<{ timer: ReturnType<typeof setTimeout>; isHeld: boolean } | null>(null)

  useEffect(() => {
    let isOpen = true
    void platform()
      .permissions.request('microphone')
      .then((status) => {
        // Who answers late may be busy with another tool.
        if (status !== 'permanentlyDenied' || !isOpen) return
        // Only a permanent refusal closes the tool; after another answer it stays open.
        void session.abort()
        void showAccessSheet('microphone')
      })
    const drops = session.drops.listen(() => void recorder.drop())
    return () => {
      isOpen = false
      drops()
      // Otherwise a press that is still down when the panel closes would begin a recording
      // afterwards.
      clearTimeout(hold.current?.timer)
      void recorder.end()
    }
  }, [session, recorder])

  const press = () => {
    // While the recorder is busy a press sets no timer, and the tap that follows ends the work.
    if (recorder.state.value !== 'idle') return
    const timer = setTimeout(() => {
      // The ref is filled right after the timer is set, so it is there when the timer fires.
      hold.current!.isHeld = true
      void recorder.begin({ counts: false })
    }, holdMs)
    hold.current = { timer, isHeld: false }
  }
  const letGo = () => {
    // Let go after 200 ms, the timer never fires and the click counts as a tap. Let go after 500
    // ms, the recording has been running since 350 ms and ends here.
    clearTimeout(hold.current?.timer)
    if (hold.current?.isHeld) void recorder.end()
  }
  const tap = () => {
    // The click also comes after a long press, which letGo has already ended; without this it
    // would count as one more tap. A click from the keyboard has no press before it and is a tap.
    const wasHeld = hold.current?.isHeld
    hold.current = null
    if (wasHeld) return
    // A tap during the countdown ends it as well, since only idle begins anew.
    if (recorder.state.value === 'idle') void recorder.begin({ counts: true })
    else void recorder.end()
  }
  return (
    <div className={panels.panel}>
      <div className={styles.voice}>
        <IconButton
          icon={filmIcon('undoProcess')}
          label={texts.takeBackVoice}
          disabled={state === 'idle' ? !takes.length : !isRecording}
          onClick={() => (isRecording ? void recorder.cancel() : recorder.takeBack())}
        />
        <button
          type="button"
          className={styles.microphone}
          aria-pressed={isRecording}
          aria-label={isRecording ? texts.tapToStop : texts.voiceOver}
          onPointerDown={press}
          onPointerUp={letGo}
          onPointerCancel={letGo}
          onContextMenu={(event) => event.preventDefault()}
          onClick={tap}
        >
          <Level recorder={recorder} />
          {state === 'opening' || state === 'ending' ? (
            <ProgressRing size={24} stroke={3} />
          ) : state === 'counting' ? (
            <span key={count} className={styles.count}>
              {count}
            </span>
          ) : (
            <AppIcon icon={filmIcon('microphone')} size={24} label="" />
          )}
        </button>
        <p role="status" className={styles.hint}>
          {isRecording ? texts.tapToStop : state === 'counting' ? texts.startsIn({ count }) : tapOrHoldToRecord}
        </p>
      </div>
    </div>
  )
}

/** A ring that grows with the voice. */
function Level({ recorder }: { recorder: VoiceRecorder }) {
  // Read here and not in the panel, so that a change of level renders only the ring. A level of
  // 0.4 gives a scale of 1.2.
  const level = useValue(recorder.level)
  return <span className={styles.level} style={{ scale: 1 + level * 0.5 }} />
}
