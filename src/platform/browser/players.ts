/*
 * Plays videos through an element of the page. A path becomes a URL, the element loads until its
 * length is known, and only then is it wrapped as a player. Events of the element, and a timer
 * while it plays, copy its state into a notifier. What the caller wants is kept apart from what
 * the element does, so that playing survives a move between hosts and a refusal of sound.
 */
import { pictureOf } from '@/platform/browser/picture'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'
import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import type { Player, Players } from '@/platform/player'

/** Positions are told this often while a video plays: smooth enough for a slider, cheap enough for many players. */
const positionEveryMs = 100

export function openPlayers(files: Pick<Files, 'url'>): Players {
  return { open: async (path) => openPlayer(await files.url(path)) }
}

function openPlayer(url: string): Promise<Player> {
  const video = document.createElement('video')
  Object.assign(video, { playsInline: true, preload: 'auto', disableRemotePlayback: true, src: url })
  return new Promise((resolve, reject) => {
    video.onerror = () => {
      const unknown = video.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED
      reject(
        new PlatformError(
          unknown ? 'unsupported' : 'bad-media',
          `The video cannot be played${video.error?.message ? `: ${video.error.message}` : ''}`,
        ),
      )
    }
    video.onloadedmetadata = async () => {
      // An error during this search rejects first, since `onerror` is still set; the resolve after
      // it then changes nothing.
      if (!Number.isFinite(video.duration)) await findDuration(video)
      video.onerror = null
      resolve(playerOf(video))
    }
  })
}

/** A recording that was cut off names no length. The browser learns it at the end of the file. */
async function findDuration(video: HTMLVideoElement): Promise<void> {
  // The browser limits the time to the end of the file. Going back to 0 lets playing begin at the
  // start.
  await seekTo(video, Number.MAX_SAFE_INTEGER)
  await seekTo(video, 0)
}

/**
 * Resolves on a failure too, and when `close` empties the element, which would otherwise leave a
 * waiting seek pending for good.
 */
function seekTo(video: HTMLVideoElement, seconds: number): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      video.removeEventListener('seeked', done)
      video.removeEventListener('error', done)
      video.removeEventListener('emptied', done)
      resolve()
    }
    video.addEventListener('seeked', done)
    video.addEventListener('error', done)
    video.addEventListener('emptied', done)
    video.currentTime = seconds
  })
}

function playerOf(video: HTMLVideoElement): Player {
  let wanted = false
  let volume = 1
  let stopWaiting = () => {}

  const read = () => ({
    playing: !video.paused && !video.ended,
    ended: video.ended,
    position: video.currentTime,
    duration: video.duration,
    width: video.videoWidth,
    height: video.videoHeight,
  })
  const state = new ValueNotifier(read())
  const update = () => {
    const next = read()
    // `read` makes a new object each time, so the fields are compared and an unchanged state keeps
    // its object.
    const changed = Object.entries(next).some(([name, value]) => state.value[name as keyof typeof next] !== value)
    if (changed) state.value = next
  }
  let ticker: ReturnType<typeof setInterval> | undefined
  // `update` comes first, as the timer depends on the new state. Clearing the old timer keeps it
  // to one at most.
  const follow = () => {
    update()
    clearInterval(ticker)
    if (state.value.playing) ticker = setInterval(update, positionEveryMs)
  }
  for (const event of ['play', 'pause', 'ended', 'seeked', 'resize', 'durationchange'])
    video.addEventListener(event, follow)

  const play = async () => {
    wanted = true
    try {
      await video.play()
    } catch (cause) {
      const { name } = cause as Error
      if (name === 'AbortError') return // paused or closed meanwhile
      if (name !== 'NotAllowedError') throw new PlatformError('bad-media', 'The video cannot be played', { cause })
      // Somebody may have paused it before the refusal was told.
      if (!wanted) return
      // Sound is refused before the first touch: begin without, and let that touch bring it.
      video.muted = true
      stopWaiting = onFirstTouch(() => {
        // The volume is read at the touch: one set to 0 since the refusal stays silent.
        video.muted = volume === 0
      })
      await video.play().catch(() => {})
    }
  }
  const picture = pictureOf(video, () => {
    // Moving the element pauses it. One that has ended is left alone, since playing would start it
    // over.
    if (wanted && !video.ended) void play().catch(() => {})
  })
  return {
    mount: picture.mount,
    state,
    play,
    pause() {
      // Without this, a refusal told later or a move to another host would start the video again.
      wanted = false
      video.pause()
    },
    async seek(seconds) {
      await seekTo(video, clamp(seconds, 0, video.duration))
      update()
    },
    setVolume(next) {
      volume = clamp(next)
      video.volume = volume
      // An iPhone keeps the volume to itself, but lets a page be silent.
      video.muted = volume === 0
    },
    setLooping(on) {
      video.loop = on
    },
    close() {
      wanted = false
      stopWaiting()
      clearInterval(ticker)
      picture.remove()
      // Without a source, `load` lets go of the file and ends a play or seek that still waits.
      video.removeAttribute('src')
      video.load()
    },
  }
}

function onFirstTouch(action: () => void): () => void {
  const events = ['pointerup', 'keydown'] as const
  // Removing works only with the same capture flag as adding. The first event of either kind ends
  // both.
  const stop = () => {
    for (const event of events) removeEventListener(event, once, true)
  }
  const once = () => {
    stop()
    action()
  }
  for (const event of events) addEventListener(event, once, true)
  return stop
}
