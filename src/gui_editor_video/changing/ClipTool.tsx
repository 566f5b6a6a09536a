import { type ReactNode, useEffect } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { TimelineItem } from '@/engine/film/film'
import { endOf, fileSecond } from '@/engine/film/times'
import { type ClipWish, changeClip } from '@/gui_editor_video/changing/changeClip'
import styles from '@/gui_editor_video/changing/changing.module.css'
import { newVersions } from '@/gui_editor_video/changing/newVersions'
import { longestPart, secondsOf, shownPart, windowAt } from '@/gui_editor_video/changing/sendPart'
import type { FilePart } from '@/gui_editor_video/film/edits/changePart'
import { partOf } from '@/gui_editor_video/range/fileRange'
import { SpanBar } from '@/gui_editor_video/range/SpanBar'
import { ClipInWork, useWorkOn } from '@/gui_editor_video/results/ClipInWork'
import { useFilmSession, useOf, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What a tool that changes clips works on. */
export interface ClipToChange {
  readonly item: TimelineItem
  readonly part: FilePart
  readonly seconds: number
  /** Sends it away; what goes wrong is told. */
  readonly start: (wish: ClipWish | Promise<ClipWish>) => void
}

interface ClipToolProps {
  /** At most some seconds are changed at once: of a longer clip the person chooses which. */
  inWindow?: boolean
  children: (clip: ClipToChange) => ReactNode
}

/** The panel of a tool that makes a new version of the chosen clip. While that goes on it shows how far it is. */
export function ClipTool({ inWindow = false, children }: ClipToolProps) {
  const session = useFilmSession()
  const item = useSelectedItem()
  const work = useWorkOn(item?.clipId, newVersions)
  const range = useValue(session.range)
  const { workingOnYourVideo } = useTexts('io')
  if (!item) return null
  if (work) return <ClipInWork work={work} />

  const shown = shownPart(item)
  const chosen = range
    ? { from: fileSecond(item, range.from * item.durationSec), to: fileSecond(item, range.to * item.durationSec) }
    : shown
  const part = inWindow ? windowAt(shown, chosen.from) : chosen
  const isLong = inWindow && part !== shown
  // Nobody pays for a few frames more.
  const seconds = inWindow ? Math.min(longestPart, secondsOf(part)) : secondsOf(part)
  const start: ClipToChange['start'] = (wish) =>
    void runWithBusyIndicator(
      async () => {
        const asked = await wish
        await changeClip(session, item, withMarked(part, asked), { ...asked, within: part })
      },
      { label: workingOnYourVideo },
    )
  return (
    <div className={styles.tool}>
      {isLong && <PartBar key={item.clipId} item={item} part={part} />}
      {children({ item, part, seconds, start })}
    </div>
  )
}

/** What is marked on a moment beside the chosen part can only be followed from there. */
function withMarked({ from, to }: FilePart, { marks = [] }: ClipWish): FilePart {
  const seconds = marks.flatMap(({ second }) => second ?? [])
  return { from: Math.min(from, ...seconds), to: Math.max(to, ...seconds) }
}

/** Which seconds of a long clip change. Playing repeats them. */
function PartBar({ item, part }: { item: TimelineItem; part: FilePart }) {
  const session = useFilmSession()
  const [common, texts] = [useTexts('common'), useTexts('video')]
  const isPlaying = useValue(session.player.state) === 'playing'
  const position = useOf(({ playhead, span }) => playhead.value - span.from)
  const shares = (next: FilePart) => partOf(item, next)
  // Of a clip that runs twice as fast they pass in half the time.
  const shownLength = (shares(part).to - shares(part).from) * item.durationSec
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins where the person looks
  useEffect(() => {
    const second = fileSecond(item, Math.min(endOf(item), session.playhead.value) - item.startSec)
    session.range.value = shares(windowAt(shownPart(item), second))
    logAnalyticsEvent('aivid_trim_show')
    const drops = session.drops.listen(() => logAnalyticsEvent('aivid_trim_skip'))
    return () => {
      drops()
      session.range.value = null
    }
  }, [])
  return (
    <>
      <p className={styles.hint}>{texts.chooseSeconds({ count: Math.max(1, Math.round(shownLength)) })}</p>
      <div className={styles.part}>
        <IconButton
          icon={isPlaying ? 'pause' : 'play'}
          label={isPlaying ? common.pause : common.play}
          size={36}
          onClick={() => session.togglePlaying()}
        />
        <SpanBar
          part={shares(part)}
          seconds={item.durationSec}
          position={position}
          label={timeCode}
          onChange={(edge, share) => {
            if (isPlaying) session.player.pause()
            // Its length is fixed: whichever end a finger takes, the other one comes along.
            const second = fileSecond(item, share * item.durationSec)
            const next = windowAt(shownPart(item), edge === 'from' ? second : second - longestPart)
            session.range.value = shares(next)
            session.seek(session.span.from + shares(next)[edge] * item.durationSec)
          }}
          onEnd={() => session.seek(session.span.from + shares(part).from * item.durationSec)}
        />
      </div>
    </>
  )
}
