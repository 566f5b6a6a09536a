import { platform } from '@/app/environment'
import { appRegistry, toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import type { Tool } from '@/app/tools'
import styles from '@/editing/bar/ToolHelp.module.css'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { textNamed } from '@/l10n/useTexts'
import { ComparisonSlider } from '@/media/views/ComparisonSlider'

const picturePath = (name: string): string => `assets/info/${name}.png`

/** Shows what a tool is for; nothing for one that needs no words. */
export function helpOn(kind: JobKind): (() => void) | undefined {
  const help = appRegistry().tools.get(kind)?.help
  return help && (() => void showSheet(<ToolHelp kind={kind} help={help} />))
}

function ToolHelp({ kind, help }: { kind: JobKind; help: NonNullable<Tool['help']> }) {
  const [before, after] = help.pictures.map(picturePath) as [string, string]
  const picture = (path: string) => <MediaImage src={path} fit="cover" width="100%" height="100%" />
  return (
    <div className={styles.help}>
      <h2 className={styles.title}>{toolNameFor(kind)}</h2>
      <p className={styles.text}>{textNamed(help.text)}</p>
      {platform().files.bundled(after) && (
        <div className={styles.pictures}>
          <ComparisonSlider first={picture(before)} second={picture(after)} radius={20} />
        </div>
      )}
    </div>
  )
}
