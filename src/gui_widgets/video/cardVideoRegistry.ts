import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import type { Player } from '@/platform/player'

interface Registration {
  /** The card that registered the player: a report of an older card changes nothing. */
  owner: object
  player: Player
  stop: Stop
}

/** Lets at most one card of a group play with sound. A card starts only when a person presses its button. */
export class CardVideoRegistry {
  readonly activeKey = new ValueNotifier<string | null>(null)
  /** Grows each time all players are dropped, so that cards build fresh views. */
  readonly generation = new ValueNotifier(0)
  readonly #players = new Map<string, Registration>()
  /** Was pressed before its player was there. */
  #wished: string | null = null

  /** The player of a card once it is ready, and null when it goes away. */
  register(key: string, owner: object, player: Player | null): void {
    const old = this.#players.get(key)
    if (!player) {
      if (old?.owner !== owner) return
      old.stop()
      this.#players.delete(key)
      return
    }
    old?.stop()
    const stop = player.state.listen(({ playing }) => {
      if (playing && this.#shouldStop(key, player)) this.pauseCardVideo(key)
    })
    this.#players.set(key, { owner, player, stop })
    if (key === this.#wished) this.toggle(key)
    else if (this.#shouldStop(key, player)) this.pauseCardVideo(key)
  }

  /** The card's button. A card whose player is not ready starts once it is. */
  toggle(key: string): void {
    const active = this.activeKey.value
    this.#wished = null
    if (active === key) {
      this.stopActiveCardVideo()
      return
    }
    if (active !== null) this.pauseCardVideo(active)
    const player = this.#players.get(key)?.player
    this.activeKey.value = player ? key : null
    if (!player) {
      this.#wished = key
      return
    }
    player.setVolume(1)
    player.play().catch((error) => {
      logWarning(`Failed to play video ${key}`, error)
      if (this.activeKey.value === key) this.activeKey.value = null
    })
  }

  stopActiveCardVideo(): void {
    this.#wished = null
    const active = this.activeKey.value
    if (active === null) return
    this.activeKey.value = null
    this.pauseCardVideo(active)
  }

  /** A video reached its end: its button shows play again. */
  endCardVideo(key: string): void {
    if (this.activeKey.value === key) this.activeKey.value = null
  }

  pauseCardVideo(key: string): void {
    const player = this.#players.get(key)?.player
    if (!player) return
    player.pause()
    player.setVolume(0)
    player.seek(0).catch((error) => logWarning(`Failed to pause video ${key}`, error))
  }

  resetCardVideos(): void {
    this.#forgetPlayers()
    this.generation.value++
  }

  dispose(): void {
    this.stopActiveCardVideo()
    this.#forgetPlayers()
  }

  #forgetPlayers(): void {
    for (const { stop } of this.#players.values()) stop()
    this.#players.clear()
  }

  /** Two cards of the same clip share one player: the active one keeps it running. */
  #shouldStop(key: string, player: Player): boolean {
    const active = this.activeKey.value
    return active !== key && (active === null || this.#players.get(active)?.player !== player)
  }
}

const groups = service(() => new Map<string, CardVideoRegistry>())

/** The registry that all cards of a named group share, on whichever page they stand. */
export function videoGroup(name: string): CardVideoRegistry {
  const all = groups()
  const group = all.get(name) ?? new CardVideoRegistry()
  all.set(name, group)
  return group
}
