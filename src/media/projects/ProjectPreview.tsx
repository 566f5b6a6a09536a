/*
 * Draws the area under the grid purely from the reducer's state and reports taps and finished
 * animations through callbacks. Closing and leaving take two steps: the state first marks the area
 * or version, the styles play, and only then does a callback let the parent drop it. The strip
 * picks a version, and the large view shows it as a zoomable picture or a playing video.
 */
import { useCallback, useEffect, useRef } from 'react'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/projects/ProjectPreview.module.css'
import type { ProjectListEntry } from '@/media/projects/projectList'
import { hasVersions, isVideo, type ProjectRules, type ProjectsState } from '@/media/projects/projectsState'
import { showZoomed } from '@/media/views/showZoomed'
import { Thumbnail } from '@/media/views/Thumbnail'
import type { Player } from '@/platform/player'

const fadeMs = 250

interface PreviewAreaProps {
  state: ProjectsState
  rules: ProjectRules
  onVersion: (path: string) => void
  onVersionLeft: () => void
  onClosed: () => void
}

/** What stands below the grid: the versions of the chosen project, and the one that is looked at in large. */
export function PreviewArea({ state, rules, onVersion, onVersionLeft, onClosed }: PreviewAreaProps) {
  const { entries, area, version } = state
  const entry = entries?.find(({ folder }) => folder === area?.folder)
  const leaving = version?.leaving ?? false
  // A change of either dependency, or unmounting, clears the timer, so a version that is chosen
  // again in time is not dropped.
  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(onVersionLeft, fadeMs)
    return () => clearTimeout(timer)
  }, [leaving, onVersionLeft])
  if (!entry || !area) return null
  // An entry that is no project is a single medium, and its folder field holds that medium's own
  // path. A project shows nothing large until a version is tapped.
  const shown = version?.path ?? (entry.isProject ? null : entry.folder)
  // Animation events bubble up from children, so only the area's own animation may end the
  // closing. The strip loses its pressed button as soon as leaving starts, while the large picture
  // is still there.
  return (
    <div
      className={`${styles.area} ${area.open ? '' : styles.closing}`}
      onAnimationEnd={(event) => event.target === event.currentTarget && !area.open && onClosed()}
    >
      <div className={styles.panel}>
        {hasVersions(entry, rules) && <VersionStrip entry={entry} chosen={leaving ? null : shown} onTap={onVersion} />}
        {shown && (
          <div className={`${styles.large} ${leaving ? styles.leaving : ''}`}>
            <LargePicture key={shown} src={shown} />
          </div>
        )}
      </div>
    </div>
  )
}

interface VersionStripProps {
  entry: ProjectListEntry
  chosen: string | null
  onTap: (path: string) => void
}

function VersionStrip({ entry, chosen, onTap }: VersionStripProps) {
  const texts = useTexts('common')
  // Numbers count down: of three media the first button is version 3 and the last is version 1.
  return (
    <div className={styles.strip}>
      {entry.media.map((path, index) => (
        <button
          key={path}
          type="button"
          className={styles.version}
          aria-label={texts.versionNumber({ number: entry.media.length - index })}
          aria-pressed={path === chosen}
          onClick={() => onTap(path)}
        >
          <Thumbnail src={path} />
        </button>
      ))}
    </div>
  )
}

/** A picture or a video with its sound. The tile of the same video shares its player and goes on silently. */
function LargePicture({ src }: { src: string }) {
  const player = useRef<Player | null>(null)
  // Read at unmount, the ref gives the latest player. Without this the shared player would go on
  // sounding from the tile.
  useEffect(() => () => player.current?.setVolume(0), [])
  const onReady = useCallback((ready: Player | null) => {
    player.current = ready
    // The shared player may be midway through, so the large view starts it over.
    void ready?.seek(0)
  }, [])
  const { zoomIn } = useTexts('editor')
  if (!isVideo(src))
    return (
      <button type="button" className={styles.zoom} aria-label={zoomIn} onClick={() => void showZoomed(src)}>
        <MediaImage src={src} fit="contain" />
      </button>
    )
  return <MediaImage src={src} fit="contain" muted={false} autoPlay looping onReady={onReady} />
}
