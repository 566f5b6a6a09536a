import { platform } from '@/app/environment'
import { lifecycle } from '@/app/lifecycle'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logBook, logError, logInfo } from '@/app/logging/log'
import { launchContext } from '@/app/routing/links/launchContext'
import { runtimeStore, syncCache, userPreferences } from '@/app/storage/timedPrefsCache'
import { themeMode } from '@/gui_widgets/theme/theme'
import { activeLanguage, changeLanguage, deviceLanguage, languageCodeFor } from '@/l10n/languages'
import { followCrashes } from '@/startup/crashReports'

/** Whether this is the first run of an installed version. */
export let isNewVersion = false

const folders = 'in out variants cache tmp downloads meta masks viz projects stickers arts var debug clothes combines'

/** Makes the local state usable: folders, log, the record of this run, language and theme, the link that opened the app. */
export async function startStores(): Promise<void> {
  const { device, files } = platform()
  // A full disk must not keep the app shut: whatever is missing then fails where it is used, and says so.
  await Promise.all(folders.split(' ').map((folder) => files.has(folder) || files.makeFolder(folder))).catch((error) =>
    logError('The folders of the app could not be made', error),
  )
  logBook.open(files)
  followCrashes()
  addEventListener('pagehide', () => logBook.flush())

  logInfo(`ℹ️ Device info: ${device.facts.brand}-${device.facts.model}-${device.facts.release}`)
  await updatePackageInfo()
  await recordRun().catch((error) => logError('This run could not be recorded', error))
  await Promise.all([showStoredLanguage(), showStoredTheme()])

  lifecycle()
  if (device.firstLink) receiveLink(device.firstLink)
  device.links.listen((link) => {
    receiveLink(link)
    void launchContext().followPendingLink()
  })
}

function receiveLink(link: string): void {
  logAnalyticsEvent('dl_link_recv', { link, type: 'direct', ms_since_app_start: Math.round(performance.now()) })
  launchContext().setIncomingLink('direct', link)
}

async function recordRun(): Promise<void> {
  const runtime = runtimeStore()
  await runtime.incrementStoredCounter('runCount')
  if (!(await runtime.readStoredValue('appInstallTime', 'time')))
    await runtime.writeStored('appInstallTime', new Date())
}

/** Begins again after a start that never got as far as home. It was no run: the first one has more to say. */
export async function startAnew(): Promise<void> {
  const runs = runtimeStore().readCachedTyped('runCount', 'integer') ?? 1
  await runtimeStore()
    .writeStored('runCount', runs - 1)
    .catch((error) => logError('A run that was none counts as one', error))
  location.reload()
}

/** After an update every copy of a remote file is asked for again. */
async function updatePackageInfo(): Promise<void> {
  try {
    const { app } = platform().device
    const runtime = runtimeStore()
    const version = await runtime.readStoredValue('appVersion', 'text')
    const build = await runtime.readStoredValue('buildNumber', 'text')
    const changed = version !== app.version || build !== app.buildNumber
    isNewVersion = changed
    if (changed) {
      await runtime.writeStored('packageName', app.packageName)
      await runtime.writeStored('appVersion', app.version)
      await runtime.writeStored('buildNumber', app.buildNumber)
      await runtime.writeStored('buildSignature', app.buildSignature)
      for (const key of await syncCache().listKeys())
        if (key.startsWith('sync_')) await syncCache().writeStored(key, new Date(0))
    }
    logInfo(`Package info ${changed ? 'updated' : 'unchanged'}: ${app.appName} v${app.version} (${app.buildNumber})`)
  } catch (error) {
    logError('Failed to load package info', error)
  }
}

/** The chosen language, else the device's. */
async function showStoredLanguage(): Promise<void> {
  const stored = userPreferences().readCachedTyped('selectedLocale', 'text')
  const code = (stored && languageCodeFor(stored)) || deviceLanguage(platform().device.locales)
  if (code === activeLanguage.value) return
  // English is always there.
  await changeLanguage(code).catch((error) => logError(`The texts of "${code}" could not be loaded`, error))
}

function showStoredTheme(): void {
  themeMode().value = userPreferences().readCachedTyped('isDarkMode', 'flag') === false ? 'light' : 'dark'
}
