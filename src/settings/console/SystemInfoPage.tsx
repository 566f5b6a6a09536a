/*
 * Gathers facts about the app, the device, the account and the messaging and analytics services
 * into one list of cards, and draws a console section for each. Some values are watched or loaded
 * and can change while the page is open; the rest are read afresh on each render. A card with a
 * value offers it for copying or as a shared text file, one without a value shows a line that says
 * so.
 */
import { platform } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { currentUser } from '@/app/session'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { Button } from '@/gui_widgets/controls/Button'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { adDiagnostics } from '@/messaging/ads/adDiagnostics'
import { useValue } from '@/platform/notifier'
import { ConsolePage, ConsoleSection } from '@/settings/console/ConsolePage'
import { copyTextToClipboard, shareValueAsTextFile } from '@/settings/console/handOut'
import styles from '@/settings/console/SystemInfoPage.module.css'

/** What tells this device and its person apart, to copy or to hand to whoever helps. */
export function SystemInfoPage() {
  const { device, cloud } = platform()
  const user = useValue(currentUser())
  const token = useValue(cloud.messaging.token)
  const installationId = useLoaded(() => cloud.installationId(), [])
  const version = runtimeStore().readCachedTyped('appVersion', 'text')
  const build = runtimeStore().readCachedTyped('buildNumber', 'text')
  const { brand, model, release } = device.facts
  // An analytics sink that is not there, or has no ids, yields an empty object, so the lookups
  // below give undefined and their cards read as absent instead of throwing.
  const idOf = (sink: string) => analytics().sinks.find(({ name }) => name === sink)?.ids ?? {}

  // A missing third element falls back to the title plus "not available". Version 2.1 with build
  // 40 reads "2.1 (40)"; if either is missing, the card counts as absent.
  const cards: readonly (readonly [title: string, value: string | null | undefined, absent?: string])[] = [
    ['App Version', version && build && `${version} (${build})`],
    ['Device Information', `${brand} ${model} - android ${release}`],
    ['User Information', user && `UID: ${user.uid}\nEmail: ${user.email ?? 'N/A'}`, 'User not logged in'],
    ['Firebase UID', user?.uid, 'User not logged in'],
    // A browser gives out no advertising id.
    ['Advertising ID', null],
    ['AdMob Test Device Hash', null, 'Requires Advertising ID (grant ATT permission)'],
    ['Ad Configuration', adDiagnostics()],
    ['Firebase Cloud Messaging Token', token],
    ['Firebase App Check Token', null],
    ['Firebase Installation ID', installationId],
    ['Google Analytics App Instance ID', idOf('AnalyticsGoogle').appInstanceId],
    ['Amplitude Device ID', null],
    ['Amplitude User ID', null],
    ['Adjust Ad ID', idOf('AnalyticsAdjust').adid],
  ]
  // Titles must differ, since each is the key of its section, and they also go into the name of
  // the shared file. An empty string counts as absent just like null.
  return (
    <ConsolePage title="System Information">
      {cards.map(([title, value, absent = `${title} not available`]) => (
        <ConsoleSection key={title} title={title}>
          {value ? (
            <>
              <pre className={styles.value}>{value}</pre>
              <div className={styles.buttons}>
                <Button kind="filled" wide icon="copy" onClick={() => copyTextToClipboard(value)}>
                  Copy
                </Button>
                <Button kind="outlined" wide icon="share" onClick={() => shareValueAsTextFile(title, value)}>
                  Share
                </Button>
              </div>
            </>
          ) : (
            <p className={styles.absent}>{absent}</p>
          )}
        </ConsoleSection>
      ))}
    </ConsolePage>
  )
}
