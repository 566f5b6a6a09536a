/*
 * Builds the top of the component tree and ties app-wide followers to its lifetime. The splash is
 * put into the navigator during the first render, and the followers of theme, language, jobs and
 * history start once that render is committed. Notices and the debug button are siblings of the
 * navigator, so they outlast page changes.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { navigator } from '@/app/routing/navigator'
import { RunningJobsHost } from '@/generate/RunningJobsStrip'
import { sayJobs } from '@/generate/sayJobs'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { showTheme } from '@/gui_widgets/theme/showTheme'
import { activeLanguage, languageAttributes } from '@/l10n/languages'
import { followHistory } from '@/platform/history'
import { useValue } from '@/platform/notifier'
import { loggingEnabled } from '@/settings/console/debugMode'
import { ConnectionNotice } from '@/startup/ConnectionNotice'
import { SplashPage } from '@/startup/SplashPage'
import { wayBack } from '@/startup/wayBack'

/** Everything on the screen. It begins with the splash, which home replaces. */
export function RootView() {
  // The state initializer runs before NavigatorView renders, so the navigator already holds a page
  // by then. An effect would come too late for that.
  useState(() => navigator().replaceAll({ name: '/page_splash', kind: 'page', content: <SplashPage /> }))
  useEffect(() => {
    // Each call starts a follower and returns the function that ends it. A new one must do the
    // same, or the cleanup breaks.
    const stops = [showTheme(), followLanguage(), sayJobs(), followHistory(wayBack())]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
  return (
    <>
      <NavigatorView />
      <RunningJobsHost />
      <ConnectionNotice />
      <DebugEntry />
    </>
  )
}

/**
 * The import runs only when the button is first rendered, so its code is not loaded while logging
 * is off.
 */
const DebugEntryButton = lazy(async () => ({
  default: (await import('@/settings/console/DebugEntryButton')).DebugEntryButton,
}))

const DebugEntry = () =>
  useValue(loggingEnabled()) && (
    <Suspense>
      <DebugEntryButton />
    </Suspense>
  )

function followLanguage() {
  const show = () => Object.assign(document.documentElement, languageAttributes(activeLanguage.value))
  show()
  return activeLanguage.listen(show)
}
