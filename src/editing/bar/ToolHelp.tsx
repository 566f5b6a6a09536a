/*
 * Turns the help registered for a tool into a function that opens a sheet, or into undefined where
 * there is no text, so a caller can tell beforehand whether there is help to offer. The sheet
 * shows the tool's name and text, and a comparison of two pictures if they come with the app.
 */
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

/** Shows what a tool is for, among videos what it does to those; nothing for one that needs no words. */
export function helpOn(kind: JobKind, of: 'photos' | 'videos' = 'photos'): (() => void) | undefined {
  const help = appRegistry().tools.get(kind)?.help
  // Videos do not fall back to the text for photos: a tool without words of its own for them has
  // no help there.
  const text = of === 'videos' ? help?.ofVideos : help?.text
  return help && text && (() => void showSheet(<ToolHelp kind={kind} text={text} pictures={help.pictures} />))
}

interface ToolHelpProps extends Pick<NonNullable<Tool['help']>, 'text' | 'pictures'> {
  kind: JobKind
}

function ToolHelp({ kind, text, pictures }: ToolHelpProps) {
  // The order matters: the first name is the picture before, the second the one after.
  const [before, after] = pictures.map(picturePath) as [string, string]
  const picture = (path: string) => <MediaImage src={path} fit="cover" width="100%" height="100%" />
  return (
    <div className={styles.help}>
      <h2 className={styles.title}>{toolNameFor(kind)}</h2>
      <p className={styles.text}>{textNamed(text)}</p>
      {platform().files.bundled(after) && (
        <div className={styles.pictures}>
          <ComparisonSlider first={picture(before)} second={picture(after)} radius={20} />
        </div>
      )}
    </div>
  )
}
