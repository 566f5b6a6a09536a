import { useEffect, useMemo } from 'react'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'

/** Plays a part of the film for whoever tries a sound. When the controls close, the playhead is back where it was. */
export function useListening(): { readonly begin: number; play(from: number, to: number): void; stop(): void } {
  const session = useFilmSession()
  const listening = useMemo(() => {
    const begin = session.playhead.value
    return {
      begin,
      play: (from: number, to: number) => session.player.play({ from, to }),
      stop() {
        session.player.pause()
        session.seek(begin)
      },
    }
  }, [session])
  useEffect(() => listening.stop, [listening])
  return listening
}
