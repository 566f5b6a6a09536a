/*
 * Builds a full-screen ad from five pictures in a modal dialog. Loading decodes them all first, so
 * showing has nothing left to wait for. Showing reports a payment of zero and, for a rewarded ad,
 * starts the timer of the reward. When the dialog closes, that timer is cancelled and the
 * dismissal reported.
 */
import type { Ad, AdEvent, Ads } from '@/platform/ads'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'
import { Notifier } from '@/platform/notifier'

const background = 'assets/otherapps/collageOnboardingBackground.png'
const pictures = ['avatar2', 'editor1', 'avatar3'].map((name) => `assets/onboarding/hero/${name}.png`)
const logo = 'assets/otherapps/collageLogo.png'

/**
 * Drives both the ring's animation and the reward timer, so the ring is full about when the reward
 * comes.
 */
const rewardAfterMs = 5000
/**
 * The ring's circumference: 132 / 2π gives a radius of about 21, which with half the stroke of 2
 * just fits the 44-unit view box. The dash is equally long, so moving its offset from 132 to 0
 * draws the circle once.
 */
const ringLength = 132

const style = `
  dialog.house { border: 0; padding: 0; margin: 0; width: 100vw; height: 100dvh; max-width: none; max-height: none;
    background: #4b2382 center / cover; place-content: center; justify-items: center; gap: 32px; overflow: hidden; outline: 0; }
  dialog.house[open] { display: grid; }
  dialog.house .collage { display: grid; grid: 1fr 1fr / 1.25fr 1fr; gap: 10px; width: min(76vw, 52vh); aspect-ratio: 1;
    padding: 10px; border-radius: 28px; background: #fff6ea; box-shadow: 0 24px 60px rgb(0 0 0 / .35); rotate: -3deg; }
  dialog.house .collage img { width: 100%; height: 100%; min-height: 0; object-fit: cover; border-radius: 20px; }
  dialog.house .collage img:first-child { grid-row: span 2; }
  dialog.house .logo { width: 72px; border-radius: 18px; }
  dialog.house button { position: absolute; inset-block-start: calc(16px + env(safe-area-inset-top)); inset-inline-end: 16px;
    width: 44px; height: 44px; padding: 0; border: 0; border-radius: 50%; background: rgb(0 0 0 / .45); color: #fff; }
  dialog.house svg { display: block; fill: none; stroke: #fff; stroke-width: 1.75; stroke-linecap: round; }
  dialog.house circle { stroke-width: 2; stroke-dasharray: ${ringLength}; rotate: -90deg; transform-origin: center;
    animation: house-wait ${rewardAfterMs}ms linear forwards; }
  @keyframes house-wait { from { stroke-dashoffset: ${ringLength} } to { stroke-dashoffset: 0 } }`

/** No ad network serves this app: a full-screen view of our own collage app stands in, and earns nothing. */
export function openAds(files: Pick<Files, 'url'>): Ads {
  return {
    async load(format) {
      // Promise.all keeps this order, and houseAd relies on it: 0 to 2 are the collage, 3 the
      // logo, 4 the background. One picture that fails rejects the whole load.
      const images = await Promise.all([...pictures, logo, background].map((path) => loadImage(files, path)))
      return houseAd(images, format === 'rewarded')
    },
  }
}

async function loadImage(files: Pick<Files, 'url'>, path: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src: await files.url(path), alt: '' })
  await image.decode().catch((cause) => {
    throw new PlatformError('unavailable', 'The pictures of the ad cannot be loaded', { cause })
  })
  return image
}

function houseAd(images: HTMLImageElement[], rewarded: boolean): Ad {
  const events = new Notifier<AdEvent>()
  const dialog = document.createElement('dialog')
  const collage = document.createElement('div')
  const close = document.createElement('button')
  dialog.className = 'house'
  // Focus goes to the dialog itself instead of its first button, and the style hides the outline.
  dialog.autofocus = true
  collage.className = 'collage'
  collage.append(...images.slice(0, 3))
  images[3]!.className = 'logo'
  dialog.style.backgroundImage = `url("${images[4]!.src}")`
  const ring = rewarded ? `<circle cx="22" cy="22" r="${ringLength / (2 * Math.PI)}"/>` : ''
  close.innerHTML = `<svg viewBox="0 0 44 44"><path d="m16 16 12 12m0-12-12 12"/>${ring}</svg>`
  close.ariaLabel = '✕'
  dialog.append(Object.assign(document.createElement('style'), { textContent: style }), collage, images[3]!, close)
  let timer: ReturnType<typeof setTimeout> | undefined

  // Also serves as the ad's own close: taking the dialog out of the page fires no close event, so
  // that way nothing is reported as dismissed. Without a timer, clearTimeout does nothing.
  const remove = () => {
    clearTimeout(timer)
    dialog.remove()
  }
  close.onclick = () => dialog.close()
  // The button and the Escape key both end here. Closed after 3 s, a rewarded ad reports only the
  // dismissal; after 6 s the reward has come before it.
  dialog.onclose = () => {
    remove()
    events.notify({ kind: 'dismissed' })
  }
  return {
    events,
    show() {
      // showModal throws for a dialog that is not in the document, so it is appended first.
      document.body.append(dialog)
      dialog.showModal()
      events.notify({ kind: 'paid', micros: 0, currency: 'USD', precision: 'precise', source: 'house' })
      if (rewarded) timer = setTimeout(() => events.notify({ kind: 'reward', amount: 1, type: 'house' }), rewardAfterMs)
    },
    close: remove,
  }
}
