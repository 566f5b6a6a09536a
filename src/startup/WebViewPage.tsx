import { platform } from '@/app/environment'
import { launchExternalUrl } from '@/app/externalLinks'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'
import styles from './WebViewPage.module.css'

/** A site inside the app. Many sites refuse frames, so the way to a tab of its own always stands below. */
export function WebViewPage({ title, url }: { title: string; url: string }) {
  const texts = useTexts('common')
  const frame = platform().handover.webFrame(url)
  if (!frame) throw new Error(`No web page can be shown for ${url}`)
  return (
    <FeaturePageScaffold title={title} backIcon="back_arrow" scrolls={false}>
      <iframe className={styles.frame} title={title} src={frame.src} sandbox={frame.sandbox} />
      <div className={styles.foot}>
        <Button wide icon="link" onClick={() => launchExternalUrl(url)}>
          {texts.openInNewTab}
        </Button>
      </div>
    </FeaturePageScaffold>
  )
}
