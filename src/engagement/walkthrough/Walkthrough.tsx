/*
 * Plays a loaded flow of remote pages and closes its route when the flow finishes. FlowRunner
 * moves between the pages, while events meant for the app go through handleWalkthroughEvent, and
 * reportScreen passes on what failed while a page was drawn. When there is no flow, a plain button
 * closes the route.
 */
import { runSignInGate } from '@/accounts/sheet/accountGate'
import { logAnalyticsEvent, relayAnalyticsEvent } from '@/app/logging/analytics'
import type { LoadedFlow } from '@/engagement/walkthrough/loadOnboardingFlow'
import styles from '@/engagement/walkthrough/Walkthrough.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { FlowRunner } from '@/remote_ui/flows/FlowRunner'
import { readGateAppVersion } from '@/remote_ui/packages/appFacts'
import { reportSurfaceOutcome } from '@/remote_ui/packages/outcomes'
import { popupHooks } from '@/remote_ui/popups/hooks'
import type { Values } from '@/remote_ui/view/liveValues'
import { handleRemoteOpenUrl } from '@/remote_ui/view/openUrl'
import type { LayoutReporter } from '@/remote_ui/view/RemoteLayoutView'
import { surfaceEnvironment, useSurroundings } from '@/remote_ui/view/surfaceData'

/** The pages of a walkthrough, until the person is through them. Without a flow there is one button that leads on. */
export function Walkthrough({ loaded }: { loaded: LoadedFlow | null }) {
  const close = useClose()
  const surroundings = useSurroundings()
  // Serves twice: in place of a missing flow, and as what FlowRunner is given to fall back on.
  // Either way the person can leave the walkthrough.
  const fallback = <WayOn onTap={() => close()} />
  if (!loaded) return fallback
  const { flow } = loaded
  return (
    <FlowRunner
      flow={flow}
      data={surfaceEnvironment({ surroundings, appVersion: readGateAppVersion(), texts: flow.copy })}
      onEvent={handleWalkthroughEvent}
      onFinish={() => close()}
      fallback={fallback}
      onScreen={(...outcome) => reportScreen(loaded, ...outcome)}
      checked={false}
      named
    />
  )
}

function WayOn({ onTap }: { onTap: () => void }) {
  const texts = useTexts('common')
  return (
    <div className={styles.wayOn}>
      <Button kind="filled" onClick={onTap}>
        {texts.continue}
      </Button>
    </div>
  )
}

/** What a page asks of the app. The steps from page to page are the flow's own matter. */
function handleWalkthroughEvent(name: string, args: Values): void {
  // Names and permission kinds that are not listed here are ignored. Sign-in and links are started
  // without waiting for them, so the flow is not held up. For a link, external comes after the
  // spread, so the page's own arguments cannot override it.
  if (name === 'pageShow') logAnalyticsEvent('wt_page_show', { index: args.index ?? 0 })
  else if (name === 'log') relayAnalyticsEvent(args)
  else if (name === 'login') void runSignInGate('rfw_restore')
  else if (name === 'openUrl') void handleRemoteOpenUrl({ ...args, external: true })
  else if (name === 'permission' && args.kind === 'notifications') popupHooks().requestNotificationPermission()
}

function reportScreen({ flow, kind }: LoadedFlow, layout: string, ...[, failures]: Parameters<LayoutReporter>): void {
  // Called for screens without failures as well, which are not worth a report.
  if (!failures.length) return
  // Names and screens are parallel lists: the layout at index 2 takes the name at index 2. A
  // layout that is not in the list gives index -1, hence no name, and the flow's key stands in.
  const screen = flow.screenNames[flow.screens.indexOf(layout)] ?? flow.key
  // A parse failure names the screen instead of its own detail; other reasons keep theirs.
  const notes = failures.map(({ reason, detail }) => ({
    copy: kind,
    reason,
    detail: reason === 'parse' ? screen : detail,
  }))
  reportSurfaceOutcome({ kind: 'flow', design: flow.key, screen: 'onboarding', shown: 'native', notes })
}
