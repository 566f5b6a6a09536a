import {
  type Analytics,
  getAnalytics,
  isSupported,
  logEvent,
  setConsent,
  setUserId,
  setUserProperties,
} from 'firebase/analytics'
import { type FirebaseApp, initializeApp } from 'firebase/app'
import { getFunctions, httpsCallable } from 'firebase/functions'
import { getId, getInstallations } from 'firebase/installations'
import { isSupported as canReceive, getMessaging, getToken, type MessagePayload, onMessage } from 'firebase/messaging'
import { fetchAndActivate, getAll, getRemoteConfig } from 'firebase/remote-config'
import { deleteObject, getBlob, getMetadata, getStorage, listAll, ref, uploadBytes } from 'firebase/storage'
import type {
  AnalyticsSink,
  Cloud,
  CloudHost,
  CrashReports,
  FirebaseSettings,
  Messaging,
  Objects,
  PushMessage,
} from '@/platform/cloud/cloud'
import { FirebaseAuth } from '@/platform/cloud/firebase/firebaseAuth'
import { firebaseDocuments } from '@/platform/cloud/firebase/firebaseDocuments'
import { translated } from '@/platform/cloud/firebase/firebaseErrors'
import { Notifier, ValueNotifier } from '@/platform/notifier'

const hourMs = 3_600_000

/** The cloud of the project that the build settings name. */
export async function openFirebaseCloud(settings: FirebaseSettings, _host: CloudHost): Promise<Cloud> {
  // A project "demo" gets the domain "demo.firebaseapp.com", which serves the sign-in pages.
  const app = initializeApp({ ...settings, authDomain: `${settings.projectId}.firebaseapp.com` })
  const auth = await FirebaseAuth.open(app)
  const functions = getFunctions(app)
  const remote = getRemoteConfig(app)
  // Within an hour of the last fetch the library answers from its cache, which fetchConfig still
  // reports as a success.
  remote.settings.minimumFetchIntervalMillis = hourMs
  const config = new ValueNotifier<Record<string, string>>({})
  // The library collects from its first moment on, so it opens no earlier than its receiver starts.
  const analytics = (await isSupported()) ? { app, open: null } : null

  return {
    auth,
    documents: firebaseDocuments(app),
    objects: firebaseObjects(app),
    messaging: await firebaseMessaging(app),
    analytics: sinks(analytics, await getId(getInstallations(app)).catch(() => '')),
    crashes: crashReports(analytics),
    config,
    async fetchConfig() {
      // The promise's own value only tells whether something new was activated. Both true and
      // false mean that the fetch worked, so only a rejection counts as a failure.
      const isFetched = await fetchAndActivate(remote).then(
        () => true,
        () => false,
      )
      // Drops defaults built into the app. This also runs after a failed fetch, so values
      // activated earlier stay available.
      const values = Object.entries(getAll(remote)).filter(([, value]) => value.getSource() === 'remote')
      config.value = Object.fromEntries(values.map(([key, value]) => [key, value.asString()]))
      if (isFetched) return 'success'
      return remote.lastFetchStatus === 'throttle' ? 'throttled' : 'failure'
    },
    async call(name, request) {
      // Functions with this prefix get one more field. It is spread last, so it wins over an
      // app_name in the request.
      const body = name.startsWith('s3_') ? { ...request, app_name: 'tavimo' } : request
      // The answer is not checked: the cast lets the caller's type stand for whatever the function
      // returned.
      return (await translated(httpsCallable(functions, name)(body))).data as never
    },
    installationId: () => translated(getId(getInstallations(app))),
  }
}

function firebaseObjects(app: FirebaseApp): Objects {
  const storage = getStorage(app)
  return {
    async put(path, data, customMetadata) {
      // A blob of unknown type has an empty type, which is passed as undefined. With "no-cache" a
      // stored copy must be checked with the server before reuse, so an overwritten object is not
      // served stale.
      const about = { contentType: data.type || undefined, cacheControl: 'no-cache', customMetadata }
      await translated(uploadBytes(ref(storage, path), data, about))
    },
    get: (path) => translated(getBlob(ref(storage, path))),
    async info(path) {
      const found = await translated(getMetadata(ref(storage, path)))
      const { size, updated, contentType = '', customMetadata: custom = {} } = found
      return { size, updatedAt: new Date(updated), contentType, custom }
    },
    async list(path) {
      // Goes one level deep: deeper objects show only through their folder. Both lists hold full
      // paths from the root of the bucket.
      const { items, prefixes } = await translated(listAll(ref(storage, path)))
      return { items: items.map((one) => one.fullPath), folders: prefixes.map((one) => one.fullPath) }
    },
    remove: (path) => translated(deleteObject(ref(storage, path))),
  }
}

/** Taps on system notifications arrive as links, like those of every other notification. */
async function firebaseMessaging(app: FirebaseApp): Promise<Messaging> {
  const token = new ValueNotifier<string | null>(null)
  const received = new Notifier<PushMessage>()
  // In a browser without push support nothing below runs; the token stays null and no message
  // arrives.
  if (await canReceive()) {
    const messaging = getMessaging(app)
    onMessage(messaging, (payload) => received.notify(readMessage(payload)))
    // Asking for a token asks the person for permission, which has its own moment in the app.
    const takeToken = async () => {
      // Stops once a token is held, so the repeated calls below cost nothing.
      if (token.value || Notification.permission !== 'granted') return
      // Waits until a service worker is active, which may never happen. For that reason takeToken
      // is not awaited while the cloud opens.
      const serviceWorkerRegistration = await navigator.serviceWorker.ready
      // A failure leaves null, so the next change of visibility tries again.
      token.value = await getToken(messaging, { serviceWorkerRegistration }).catch(() => null)
    }
    void takeToken()
    // Permission may be granted after opening, and this is what notices it: the token is then
    // taken when the page is next hidden or shown.
    document.addEventListener('visibilitychange', () => void takeToken())
  }
  return { token, received, opened: new Notifier(), first: null }
}

/**
 * sentAt is the moment of reading, and missing data becomes an empty map.
 */
function readMessage({ messageId, from, collapseKey, data, notification }: MessagePayload): PushMessage {
  return {
    id: messageId,
    from,
    collapseKey: collapseKey || null,
    sentAt: new Date(),
    data: data ?? {},
    title: notification?.title,
    body: notification?.body,
  }
}

/**
 * One object shared by the Google sink and the crash reports, so starting the sink switches on
 * both.
 */
interface GoogleAnalytics {
  app: FirebaseApp
  open: Analytics | null
}

/** Only Google's back-end has a web SDK here; the others get no traffic. */
function sinks(analytics: GoogleAnalytics | null, installationId: string): AnalyticsSink[] {
  // Keeps the place of a back-end that does nothing here; start answers false to say that it is
  // not running.
  const silent = (name: AnalyticsSink['name']): AnalyticsSink => ({
    name,
    ids: {},
    start: async () => false,
    event() {},
    screen() {},
    property() {},
    user() {},
    consent() {},
  })
  const google: AnalyticsSink | null = analytics && {
    name: 'AnalyticsGoogle',
    ids: { appInstanceId: installationId },
    async start() {
      analytics.open = getAnalytics(analytics.app)
      return true
    },
    // Needs start to have run: until then open is null, and the "!" only quiets the type checker.
    // The same holds for screen, property and user.
    event: (name, parameters) => logEvent(analytics.open!, name as string, parameters),
    screen: (name) => logEvent(analytics.open!, 'screen_view' as string, { firebase_screen: name }),
    property: (name, value) => setUserProperties(analytics.open!, { [name]: value }),
    user(uid) {
      if (uid) setUserId(analytics.open!, uid)
    },
    consent(granted) {
      const status = granted ? 'granted' : 'denied'
      // Takes no analytics object, so consent can be set before start, ahead of the first
      // collected event.
      setConsent({ analytics_storage: status, ad_storage: status, ad_user_data: status, ad_personalization: status })
    },
  }
  return [
    google ?? silent('AnalyticsGoogle'),
    silent('AnalyticsFacebook'),
    silent('AnalyticsAdjust'),
    silent('AnalyticsPostHog'),
  ]
}

/** There is no crash service for the web; its events have a kind for failures. */
function crashReports(analytics: GoogleAnalytics | null): CrashReports {
  return {
    log() {},
    record(error, fatal) {
      // Failures before the sink has started are dropped. The text is cut to 100 characters to
      // stay within the limit for event parameters.
      if (analytics?.open) logEvent(analytics.open, 'exception', { description: String(error).slice(0, 100), fatal })
    },
    key() {},
    user() {},
  }
}
