// Opens the app without a connection, takes pictures shared from other apps, and shows notices while no page lives.
// The build writes `build = { version, code, assets }` above this line; the development server leaves it empty.
const home = self.registration.scope
const ownCache = `app-${build.version}`
const shareFolder = 'SharedImages'
/** The largest photos and short clips that phones take. */
const largestShared = 52_428_800
/** The page takes a shared file at once, or never. */
const sharedMs = 600_000
const largeFile = 1_000_000
const laterMs = 15_000

/** Most of a slow line belongs to what a person has just asked for. */
const storedAtOnce = 3

/** Goes on where an earlier try has lost the connection. */
async function storeAll(cache, paths, failed) {
  const left = [...paths]
  const store = async () => {
    for (let path = left.shift(); path; path = left.shift()) {
      if (await cache.match(path)) continue
      const stored = cache.add(new Request(path, { priority: 'low' }))
      await (failed ? stored.catch(failed) : stored)
    }
  }
  await Promise.all(Array.from({ length: storedAtOnce }, store))
}

self.addEventListener('install', (event) => {
  const store = async () => {
    const cache = await caches.open(ownCache)
    await cache.add(home)
    await storeAll(cache, build.code)
    // What cannot be had now is stored when it is used.
    await storeAll(cache, build.assets, () => {})
  }
  if (build.version) event.waitUntil(store())
})

// A new version waits until every page of the old one is closed, so none loses the code that it still has to load.
self.addEventListener('activate', (event) => {
  const clear = async () => {
    for (const name of await caches.keys()) if (name.startsWith('app-') && name !== ownCache) await caches.delete(name)
    await self.clients.claim()
  }
  event.waitUntil(clear())
})

self.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  if (url.origin !== self.location.origin) return
  if (request.method === 'POST' && url.pathname === '/share') return event.respondWith(takeShared(request))
  // The backend's own addresses and parts of videos are no matter of this cache.
  if (!build.version || request.method !== 'GET' || request.headers.has('range')) return
  if (/^\/(v1|cdn|__)\//.test(url.pathname)) return
  if (request.mode === 'navigate') return event.respondWith(page(request))
  event.respondWith(/^\/(code|assets|packages)\//.test(url.pathname) ? stored(event) : newest(request))
})

/** Code has its content in its name, and other content makes a new version: a stored copy is right as long as it lies here. */
async function stored(event) {
  const { request } = event
  const copy = await caches.match(request)
  if (copy) return copy
  const response = await fetch(request)
  if (!(Number(response.headers.get('content-length')) > largeFile)) return keep(request, response)
  event.waitUntil(storeLater(request.url))
  return response
}

/**
 * Copying a model while somebody waits for it holds up everything else for seconds. Later it comes from the browser's own
 * cache.
 */
async function storeLater(address) {
  await new Promise((resolve) => setTimeout(resolve, laterMs))
  const cache = await caches.open(ownCache)
  await cache.add(address).catch(() => {})
}

/** What may change under its name comes from the network, and from the cache when that fails. */
async function newest(request) {
  try {
    return await keep(request, await fetch(request))
  } catch (error) {
    const copy = await caches.match(request)
    if (copy) return copy
    throw error
  }
}

/** Every address of the app is the same page. A network that only seems to be there holds it up no longer than this. */
async function page(request) {
  const patience = new AbortController()
  const timer = setTimeout(() => patience.abort(), 4000)
  try {
    return await fetch(request, { signal: patience.signal })
  } catch (error) {
    const copy = await caches.match(home)
    if (copy) return copy
    throw error
  } finally {
    clearTimeout(timer)
  }
}

async function keep(request, response) {
  if (response.status !== 200) return response
  const copy = response.clone()
  const cache = await caches.open(ownCache)
  // A full disk costs the offline copy, not the page.
  cache.put(request, copy).catch(() => {})
  return response
}

/** The system shares without a page. A form of another site comes here as well, but it is no share. */
const isShare = ({ mode, referrer }) => mode === 'navigate' && (!referrer || referrer.startsWith(home))

async function takeShared(request) {
  try {
    if (!isShare(request)) throw new Error(`${request.referrer} is no app that shares`)
    const image = (await request.formData()).get('image')
    if (!/^(image|video)\//.test(image.type) || image.size > largestShared)
      throw new Error(`${image.size} bytes of "${image.type}" are no picture to share`)
    const name = `${Date.now()}_${image.name.replace(/[\\/]|^\.+/g, '_').slice(-60)}`
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(shareFolder, { create: true })
    const changes = []
    for await (const old of folder.keys()) {
      if (Number.parseInt(old, 10) > Date.now() - sharedMs) continue
      await folder.removeEntry(old)
      changes.push({ path: `${shareFolder}/${old}`, entry: null })
    }
    const handle = await folder.getFileHandle(name, { create: true })
    const writable = await handle.createWritable()
    await writable.write(image)
    await writable.close()
    const entry = { path: `${shareFolder}/${name}`, folder: false, size: image.size, modifiedMs: Date.now() }
    new BroadcastChannel('files').postMessage([...changes, { path: entry.path, entry }])
    return Response.redirect(`${home}?shared_image=${encodeURIComponent(name)}`, 303)
  } catch (error) {
    console.error('A shared picture could not be stored', error)
    return Response.redirect(`${home}?shared_image_failed=1`, 303)
  }
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openLink(event.notification.data?.link))
})

async function openLink(link) {
  const [page] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (page) {
    await page.focus().catch(() => {})
    if (link) page.postMessage({ link: new URL(link, home).href })
    return
  }
  const url = new URL(link ?? '', home)
  // A foreign address is the app's to open: it travels inside one of ours.
  await self.clients.openWindow(url.href.startsWith(home) ? url.href : `${home}?link=${encodeURIComponent(url.href)}`)
}

// Messages of a cloud project. Its library in the page takes them over while somebody looks at the app.
self.addEventListener('push', (event) => {
  const message = event.data?.json()
  if (message) event.waitUntil(takeMessage(message))
})

async function takeMessage(message) {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (pages.some((page) => page.visibilityState === 'visible')) {
    for (const page of pages) page.postMessage({ ...message, isFirebaseMessaging: true, messageType: 'push-received' })
    return
  }
  const { title, body, image } = message.notification ?? {}
  if (!title && !body) return
  await self.registration.showNotification(title ?? '', {
    body,
    image,
    icon: '/assets/icons/appIcon192.png',
    data: { link: message.data?.link ?? message.fcmOptions?.link },
  })
}
