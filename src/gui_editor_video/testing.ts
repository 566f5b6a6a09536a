/*
 * Sets up what tests of the film editor need: a player without media, whose state they can watch,
 * and a film session in a freshly created project. The player is handed to the session, so a test
 * that keeps hold of it sees what the session asks of it.
 */
import { vi } from 'vitest'
import type { VideoProjectDocument } from '@/engine/film/film'
import type { FilmPlayer, PlayerState } from '@/engine/film/types'
import { openResults } from '@/gui_editor_video/results/FilmResults'
import { resultKinds } from '@/gui_editor_video/results/resultKinds'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { ValueNotifier } from '@/platform/notifier'
import { HeldProject } from '@/projects/heldProject'
import { createProject } from '@/projects/projectFolder'

/** Plays nothing, but remembers what it was shown. */
export function fakePlayer() {
  const [state, position] = [new ValueNotifier<PlayerState>('ready'), new ValueNotifier(0)]
  return {
    state,
    position,
    seenMs: 0,
    broken: new ValueNotifier<readonly string[]>([]),
    mount: () => () => {},
    show: vi.fn<FilmPlayer['show']>(),
    seek: vi.fn<FilmPlayer['seek']>(),
    // Only the state changes, and at once; the position stays where it is until a test sets it.
    play: () => {
      state.value = 'playing'
    },
    pause: () => {
      state.value = 'paused'
    },
    close: async () => {},
  }
}

/** Opens a film in a project of its own. */
export async function openedFilm(film: VideoProjectDocument, player: FilmPlayer): Promise<FilmSession> {
  const folder = await createProject({ feature: 'videoEdit' })
  // The given film is the only step in the history, hence at 0.
  return HeldProject.open(folder, 'videoEdit', async (project) => {
    const session = new FilmSession(project, { all: [film], at: 0 }, player)
    openResults(session, resultKinds)
    return session
  })
}
