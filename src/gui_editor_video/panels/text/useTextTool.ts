import { useEffect, useRef, useState } from 'react'
import type { TextOverlayStyle, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { setCaption } from '@/gui_editor_video/film/edits/captions'
import { addText, setText } from '@/gui_editor_video/film/edits/texts'
import { linesOf, type ShownLine } from '@/gui_editor_video/film/spokenWords'
import { find } from '@/gui_editor_video/film/timeline'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** So long nobody types before the text moves again. */
const pauseMs = 1200

interface Opened {
  /** The text that is changed; null for a new one. */
  readonly id: string | null
  /** Of captions, the line that is changed. */
  readonly line?: string
  readonly text: TextOverlayStyle
  /** Where the playhead was. */
  readonly seconds: number
}

function openedOn({ state, selectedItem, playhead }: FilmSession, firstPreset: string): Opened {
  const item = state.value.tool?.kind === 'editText' ? selectedItem?.item : undefined
  if (item?.captionCues && item.text) {
    const near = nearestLine(item, playhead.value)
    const text = { ...item.text, customText: near.line.text }
    const seconds = clamp(playhead.value, near.from, near.to - oneFrame)
    return { id: item.clipId, line: near.line.overlayId, text, seconds }
  }
  const text = item?.text ?? { assetPath: firstPreset, customText: '' }
  return { id: item?.text ? item.clipId : null, text, seconds: playhead.value }
}

/** The line that shows then, or else comes next to it. */
function nearestLine(captions: TimelineItem, seconds: number): ShownLine {
  const farFrom = ({ from, to }: ShownLine) => Math.max(from - seconds, seconds - to, 0)
  return linesOf(captions).reduce((best, line) => (farFrom(line) < farFrom(best) ? line : best))
}

/**
 * The text that the open tool makes or changes, on the picture with every letter. While a person types it stands there
 * whole, on the picture that they have chosen; then it moves, again and again.
 */
export function useTextTool(firstPreset: string, ratioOf: (assetPath: string) => number) {
  const session = useFilmSession()
  const { player } = session
  const [opened] = useState(() => openedOn(session, firstPreset))
  const [text, setOwnText] = useState(opened.text)
  const latest = useRef(text)
  const made = useRef<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const shown = () => writtenIn(session.shown.value, opened.id ?? made.current, opened.line)
  const move = () => {
    session.written.value = null
    const text = shown()
    if (text) player.play({ from: text.from, to: text.to, loop: true })
  }
  const stand = () => {
    const text = shown()
    player.pause()
    if (text) standAt(session, text, opened.seconds)
  }

  function change(changes: Partial<TextOverlayStyle>): void {
    const next = { ...latest.current, ...changes }
    latest.current = next
    setOwnText(next)
    session.preview((film) =>
      opened.id ? written(film, opened, next) : addText(film, next, ratioOf(next.assetPath), opened.seconds),
    )
    if (!opened.id) session.selected.value = made.current = newText(session)
    clearTimeout(timer.current)
    if (changes.customText === undefined) move()
    else {
      stand()
      timer.current = setTimeout(move, pauseMs)
    }
  }

  // Undo takes back what the tool has tried, also in its controls.
  const isTried = useValue(session.state).tool?.previews
  const wasTried = useRef(isTried)
  useEffect(() => {
    if (wasTried.current && isTried === false && latest.current.customText.trim()) {
      latest.current = opened.text
      setOwnText(opened.text)
    }
    wasTried.current = isTried
  }, [isTried, opened])

  useEffect(
    () => () => {
      clearTimeout(timer.current)
      player.pause()
      session.written.value = null
      const { customText } = latest.current
      // Whoever goes back loses no words, only what they looked like.
      if (opened.id && customText.trim()) session.change((film) => written(film, opened, { customText }))
      const text = writtenIn(session.kept, opened.id ?? made.current, opened.line)
      if (!opened.id) session.selected.value = text?.id ?? null
      // At its first moment there is nothing of it yet: it stands there until the film goes on.
      const isThere = text && text.from <= opened.seconds && opened.seconds < text.to
      if (text && (!opened.id || isThere)) standAt(session, text, opened.seconds)
      else session.seek(opened.seconds)
    },
    [session, player, opened],
  )

  return { text, change, isNew: !opened.id }
}

interface Written {
  /** Of the text, or the line. */
  readonly id: string
  readonly from: number
  readonly to: number
}

/** When a text shows, or a line of captions. */
function writtenIn(film: VideoProjectDocument, id: string | null, lineId: string | undefined): Written | null {
  const item = find(film, id)?.item
  if (!item) return null
  if (!lineId) return { id: item.clipId, from: item.startSec, to: endOf(item) }
  const shown = linesOf(item).find(({ line }) => line.overlayId === lineId)
  return shown ? { id: lineId, from: shown.from, to: shown.to } : null
}

const written = (film: VideoProjectDocument, { id, line }: Opened, changes: Partial<TextOverlayStyle>) =>
  line ? setCaption(film, id!, line, changes) : setText(film, id!, changes)

/** Shows a text whole, on the picture that the person has chosen for it. */
function standAt(session: FilmSession, { id, from, to }: Written, seconds: number): void {
  session.seek(clamp(seconds, from, to - oneFrame))
  session.written.value = id
}

/** The text that shows and is not in the film yet. */
function newText({ shown, kept }: FilmSession): string | null {
  return shown.value.textClips.find(({ clipId }) => !find(kept, clipId))?.clipId ?? null
}
