/*
 * Opens the platform, builds the environment from it and the engine, fills in the services, and
 * only then loads local state and renders. The order carries the rest: services are reached
 * through the environment, so `setEnvironment` comes first, and the handlers are in place before
 * sign-in starts or a stored link is followed. The background start and the startup flow are begun
 * without waiting, so neither holds up the first render.
 */
import { createRoot } from 'react-dom/client'
import { authService } from '@/accounts/authService'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import { logInfo } from '@/app/logging/log'
import { milestones, readinessSnapshot } from '@/app/milestones'
import { launchContext } from '@/app/routing/links/launchContext'
import { isLargeScreen } from '@/app/screen'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { openEngine } from '@/engine/openEngine'
import { loadPlayer } from '@/gui_widgets/animated/LottieView'
import { registerIconLabels } from '@/gui_widgets/images/kitIconLabels'
import { openPlatform } from '@/platform/openPlatform'
import { appConfigDefaults, firebaseSettings } from '@/startup/appConfig'
import { startInBackground } from '@/startup/backgroundStart'
import { appPages, corePages } from '@/startup/corePages'
import { enterServices } from '@/startup/enterServices'
import { startStores } from '@/startup/ioStart'
import { dispatchLink } from '@/startup/linkDispatcher'
import { tellLostParts } from '@/startup/lostParts'
import { registerConfigDefaults, registerModules } from '@/startup/mergeModules'
import { featureModules } from '@/startup/modules'
import { RootView } from '@/startup/RootView'
import { runStartupFlow } from '@/startup/startupFlow'

/** Builds what the app stands on and shows its first page. Work that can wait runs behind the splash. */
export async function runBootstrap(root: HTMLElement): Promise<void> {
  // For the splash; it comes while the platform opens.
  void loadPlayer().catch(() => {})
  const opened = await openPlatform(firebaseSettings())
  setEnvironment(new AppEnvironment(opened, openEngine(opened.files)))

  launchContext().readiness = readinessSnapshot
  launchContext().dispatcher = dispatchLink
  // Set before `startInBackground` starts the auth service, so that a sign-in during the start
  // already finds it. The code of the gift is loaded at that moment.
  authService().onSignedIn = async () => {
    const { giveWelcomeGiftAfterSignIn } = await import('@/accounts/sheet/resumeSignup')
    giveWelcomeGiftAfterSignIn()
  }
  registerModules(featureModules, corePages, appPages)
  registerConfigDefaults(featureModules, appConfigDefaults)
  registerIconLabels()
  tellLostParts()
  enterServices()

  // Awaited because the first render needs the stored language and theme, and the line below reads
  // the run count that `startStores` has just raised.
  await milestones().ioReady.run(startStores)
  logInfo(`Run count: ${runtimeStore().readCachedTyped('runCount', 'integer')}`)
  void milestones().ioBackground.run(startInBackground)
  // The modules start one after another, in the order of the list. One that rejects ends the
  // bootstrap here, before anything is rendered.
  for (const module of featureModules) await module.activate?.()

  platform().device.lockOrientation(isLargeScreen() ? 'any' : 'portrait')
  createRoot(root).render(<RootView />)
  void runStartupFlow()
}
