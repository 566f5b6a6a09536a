/*
 * Decides at the start whether the installed version may go on, and shows what follows from that.
 * `checkAppUpdate` waits for the background start, makes sure of a configuration and turns it into
 * one status. `runUpdateStep` answers that status with a prompt, a gate, a message or nothing, and
 * returns it, so that the caller can stop its own questions.
 */
import { openStoreListing } from '@/app/externalLinks'
import { logInfo } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { buildPage, pageRouteName } from '@/app/routing/pages'
import { untilNothingAsks } from '@/app/routing/untilNothingAsks'
import {
  configureAndFetchRemoteConfig,
  refetchForMaintenance,
  remoteConfig,
  remoteConfigBool,
  remoteConfigString,
} from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { rootColorScheme } from '@/gui_widgets/theme/theme'
import { textsOf } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { preflightPage } from '@/remote_ui/view/surfaceRequest'
import { BuiltInUpdatePage } from '@/startup/BuiltInUpdatePage'

export type UpdateStatus =
  'newVersionAvailable' | 'forceUpdate' | 'updated' | 'maintenanceMode' | 'noInternetConnection'

/** Compares "1.10" and "1.9" part by part. What is no number counts as 0. */
export function compareVersions(one: string, other: string): -1 | 0 | 1 {
  // "1.3b" becomes [1, 0]. The pattern takes digits alone, so a sign or an exponent counts as 0
  // too.
  const parts = [one, other].map((version) => version.split('.').map((part) => (/^\d+$/.test(part) ? Number(part) : 0)))
  const length = Math.max(parts[0]!.length, parts[1]!.length)
  for (let index = 0; index < length; index++) {
    const difference = (parts[0]![index] ?? 0) - (parts[1]![index] ?? 0)
    if (difference) return difference < 0 ? -1 : 1
  }
  return 0
}

/**
 * The order of the checks is their rank: maintenance comes before a version that is too old, and
 * that before an update one may put off.
 */
export async function checkAppUpdate(): Promise<UpdateStatus> {
  await milestones().ioBackground.settled()
  if (!remoteConfig().ready.value && !(await configureAndFetchRemoteConfig())) return 'noInternetConnection'
  if (remoteConfigBool('appMaintenanceMode')) {
    // The values at hand may be out of date, so the app is shut only if maintenance still holds
    // after another fetch.
    await refetchForMaintenance()
    if (remoteConfigBool('appMaintenanceMode')) return 'maintenanceMode'
  }
  const installed = runtimeStore().readCachedTyped('appVersion', 'text') ?? ''
  // With 1.9.9 installed, a minimum of 2.0 forces the update. Without a minimum, a current version
  // of 1.10 merely offers it, because 9 is below 10.
  if (compareVersions(installed, remoteConfigString('appMinVersion')) < 0) return 'forceUpdate'
  return compareVersions(installed, remoteConfigString('appCurrentVersion')) < 0 ? 'newVersionAvailable' : 'updated'
}

/** Shows what the status asks for. An outdated app and one in maintenance stay shut; the rest can be answered. */
export async function runUpdateStep(): Promise<UpdateStatus> {
  const status = await checkAppUpdate()
  logInfo(`App update status: UpdateStatus.${status}`)
  if (status === 'newVersionAvailable') await offerUpdate()
  // Not awaited: the gate stays, and waiting for it to close would keep the status from the
  // caller.
  if (status === 'forceUpdate')
    void navigator().push({ name: 'update_required', kind: 'dialog', content: <BuiltInUpdatePage />, gate: true })
  if (status === 'noInternetConnection') await showMessageBar(textsOf('common').noInternetConnection)
  if (status === 'maintenanceMode') {
    // Replacing all routes leaves no page under the gate to go back to.
    const content = await buildPage('page_maintenance')
    if (content) navigator().replaceAll({ name: pageRouteName('page_maintenance'), kind: 'page', content, gate: true })
  }
  return status
}

function updatePageData() {
  const texts = textsOf('common')
  // The outline keeps the lower 24 bits of `line` and gets 0x4d in the byte above: 0xff112233
  // becomes 0x4d112233.
  const { accent, line } = rootColorScheme()
  return {
    page: {
      title: texts.newVersionLive,
      description: texts.newVersionAvailable,
      updateNow: texts.updateNow,
      updateNowColor: accent,
      maybeLater: texts.maybeLater,
      outline: (line & 0xffffff) | 0x4d000000,
    },
  }
}

async function offerUpdate(): Promise<void> {
  const request = { package: 'hub', page: 'update', data: updatePageData() }
  if (!(await preflightPage(request))) return
  // Comes after the preflight, which may take its time: another question could have opened
  // meanwhile.
  await untilNothingAsks()
  await showAppPopup(<UpdatePromptPage {...request} />, { barrierColor: 'transparent', barrierDismissible: false })
}

function UpdatePromptPage(request: { package: string; page: string; data: ReturnType<typeof updatePageData> }) {
  // `later` closes the prompt, and so does a view with nothing to show; `now` opens the store
  // listing without closing it.
  const close = useClose()
  return <RemoteSurfaceView {...request} actions={{ now: openStoreListing, later: () => close() }} onNothing={close} />
}
