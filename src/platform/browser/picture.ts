import type { Picture } from '@/platform/camera'
import type { Stop } from '@/platform/notifier'

type Source = HTMLVideoElement | HTMLCanvasElement

interface Place {
  host: HTMLElement
  copy: HTMLCanvasElement | null
}

/** How a picture fills its host, which may set `--fit` or turn the picture as a whole. */
const fill = 'display:block;width:100%;height:100%;object-fit:var(--fit,contain)'

/**
 * Shows one element at several places: the first host gets the element itself, further ones a canvas with a copy of each
 * frame. When the first one lets go, the next takes the element over. `onMoved` is told then, since a video stops when it
 * changes its place.
 */
export function pictureOf(element: Source, onMoved: () => void = () => {}): Picture & { remove(): void } {
  const places: Place[] = []
  let stopCopying: Stop | null = null
  element.style.cssText += fill

  const copyFrame = () => {
    for (const place of places) if (place.copy) drawCopy(element, place.copy, place.host)
  }
  const arrange = () => {
    const [first, ...others] = places
    if (first && element.parentElement !== first.host) {
      first.copy?.remove()
      first.copy = null
      first.host.append(element)
      onMoved()
    }
    if (!first) element.remove()
    for (const place of others) {
      if (place.copy) continue
      place.copy = document.createElement('canvas')
      place.copy.style.cssText = fill
      place.host.append(place.copy)
      drawCopy(element, place.copy, place.host)
    }
    if (others.length) stopCopying ??= onEachFrame(element, copyFrame)
    else {
      stopCopying?.()
      stopCopying = null
    }
  }
  return {
    mount(host): Stop {
      const place: Place = { host, copy: null }
      places.push(place)
      arrange()
      return () => {
        const index = places.indexOf(place)
        if (index < 0) return
        places.splice(index, 1)
        place.copy?.remove()
        arrange()
      }
    },
    remove() {
      for (const { copy } of places.splice(0)) copy?.remove()
      arrange()
    },
  }
}

/** No larger than its host shows it: copies are mostly small. */
function drawCopy(element: Source, copy: HTMLCanvasElement, host: HTMLElement): void {
  const [width, height] =
    element instanceof HTMLVideoElement ? [element.videoWidth, element.videoHeight] : [element.width, element.height]
  if (!width || !height) return
  const shown = Math.max(host.clientWidth, host.clientHeight) * devicePixelRatio || Infinity
  const scale = Math.min(1, shown / Math.min(width, height))
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
  if (copy.width !== size.width || copy.height !== size.height) Object.assign(copy, size)
  const context = copy.getContext('2d')!
  // Also where the next frame is transparent.
  context.globalCompositeOperation = 'copy'
  context.drawImage(element, 0, 0, size.width, size.height)
}

export function onEachFrame(element: Source, action: () => void): Stop {
  // A video tells its new frames, so that a paused one costs nothing.
  const video = element instanceof HTMLVideoElement && 'requestVideoFrameCallback' in element ? element : null
  let request = 0
  const next = () => {
    request = video ? video.requestVideoFrameCallback(frame) : requestAnimationFrame(frame)
  }
  const frame = () => {
    next()
    // A frame is still told when its stream has just been changed for another, which shows nothing yet.
    if (!video || video.readyState >= video.HAVE_CURRENT_DATA) action()
  }
  next()
  return () => (video ? video.cancelVideoFrameCallback(request) : cancelAnimationFrame(request))
}
