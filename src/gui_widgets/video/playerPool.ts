/*
 * Lends out one shared video player per file key and counts its holders. A request takes a live
 * player, joins a running creation, waits out a disposal or creates anew, and a creation reserves
 * a decoder slot before it opens the file. The entry for the key holds the shared state: `creator`
 * is set while the player is on its way, `disposer` while it is going. A release that leaves no
 * holder starts a short idle timer, whereas an eviction disposes at once. Both end in the same
 * disposal, which tells the views, closes the player and wakes one waiting place.
 */
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { TimeoutRunner } from '@/app/logging/runner'
import { awaitRunnerResult, wait } from '@/app/logging/waits'
import { mediaSource } from '@/app/storage/mediaSource'
import { CodecSlotManager } from '@/gui_widgets/video/codecSlots'
import { ended, isLivePlayer, type PooledPlayerEntry } from '@/gui_widgets/video/pooledEntry'
import { PlatformError } from '@/platform/errors'
import { Notifier } from '@/platform/notifier'
import type { Platform } from '@/platform/platform'
import type { Player } from '@/platform/player'

/** A released player stays open this long, so that a list that scrolls back finds it ready. */
const idleMs = 2000
/**
 * Covers the wait for a slot and all retries too, not just the opening of the file.
 */
const creationSeconds = 60
const disposalSeconds = 20
/**
 * Counted after the first failure, so one creation opens a file at most four times.
 */
const retries = 3

/**
 * A request that joins a running creation gets the player with the options of the request that
 * started it.
 */
export interface PlayerOptions {
  autoplay: boolean
  looping: boolean
  muted: boolean
}

/**
 * The one place where short clips get their players. Places that show the same file share one player; a device decodes
 * only a few videos at a time, so players nobody looks at make room for new ones.
 */
export class VideoPlayerPool {
  readonly entries: PooledPlayerEntry[] = []
  /** Players that arrive after their request gave up, until they are closed. */
  readonly pendingAbandoned = new Set<Promise<void>>()
  /** Keys whose player is being taken away. Views let go of it before it closes. */
  readonly evictedKeys = new Notifier<string>()
  readonly #capacityWaiters: (() => void)[] = []
  /**
   * Gets the pool itself rather than copies, so its counts follow `entries` and `pendingAbandoned`
   * as they change.
   */
  readonly #slots = new CodecSlotManager(this)

  constructor(private readonly platform: Platform) {
    platform.files.changes.listen((changes) => {
      for (const { path } of changes) if (this.findLivePlayerEntry(path)) void this.evictPooledController(path)
    })
  }

  /**
   * Also finds entries whose player is still being opened or is closing. Check `isLivePlayer`
   * before using the player.
   */
  findLivePlayerEntry(key: string): PooledPlayerEntry | undefined {
    return this.entries.find((entry) => entry.key === key && !entry.disposed)
  }

  isPooledVideoReady(key: string): boolean {
    const entry = this.findLivePlayerEntry(key)
    return entry !== undefined && isLivePlayer(entry)
  }

  /** The player that the pool already holds for this file, with one more holder. */
  tryRetainExisting(key: string): Player | null {
    const entry = this.findLivePlayerEntry(key)
    return entry && isLivePlayer(entry) ? this.#retain(entry) : null
  }

  /**
   * The shared player of a file, opened if need be; null when there is none now. A player that was open already keeps
   * its state. Whoever gets one calls `releasePooledController` once.
   */
  async acquireVideoPlayer(key: string, options: PlayerOptions): Promise<Player | null> {
    const waiter = {}
    let entry = this.findLivePlayerEntry(key)
    if (!entry) {
      entry = {
        key,
        player: null,
        refCount: 0,
        visibility: new Map(),
        createdAt: 0,
        creator: null,
        disposer: null,
        waiters: new Set(),
        disposed: false,
        idleTimer: undefined,
      }
      // Added before anything is awaited, so a second request for the same key finds this entry
      // and joins its creation instead of opening another player.
      this.entries.push(entry)
    }
    try {
      if (isLivePlayer(entry)) return this.#retain(entry)
      // A closing entry still has its player for a moment, but that one must not be handed out.
      if (entry.disposer) return await this.#afterDisposal(entry, options)
      // An entry whose creation failed stays in the list without player or creator, and is used
      // again here.
      return await (entry.creator
        ? this.#awaitCreation(entry, entry.creator, options, waiter)
        : this.#create(entry, options, waiter))
    } catch (error) {
      logError(`Unexpected error in getOrCreate for ${key}`, error)
      entry.waiters.delete(waiter)
      return null
    }
  }

  async releasePooledController(key: string): Promise<void> {
    const entry = this.findLivePlayerEntry(key)
    if (!entry) return logWarning(`Attempted to release non-existent controller: ${key}`)
    // The disposal sets `refCount` to 0 itself, so there is nothing left to count down.
    if (entry.disposer) {
      await ended(entry.disposer)
      return
    }
    if (entry.refCount === 0) return logWarning(`Attempted to release controller with no references: ${key}`)
    entry.refCount--
    this.#scheduleIdleDisposal(entry)
  }

  /** Takes the player of a file away now, whoever holds it. */
  async evictPooledController(key: string): Promise<void> {
    const entry = this.findLivePlayerEntry(key)
    if (!entry) return
    clearTimeout(entry.idleTimer)
    if (entry.disposer) return ended(entry.disposer)
    if (entry.refCount > 0 || entry.waiters.size > 0)
      logWarning(
        `Evicting controller with active references/waiters: ${key} (refCount: ${entry.refCount}, waiters: ${entry.waiters.size})`,
      )
    await this.#dispose(entry, `evict_${key}`)
  }

  reportViewVisibility(key: string, view: object, value: number): void {
    this.findLivePlayerEntry(key)?.visibility.set(view, value)
  }

  forgetViewVisibility(view: object): void {
    for (const entry of this.entries) entry.visibility.delete(view)
  }

  /**
   * With view A at 1 and view B at 0, B gets true and A gets false.
   */
  isSeenElsewhere(key: string, view: object): boolean {
    const views = this.findLivePlayerEntry(key)?.visibility ?? []
    return [...views].some(([other, value]) => other !== view && value > 0)
  }

  /** Wakes `wake` when a player goes away: one waiter for each, first come, first served. */
  addCapacityWaiter(wake: () => void): void {
    this.#capacityWaiters.push(wake)
  }

  removeCapacityWaiter(wake: () => void): void {
    const index = this.#capacityWaiters.indexOf(wake)
    if (index >= 0) this.#capacityWaiters.splice(index, 1)
  }

  #retain(entry: PooledPlayerEntry): Player | null {
    clearTimeout(entry.idleTimer)
    // Resetting the field matters as well as stopping the timer: the slot manager takes an entry
    // with a timer for one that nobody holds and evicts it first.
    entry.idleTimer = undefined
    entry.refCount++
    return entry.player
  }

  /**
   * `key` is passed separately when the entry may already be gone. The request then starts over
   * from the beginning.
   */
  async #afterDisposal(entry: PooledPlayerEntry | undefined, options: PlayerOptions, key = entry!.key) {
    if (entry?.disposer) await ended(entry.disposer)
    await wait(50)
    return this.acquireVideoPlayer(key, options)
  }

  async #create(entry: PooledPlayerEntry, options: PlayerOptions, waiter: object): Promise<Player | null> {
    const { key } = entry
    entry.waiters.add(waiter)
    const runner = new TimeoutRunner<Player | null>(`create_${key}`, creationSeconds)
    entry.creator = runner
    // Runs as a promise of its own, so a timeout ends the waiting but not the opening, and a
    // player that arrives late can still be closed.
    const creation = this.#openWithRetries(key, options)
    let late = false
    try {
      const player = await runner.run(
        async () => {
          const player = await creation
          if (!player || late) return null
          // The entry was evicted while its player was being opened. Nobody could find the player
          // there, so it is closed.
          if (entry.disposed) {
            this.#releaseAbandonedPlayer(key, creation)
            return null
          }
          // Stored before anybody who waits for this creation goes on: they count themselves on top.
          entry.player = player
          entry.refCount = 1
          // Decides between players of equal rank: the one opened first is evicted first.
          entry.createdAt = Date.now()
          return player
        },
        () => {
          late = true
          this.#releaseAbandonedPlayer(key, creation)
          return null
        },
      )
      return player ?? null
    } finally {
      entry.waiters.delete(waiter)
      entry.creator = null
    }
  }

  async #awaitCreation(
    entry: PooledPlayerEntry,
    creator: TimeoutRunner<Player | null>,
    options: PlayerOptions,
    waiter: object,
  ): Promise<Player | null> {
    const { key } = entry
    entry.waiters.add(waiter)
    try {
      let player: Player | null | undefined
      try {
        player = await awaitRunnerResult(creator)
      } catch (error) {
        logWarning(`Awaited video controller creation failed for ${key}`, error)
        logAnalyticsEvent('vpool_wait_fail', { path: key })
        return null
      }
      // Looked up again, because the entry may have been evicted during the wait.
      const live = this.findLivePlayerEntry(key)
      if (!live || live.disposer) return await this.#afterDisposal(live, options, key)
      return player ? this.#retain(entry) : null
    } finally {
      entry.waiters.delete(waiter)
      // If the creator released the player while this request still waited, that release started
      // no timer because of the waiter. It is made up for here, and does nothing if the player was
      // retained.
      this.#scheduleIdleDisposal(entry)
    }
  }

  async #openWithRetries(key: string, options: PlayerOptions): Promise<Player | null> {
    if (!(await this.#slots.reserveSlot(key))) {
      logWarning(`Failed to reserve codec slot for ${key}`)
      return null
    }
    // Asked for after the slot, so a request that waits for a slot does not take up one of the few
    // creation places.
    await this.#slots.beginCreation()
    try {
      // Without `await` a rejection would bypass the catch, and the creation place would be given
      // back before the opening is over.
      return await this.#open(key, options)
    } catch (error) {
      return await this.#retry(key, options, error)
    } finally {
      this.#slots.endCreation()
    }
  }

  /** A device that is out of decoders says so only when one is opened: other players make room, and it is tried again. */
  async #retry(key: string, options: PlayerOptions, firstError: unknown): Promise<Player | null> {
    // These errors concern the file itself, so evicting other players would not help.
    if (firstError instanceof PlatformError && (firstError.code === 'not-found' || firstError.code === 'bad-media')) {
      logWarning(`Controller creation failed for ${key}`, firstError)
      return null
    }
    for (let attempt = 1; attempt <= retries; attempt++) {
      // Unlike a reservation, this takes even a player on the screen when nothing cheaper is left.
      const candidate = this.#slots.pickEvictionCandidate()
      if (!candidate) {
        logWarning(`Controller creation failed for ${key} (no eviction candidate)`, firstError)
        return null
      }
      await this.evictPooledController(candidate.key)
      // Waits 500, 750 and then 1000 ms.
      await wait(500 + 250 * (attempt - 1))
      try {
        return await this.#open(key, options)
      } catch (error) {
        const next = attempt < retries ? ', retrying...' : ' (final attempt)'
        logWarning(`Controller creation attempt ${attempt} failed for ${key}${next}`, error)
      }
    }
    return null
  }

  async #open(key: string, { autoplay, looping, muted }: PlayerOptions): Promise<Player> {
    const place = await mediaSource().locate(key)
    const { files, players, device } = this.platform
    if (!place.includes('://') && !files.has(place) && !files.bundled(place))
      throw new PlatformError('not-found', `Video file does not exist: ${key}`)
    const player = await players.open(place)
    player.setLooping(looping)
    player.setVolume(muted ? 0 : 1)
    if (autoplay && device.lifecycle.value === 'resumed') await player.play()
    return player
  }

  #scheduleIdleDisposal(entry: PooledPlayerEntry): void {
    if (!isLivePlayer(entry) || entry.refCount > 0 || entry.waiters.size > 0) return
    // Paused at once, though it stays open until the timer ends.
    entry.player?.pause()
    clearTimeout(entry.idleTimer)
    entry.idleTimer = setTimeout(() => {
      entry.idleTimer = undefined
      if (isLivePlayer(entry) && entry.refCount === 0) void this.#dispose(entry, `dispose_${entry.key}`)
    }, idleMs)
  }

  async #dispose(entry: PooledPlayerEntry, name: string): Promise<void> {
    const disposer = new TimeoutRunner(name, disposalSeconds)
    // Set before the views are told: one that asks for the file again right away is made to wait
    // instead of getting the closing player.
    entry.disposer = disposer
    await disposer.run(async () => {
      this.evictedKeys.notify(entry.key)
      // Views that let go now draw their poster first.
      await wait(16)
      entry.refCount = 0
      entry.disposed = true
      entry.waiters.clear()
      if (entry.player) this.#close(entry.key, entry.player)
      entry.player = null
      this.entries.splice(this.entries.indexOf(entry), 1)
      // Called after the entry has left the list, when its slot already counts as free.
      this.#capacityWaiters.shift()?.()
    })
    entry.disposer = null
  }

  #close(key: string, player: Player): void {
    try {
      player.pause()
      player.close()
    } catch (error) {
      logWarning(`Error disposing controller for ${key}`, error)
    }
  }

  #releaseAbandonedPlayer(key: string, creation: Promise<Player | null>): void {
    const release = creation
      .then(
        (player) => {
          if (!player) return
          logWarning(`Controller for ${key} finished creating after the pool gave up on it; disposing it`)
          this.#close(key, player)
        },
        (error) => logWarning(`Releasing the abandoned controller for ${key} failed`, error),
      )
      .finally(() => this.pendingAbandoned.delete(release))
    // Until it is closed, the late player counts towards the slots in use.
    this.pendingAbandoned.add(release)
  }
}

export const videoPlayerPool = service(({ platform }) => new VideoPlayerPool(platform))
