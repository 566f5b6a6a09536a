import type { FilmPlayer, PlayerState } from '@/engine/film/types'
import { ValueNotifier } from '@/platform/notifier'

/** For tests: plays nothing. Those that want to know what it was shown put spies in place of its functions. */
export function fakePlayer() {
  const [state, position] = [new ValueNotifier<PlayerState>('ready'), new ValueNotifier(0)]
  return {
    state,
    position,
    broken: new ValueNotifier<readonly string[]>([]),
    mount: () => () => {},
    show: () => {},
    seek: () => {},
    play: () => {
      state.value = 'playing'
    },
    pause: () => {
      state.value = 'paused'
    },
    close: async () => {},
  } satisfies FilmPlayer
}
